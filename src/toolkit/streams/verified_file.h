// A file whose end is read back when it is closed: Close answers whether the disk has what was written last.
//
// That holds for files that are written from one place on to their end. After a seek, or when the file goes on behind
// what was written, Close answers as for any other file. Reading in between isn't for these.
#pragma once

#include <optional>
#include <string>

#include "toolkit/streams/file.h"
#include "toolkit/streams/fork.h"

// The last bytes that were written, in a ring.
class btkMemoryControlOStreamBuf : public btkDirectOStreamBuf {
 public:
  explicit btkMemoryControlOStreamBuf(int32_t capacity) { Init(capacity); }

  void Init(int32_t capacity);  // forgets all. 0 and less: 128 bytes
  int32_t Count() const { return static_cast<int32_t>(ring_.size()); }
  size_t WriteIndex() const { return (start_ + ring_.size()) % capacity_; }  // in the ring
  const char* Linearise();                // Count() bytes, the oldest first, until the next write
  bool Matches(const char* bytes) const;  // Count() bytes, the oldest first

 protected:
  std::streamsize xsputn(const char* bytes, std::streamsize count) override;

 private:
  size_t capacity_;
  size_t start_;  // where the oldest byte lies; 0 until the ring is full
  std::string ring_;
};

// What goes to the file and is kept to compare it.
struct btkFileTailCheck {
  btkFileTailCheck(std::streambuf* file, int32_t capacity)
      : file(file), tail(capacity), fork(file, &tail) {}
  std::streambuf* file;
  btkMemoryControlOStreamBuf tail;
  btkForkOStreamBuf fork;
};

class btkVerifiedFileStream : public btkFileStream {
 public:
  ~btkVerifiedFileStream() override { Close(); }

  void SetCapacity(int32_t bytes) { capacity_ = bytes; }  // to compare, from the next Open on

  btkFileStream& Seek(int64_t offset, std::ios_base::seekdir from) override;
  btkFileStream& SeekPos(int64_t position) override;
  // What was written before isn't compared any more: it may have other line ends.
  void ApplySettings(btkIOSerializer* serializer) override;

 protected:
  bool Opened() override;
  bool DoClose() override;

 private:
  void dropCheck();

  int32_t capacity_ = 128;
  std::optional<btkFileTailCheck> check_;
};
