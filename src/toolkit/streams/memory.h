// Files in memory. They consist of pages that are allocated when first used, so growing a file
// copies nothing. Only programs outside the repository use this header.
//
// Only one thread at a time may use a buffer and its stream.
#pragma once

#include <cstdint>
#include <memory>
#include <streambuf>
#include <unordered_map>

#include "toolkit/streams/stream.h"
#include "toolkit/strings/string.h"

class btkMemoryArray {
 public:
  btkMemoryArray() = default;
  virtual ~btkMemoryArray() = default;
  btkMemoryArray(const btkMemoryArray&) = delete;

  bool Init(int64_t pageSize, uint32_t pageCount);  // false: invalid size, or out of memory
  bool IsInitialised() const { return pageSize_ != 0; }
  int64_t PageSize() const { return pageSize_; }
  uint32_t PageCount() const { return count_; }  // also counts pages that aren't allocated

  void Resize(uint32_t count);  // frees the pages from `count` on
  // Returns a page, which is a part of this file in memory. If it isn't allocated yet, allocates
  // it, filled with zeros. Returns null if there is no memory left.
  char* GetPage(uint32_t index);
  char* PageData(uint32_t index) const;  // null if the page isn't allocated
  void FreePages(uint32_t first, uint32_t count);
  void Clear();

  // The functions below find the page that contains the byte at `offset`. `place` is the byte's
  // position in the page; `left` is the number of bytes from there to the end of the page. If the
  // page isn't allocated, the Locate functions allocate it, and the Find functions return false.
  bool Locate(int64_t offset, uint32_t* index, int64_t* place);
  bool LocatePtr(int64_t offset, char** bytes, int64_t* left);
  bool Find(int64_t offset, uint32_t* index, int64_t* place) const;
  bool FindPtr(int64_t offset, char** bytes, int64_t* left) const;

  // Moves all pages before the one that contains the byte at `*offset` behind the last page, in the
  // same order. `*offset` becomes the new position of that byte.
  void Rotate(int64_t* offset);

  // Gets a page's `header`: a number that PageCreated of a derived class can set for its own use, 0
  // by default. Returns false if the page isn't allocated.
  bool PageHeader(uint32_t index, uint64_t* header) const;

 protected:
  // Called when a page was allocated or is freed. A derived class that uses PageFreed has to call
  // Clear in its destructor, or it isn't told about the last pages.
  virtual void PageCreated(uint32_t /*index*/, char* /*data*/, uint64_t* /*header*/) {}
  virtual void PageFreed(uint32_t /*index*/, char* /*data*/, uint64_t /*header*/) {}

 private:
  bool split(int64_t offset, uint32_t* index, int64_t* place) const;
  bool addressOf(uint32_t index, int64_t place, char** bytes, int64_t* left) const;

  int64_t pageSize_ = 0;
  uint32_t count_ = 0;
  // The allocated pages by index. Each one begins with its header, a number that derived classes
  // can use for their own purposes. The data follows.
  std::unordered_map<uint32_t, std::unique_ptr<uint64_t[]>> pages_;
};

// A buffer for data that can be read and written at different positions. A derived class stores the
// data and hands it out in pieces, called windows. What is written into a window counts for Size()
// only after the next sync, seek, or read from another window.
class btkRandomBuf : public std::streambuf {
 public:
  btkRandomBuf(const btkRandomBuf&) = delete;

  int64_t GetPosition() const { return getStart_ + (gptr() - eback()); }
  int64_t PutPosition() const { return putStart_ + (pptr() - pbase()); }
  bool Truncate(int64_t position);

 protected:
  btkRandomBuf() = default;
  void ResetWindows();

  // If a derived class sets this, each seek moves the positions for reading and for writing
  // together.
  bool tiedPositions = false;

  // Called after the program has written `count` bytes at `position`, so that the derived class can
  // store them or adjust its size. It makes no difference what the function returns.
  virtual bool Written(int64_t position, const char* bytes, int64_t count) = 0;
  virtual bool WriteWindow(int64_t position, char** bytes, int64_t* available) = 0;
  // Gets a piece of the data for reading. page[offset] is the byte at `position`, and `available`
  // bytes can be read from there. Returns false if there is no data at `position`.
  virtual bool ReadWindow(int64_t position, char** page, int64_t* offset, int64_t* available) = 0;
  virtual int64_t SetSize(int64_t position) = 0;
  virtual int64_t Size() const = 0;

  int_type underflow() override;
  // Writes one byte. If `c` is the end-of-file value, cuts the data off at the write position
  // instead. Returns the end-of-file value if there is no memory left.
  int_type overflow(int_type c) override;
  int_type pbackfail(int_type c) override;
  pos_type seekoff(off_type offset, std::ios_base::seekdir from,
                   std::ios_base::openmode which) override;
  pos_type seekpos(pos_type position, std::ios_base::openmode which) override;
  int sync() override;

 private:
  void commit();
  bool fillGet(int64_t position);
  void resetGet(int64_t position);

  int64_t getStart_ = 0, putStart_ = 0;  // position of the get and put areas in the data
};

class btkMemoryBuf : public btkRandomBuf {
 public:
  // Creates an empty file in memory, which consists of pages of `pageSize` bytes. Returns this
  // object, or null if the page size isn't positive or the initial size is negative or too large.
  btkMemoryBuf* Open(int64_t pageSize, int64_t initialSize);
  void Close();
  bool IsOpen() const { return pages_.IsInitialised(); }

  btkString Text() const;  // the text up to the first zero byte

 protected:
  bool Written(int64_t position, const char* bytes, int64_t count) override;
  bool WriteWindow(int64_t position, char** bytes, int64_t* available) override;
  bool ReadWindow(int64_t position, char** page, int64_t* offset, int64_t* available) override;
  int64_t SetSize(int64_t position) override;
  int64_t Size() const override { return size_; }

 private:
  int64_t size_ = 0;
  btkMemoryArray pages_;
};

class btkMemStream : public btkIOStream {
 public:
  btkMemStream() = default;
  explicit btkMemStream(std::unique_ptr<std::streambuf> buffer,
                        btkIOSerializer* serializer = nullptr) {
    Attach(std::move(buffer), serializer);
  }
  ~btkMemStream() override { Close(); }

  // Makes this the stream of another buffer and closes the previous one. A null `serializer` means
  // that values are stored as in memory.
  void Attach(std::unique_ptr<std::streambuf> buffer, btkIOSerializer* serializer = nullptr);
  bool Open(int64_t pageSize, btkIOSerializer* serializer);
  bool Open(btkIOSerializer* serializer = nullptr) { return Open(1024, serializer); }
  std::unique_ptr<std::streambuf> Detach();

  btkString GetText() const;  // text of a btkMemoryBuf up to the first zero byte; flush before

  btkMemStream& Seek(int64_t offset, std::ios_base::seekdir from, std::ios_base::openmode which);
  btkMemStream& SeekPos(int64_t position, std::ios_base::openmode which);
  int64_t Tell(std::ios_base::openmode which);  // -1 if `which` contains both directions
  int64_t Size();                               // flushes first

 protected:
  bool DoClose() override;

 private:
  btkMemStream& afterSeek(int64_t position);

  std::unique_ptr<std::streambuf> buffer_;
};
