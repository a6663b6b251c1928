// Streams over files, binary or text. In text files a line ends with the bytes 0D 0A, which programs see as a
// line feed.
//
// One thread uses a buffer and its stream at a time.
#pragma once

#include <cstdint>
#include <memory>
#include <streambuf>
#include <string>

#include "platform/win/types.h"
#include "toolkit/paths/entry.h"
#include "toolkit/streams/process.h"
#include "toolkit/streams/stream.h"
#include "toolkit/strings/string.h"

// Of the first, second, fourth and fifth only these go together: 1; 2, 18; 3, 11; 10; 19. Writing alone
// empties the file.
enum btkFileMode : uint32_t {
  BTK_FILE_READ = 1,
  BTK_FILE_WRITE = 2,
  BTK_FILE_AT_END = 4,  // where it begins
  BTK_FILE_APPEND = 8,  // all that is written goes to the end
  BTK_FILE_TRUNCATE = 16,
  BTK_FILE_BINARY = 32,
};

// One position for reading and writing. Bytes wait for one of the two at a time. Large pieces for a binary file don't
// wait.
class btkFileBuf : public std::streambuf {
 public:
  btkFileBuf() = default;
  ~btkFileBuf() override { Close(); }
  btkFileBuf(const btkFileBuf&) = delete;

  // These close what was open.
  bool Open(const char* name, uint32_t mode);
  bool OpenTemporary(bool appends,
                     btkFSEntry* entry);  // without an entry it goes when it is closed
  bool Close();                           // false when something couldn't be written

  win::Handle Handle() const { return file_; }
  bool SetBinary(bool isBinary);
  bool SetLength(int64_t size);

 protected:
  int_type underflow() override;
  int_type overflow(int_type c) override;
  std::streamsize xsputn(const char* bytes, std::streamsize count) override;
  int sync() override;
  pos_type seekoff(off_type offset, std::ios_base::seekdir from,
                   std::ios_base::openmode which) override;
  pos_type seekpos(pos_type position, std::ios_base::openmode which) override;  // -1: the end

 private:
  bool opened(win::Handle file, uint32_t mode);
  bool isBinary() const { return mode_ & BTK_FILE_BINARY; }
  bool moveTo(int64_t position);
  bool end(int64_t* position);
  int64_t position() const;
  bool settle();
  bool writePending();
  bool write(const char* bytes, int64_t count);  // at start_, which moves behind them
  void dropAreas();
  bool isLineEnd(size_t at) const { return raw_.compare(at, 2, "\r\n") == 0; }

  win::Handle file_ = win::INVALID_HANDLE;
  uint32_t mode_ = 0;
  bool canSeek_ = false;
  int64_t start_ = 0;  // where the area that is in use begins in the file
  std::string area_;
  std::string raw_;  // what the get area of a text was made of
};

// A stream serves as an input and an output of child processes.
struct btkFileInput : btkProcess::IStream {
  win::Handle GetHandle() final { return Handle(BTK_FILE_READ); }
  virtual win::Handle Handle(uint32_t direction) const = 0;
};
struct btkFileOutput : btkProcess::OStream {
  win::Handle GetHandle() final { return Handle(BTK_FILE_WRITE); }
  virtual win::Handle Handle(uint32_t direction) const = 0;
};

class btkFileStream : public btkIOStream, public btkFileInput, public btkFileOutput {
 public:
  btkFileStream() = default;
  ~btkFileStream() override { Close(); }

  // These close what was open. The serializer says whether the file is binary; null: text.
  bool Open(const char* name, uint32_t mode, btkIOSerializer* serializer = nullptr);
  bool OpenRead(const char* name, btkIOSerializer* serializer = nullptr) {
    return Open(name, BTK_FILE_READ, serializer);
  }
  bool OpenCreate(const char* name, btkIOSerializer* serializer = nullptr) {
    return Open(name, BTK_FILE_READ | BTK_FILE_WRITE | BTK_FILE_TRUNCATE, serializer);
  }
  bool OpenTemporary(btkIOSerializer* serializer = nullptr, bool appends = false,
                     btkFSEntry* entry = nullptr);

  void ApplySettings(btkIOSerializer* serializer);  // goes on with this one, at the same place
  const btkString& Name() const { return name_; }   // "$dummy$": a temporary file without an entry
  win::Handle Handle(uint32_t direction) const override;  // INVALID_HANDLE: not open for that

  virtual btkFileStream& Seek(int64_t offset, std::ios_base::seekdir from);
  virtual btkFileStream& SeekPos(int64_t position);
  int64_t Tell();
  bool Truncate(int64_t size);

  // One range at a time, between processes. Kind 2 is for one alone, others are shared. A length of -1 reaches
  // to the end.
  bool Lock(int32_t kind, int64_t position, int32_t length, bool waits);
  void Unlock();

 protected:
  virtual bool Opened() { return true; }  // the last step of Open: what it answers
  bool DoClose() override;
  void BeforeOutput() override { ClearEnd(); }
  uint32_t Mode() const { return mode_; }

 private:
  void attach(std::unique_ptr<btkFileBuf> buffer, const char* name, uint32_t mode,
              btkIOSerializer* serializer);
  btkFileStream& afterSeek(int64_t position);

  std::unique_ptr<btkFileBuf> buffer_;
  btkString name_;
  uint32_t mode_ = 0;
  bool isLocked_ = false;
  uint64_t lockStart_ = 0, lockLength_ = 0;
};
