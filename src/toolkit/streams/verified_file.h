// A file stream that reads back the last bytes when it is closed: Close returns whether the disk
// really has them. Only programs outside the repository use this header.
//
// This works only for files that are written without interruption up to their end. Close does no
// check after a seek, after the file was truncated or handed to a child process, or if it continues
// behind the written data. Don't read from such a stream while writing.
#pragma once

#include <optional>
#include <string>

#include "toolkit/streams/file.h"
#include "toolkit/streams/fork.h"

// Keeps the last bytes that were written to it, in a ring buffer. A btkVerifiedFileStream compares
// them with the end of the file to find out whether the disk really has the data.
class btkMemoryControlOStreamBuf : public btkDirectOStreamBuf {
 public:
  explicit btkMemoryControlOStreamBuf(int32_t capacity) { Init(capacity); }

  void Init(int32_t capacity);  // drops everything; a capacity of 0 or less means 128 bytes
  int32_t Count() const { return static_cast<int32_t>(ring_.size()); }
  size_t WriteIndex() const { return (start_ + ring_.size()) % capacity_; }  // position in the ring
  const char* Linearise();  // Returns Count() bytes, the oldest first. Valid until the next write.
  bool Matches(const char* bytes) const;  // compares Count() bytes, the oldest first

 protected:
  std::streamsize xsputn(const char* bytes, std::streamsize count) override;

 private:
  size_t capacity_;
  size_t start_;  // position of the oldest byte; 0 until the ring is full
  std::string ring_;
};

// Writes data to the file, and also to a buffer that keeps the last bytes. These are compared with
// the file at the end.
struct btkFileTailCheck {
  btkFileTailCheck(std::streambuf* file, int32_t capacity) : tail(capacity), fork(file, &tail) {}
  btkMemoryControlOStreamBuf tail;
  btkForkOStreamBuf fork;
};

class btkVerifiedFileStream : public btkFileStream {
 public:
  ~btkVerifiedFileStream() override { Close(); }

  // When the file is closed, its last bytes are read back and compared with those that were
  // written. Sets the number of these bytes, from the next Open on.
  void SetCapacity(int32_t bytes) { capacity_ = bytes; }

  btkFileStream& Seek(int64_t offset, std::ios_base::seekdir from) override;
  btkFileStream& SeekPos(int64_t position) override;
  bool Truncate(int64_t size) override;
  win::Handle HandOver(uint32_t direction) override;
  // Makes the stream store values in another form from here on, for instance as text; `serializer`
  // converts them. Closing the file then doesn't check whether the disk has the data written
  // before, because its line ends may have been written in another way.
  void ApplySettings(btkIOSerializer* serializer) override;

 protected:
  bool Opened() override;
  bool DoClose() override;

 private:
  int32_t capacity_ = 128;
  // Exists while a file is open for writing, even if it won't be checked, because other streams may
  // write to its buffer.
  std::optional<btkFileTailCheck> check_;
  bool isChecked_ = false;  // whether Close compares the end of the file
  std::string path_;        // absolute, since the program may change its folder
};
