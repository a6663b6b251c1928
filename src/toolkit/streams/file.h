// Streams for binary files and text files. In a text file each line ends with CR LF, which programs
// see as a line feed.
//
// Only one thread at a time may use a buffer and its stream.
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

// A stream buffer for a file. Reading and writing share one position. After each flush, the file
// handle has the same position. So a child process that inherits the file continues where its
// parent was, and the parent continues after the child.
class btkFileBuf : public std::streambuf {
 public:
  btkFileBuf() = default;
  btkFileBuf(char* area, int64_t size) { SetBuffer(area, size); }
  ~btkFileBuf() override { Close(); }
  btkFileBuf(const btkFileBuf&) = delete;

  // The two functions below open a file and close the one that was open before. They return false
  // if that fails. `mode` consists of btkFileMode flags.
  bool Open(const char* name, uint32_t mode);
  bool OpenTemporary(bool appends,
                     btkFSEntry* entry);  // without `entry`, the file is deleted when it is closed
  bool Close();                           // false when some data couldn't be written

  // Gives up the file: writes buffered data and returns the handle, which the caller has to close.
  // Returns INVALID_HANDLE if no file was open.
  win::Handle Detach();
  win::Handle Handle() const { return file_; }
  uint32_t Mode() const { return mode_; }  // 0: closed
  bool IsCut() const { return isCut_; }  // whether the last read failed before the end of the file

  // Makes a binary file use the caller's memory as buffer. Text files always have a buffer of their
  // own. With null, the file is unbuffered.
  void SetBuffer(char* area, int64_t size);
  void DiscardBuffer();  // drops data that wasn't written yet; the position remains the same
  // Says whether the open file is a binary one, and also those that are opened later. They are also
  // binary if their mode says so.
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
  // Moves to a position in the file; -1 means its end.
  pos_type seekpos(pos_type position, std::ios_base::openmode which) override;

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
  bool staysBinary_ = false;  // SetBinary
  bool canSeek_ = false;
  bool isCut_ = false;

  // While reading: the position in the file of the first byte in the buffer. The handle's position
  // is then behind the last one. While writing: the position at which the next bytes will be
  // written. These are first `refused_`, which the disk didn't accept before, and then those in the
  // buffer.
  int64_t start_ = 0;
  int64_t size_ = 1 << 16;
  char* given_ = nullptr;  // the caller's buffer
  std::unique_ptr<char[]> own_;
  std::string refused_;  // bytes that the disk didn't accept yet, with the line ends of the file

  // For text files: the places in the buffer where CR LF was replaced by a line feed, for computing
  // positions in the file.
  std::vector<int64_t> joined_;
  // True if the last byte that was read was a CR. If the next byte is a line feed, the two bytes
  // are a single line end.
  bool endsWithReturn_ = false;
};

// With these base classes, a child process can use a btkFileStream as its input or output. The
// stream only has to define HandOver, which returns the handle of its file.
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

  // The functions below open a file and close the one that was open before. They return false if
  // that fails. It is a text file unless `mode` or the serializer says that it is binary.
  bool Open(const char* name, uint32_t mode, btkIOSerializer* serializer = nullptr);
  bool OpenRead(const char* name, btkIOSerializer* serializer = nullptr) {
    return Open(name, BTK_FILE_READ, serializer);
  }
  bool OpenCreate(const char* name, btkIOSerializer* serializer = nullptr) {
    return Open(name, BTK_FILE_READ | BTK_FILE_WRITE | BTK_FILE_TRUNCATE, serializer);
  }
  bool OpenTemporary(btkIOSerializer* serializer = nullptr, bool appends = false,
                     btkFSEntry* entry = nullptr);

  // Makes the stream use a buffer of the caller. The buffer needn't have an open file yet. Closing
  // the stream leaves the buffer's file open. A null `serializer` means text.
  void Attach(btkFileBuf* buffer, btkIOSerializer* serializer);

  // Makes the stream read and write values in another form from here on, for instance as text.
  // `serializer` converts them. The position in the file remains the same.
  virtual void ApplySettings(btkIOSerializer* serializer);
  // Returns the name of the file. That is "$dummy$" for a temporary file that has no name.
  const btkString& Name() const { return name_; }
  bool IsCut() const override { return buffer_ && buffer_->IsCut(); }

  // Returns the handle of the file, or INVALID_HANDLE if it isn't open for this direction
  // (BTK_FILE_READ or BTK_FILE_WRITE).
  win::Handle Handle(uint32_t direction) const;
  // Writes buffered data and returns the handle of the file, so that another process can continue
  // at the stream's position. Returns INVALID_HANDLE if writing fails, or if the file isn't open
  // for `direction` (BTK_FILE_READ or BTK_FILE_WRITE).
  win::Handle HandOver(uint32_t direction) override;

  virtual btkFileStream& Seek(int64_t offset, std::ios_base::seekdir from);
  virtual btkFileStream& SeekPos(int64_t position);
  int64_t Tell();
  virtual bool Truncate(int64_t size);

  // Locks a range of the file against other processes, and returns whether that succeeded. A second
  // call replaces the first lock. `kind` 2 is an exclusive lock, others are shared. A length of -1
  // reaches to the end of the file. If another process has locked the range, the function waits if
  // `waits` is set, and otherwise fails. After locking, data is read anew from the disk; Unlock
  // writes buffered data before it releases the lock.
  bool Lock(int32_t kind, int64_t position, int32_t length, bool waits);
  void Unlock();

 protected:
  virtual std::unique_ptr<btkFileBuf> CreateFileBuf();  // called for each file that is opened
  virtual bool Opened() { return true; }  // called at the end of Open, which returns the result
  bool DoClose() override;
  void BeforeOutput() override { ClearEnd(); }
  uint32_t Mode() const { return buffer_ ? buffer_->Mode() : 0; }

 private:
  void attach(std::unique_ptr<btkFileBuf> buffer, const char* name, btkIOSerializer* serializer);
  btkFileStream& afterSeek(int64_t position);

  btkFileBuf* buffer_ = nullptr;
  std::unique_ptr<btkFileBuf> own_;  // the buffer of a file that this stream has opened
  btkString name_;
  bool isLocked_ = false;
  uint64_t lockStart_ = 0, lockLength_ = 0;
};
