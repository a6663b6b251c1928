// Streams over files, binary or text. In text files a line ends with the bytes 0D 0A, which programs see as a
// line feed.
//
// One thread uses a buffer and its stream at a time.
#pragma once

#include <cstdint>
#include <memory>
#include <streambuf>
#include <string>
#include <string_view>
#include <vector>

#include "platform/win/types.h"
#include "toolkit/paths/entry.h"
#include "toolkit/paths/file_mode.h"
#include "toolkit/streams/process.h"
#include "toolkit/streams/stream.h"
#include "toolkit/strings/string.h"

// One position for reading and writing, which is that of the file's descriptor whenever nothing waits here: a child that
// has the file goes on where its parent was, and the parent behind its child.
class btkFileBuf : public std::streambuf {
 public:
  btkFileBuf() = default;
  btkFileBuf(char* area, int64_t size) { SetBuffer(area, size); }
  ~btkFileBuf() override { Close(); }
  btkFileBuf(const btkFileBuf&) = delete;

  // These close what was open. `mode` is made of btkFileMode.
  bool Open(const char* name, uint32_t mode);
  bool OpenTemporary(bool appends,
                     btkFSEntry* entry);  // without an entry it goes when it is closed
  bool Close();                           // false when something couldn't be written

  // Writes what waits and lets go of the file, which the caller closes from now on. INVALID_HANDLE: none is open.
  win::Handle Detach();
  win::Handle Handle() const { return file_; }
  uint32_t Mode() const { return mode_; }  // 0: closed
  bool IsCut() const { return isCut_; }    // whether the last read has failed before the end

  // Bytes wait in the caller's area from now on. Null: they don't wait. A text is read through an area of its own.
  void SetBuffer(char* area, int64_t size);
  void DiscardBuffer();  // forgets what waits to be written; the position stays
  bool SetBinary(bool isBinary);
  bool SetLength(int64_t size);

 protected:
  int_type underflow() override;
  int_type overflow(int_type c) override;
  std::streamsize xsgetn(char* bytes, std::streamsize count) override;
  std::streamsize xsputn(const char* bytes, std::streamsize count) override;
  int sync() override;
  pos_type seekoff(off_type offset, std::ios_base::seekdir from,
                   std::ios_base::openmode which) override;
  pos_type seekpos(pos_type position, std::ios_base::openmode which) override;  // -1: the end

 private:
  bool opened(win::Handle file, uint32_t mode);
  bool isBinary() const { return mode_ & BTK_FILE_BINARY; }
  bool isWriting() const { return pbase() || !refused_.empty(); }
  char* area();
  bool moveTo(int64_t position);
  int64_t descriptorPosition() const;
  int64_t position() const;
  bool settle();
  bool flush();
  int64_t read(char* bytes, int64_t count);
  int64_t write(std::string_view bytes);
  bool fill();
  int64_t joinLineEnds(char* text, int64_t count);
  void dropAreas();

  win::Handle file_ = win::INVALID_HANDLE;
  uint32_t mode_ = 0;
  bool canSeek_ = false;
  bool isCut_ = false;

  // Reading: the get area holds the bytes from start_ on, and the descriptor stands behind them. Writing: the put area
  // and what the disk has refused go there.
  int64_t start_ = 0;
  int64_t size_ = 1 << 16;
  char* given_ = nullptr;  // by the caller
  std::unique_ptr<char[]> own_;
  std::string refused_;  // as it goes to the file

  // Of a text. The get area has its line ends as line feeds.
  std::vector<int64_t> joined_;  // places of those in the area that take two bytes in the file
  bool endsWithReturn_ = false;  // the file goes on with this byte, whose line feed may be next
};

// A stream serves as an input and an output of child processes.
struct btkFileInput : btkProcess::IStream {
  win::Handle GetHandle() final { return HandOver(BTK_FILE_READ); }
  virtual win::Handle HandOver(uint32_t direction) = 0;
};
struct btkFileOutput : btkProcess::OStream {
  win::Handle GetHandle() final { return HandOver(BTK_FILE_WRITE); }
  virtual win::Handle HandOver(uint32_t direction) = 0;
};

class btkFileStream : public btkIOStream, public btkFileInput, public btkFileOutput {
 public:
  btkFileStream() = default;
  btkFileStream(btkFileBuf* buffer, btkIOSerializer* serializer) { Attach(buffer, serializer); }
  ~btkFileStream() override { Close(); }

  // These close what was open. The file is a text, unless `mode` or the serializer says that it's binary.
  bool Open(const char* name, uint32_t mode, btkIOSerializer* serializer = nullptr);
  bool OpenRead(const char* name, btkIOSerializer* serializer = nullptr) {
    return Open(name, BTK_FILE_READ, serializer);
  }
  bool OpenCreate(const char* name, btkIOSerializer* serializer = nullptr) {
    return Open(name, BTK_FILE_READ | BTK_FILE_WRITE | BTK_FILE_TRUNCATE, serializer);
  }
  bool OpenTemporary(btkIOSerializer* serializer = nullptr, bool appends = false,
                     btkFSEntry* entry = nullptr);

  // Works on a buffer that stays the caller's, open or not: Close leaves it as it is. Null: text.
  void Attach(btkFileBuf* buffer, btkIOSerializer* serializer);

  // Goes on with this serializer, at the same place.
  virtual void ApplySettings(btkIOSerializer* serializer);
  const btkString& Name() const { return name_; }  // "$dummy$": a temporary file without an entry
  bool IsCut() const override { return buffer_ && buffer_->IsCut(); }

  // INVALID_HANDLE: the file isn't open for that.
  win::Handle Handle(uint32_t direction) const;
  // The same for somebody who goes on where this stream is.
  win::Handle HandOver(uint32_t direction) override;

  virtual btkFileStream& Seek(int64_t offset, std::ios_base::seekdir from);
  virtual btkFileStream& SeekPos(int64_t position);
  int64_t Tell();
  bool Truncate(int64_t size);

  // One range at a time, between processes. Kind 2 is for one alone, others are shared. A length of -1 reaches
  // to the end. Under the lock the file is read anew, and Unlock writes what waits before it lets others in.
  bool Lock(int32_t kind, int64_t position, int32_t length, bool waits);
  void Unlock();

 protected:
  virtual std::unique_ptr<btkFileBuf> CreateFileBuf();  // of each file that is opened
  virtual bool Opened() { return true; }                // the last step of Open: what it answers
  bool DoClose() override;
  void BeforeOutput() override { ClearEnd(); }
  uint32_t Mode() const { return buffer_ ? buffer_->Mode() : 0; }

 private:
  void attach(std::unique_ptr<btkFileBuf> buffer, const char* name, btkIOSerializer* serializer);
  btkFileStream& afterSeek(int64_t position);

  btkFileBuf* buffer_ = nullptr;
  std::unique_ptr<btkFileBuf> own_;  // of a file that the stream has opened
  btkString name_;
  bool isLocked_ = false;
  uint64_t lockStart_ = 0, lockLength_ = 0;
};
