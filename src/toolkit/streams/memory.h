// Files in memory. They consist of pages that are allocated when first used, so growing a file
// copies nothing.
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
  // Allocates a missing page, filled with zeros; null: out of memory.
  char* GetPage(uint32_t index);
  char* PageData(uint32_t index) const;  // null if the page isn't allocated
  void FreePages(uint32_t first, uint32_t count);
  void Clear();

  // Find the page that contains a byte. `place` is the byte's position in the page; `left` is the
  // number of bytes from there to the end of the page. Locate allocates a missing page, Find
  // returns false for it.
  bool Locate(int64_t offset, uint32_t* index, int64_t* place);
  bool LocatePtr(int64_t offset, char** bytes, int64_t* left);
  bool Find(int64_t offset, uint32_t* index, int64_t* place) const;
  bool FindPtr(int64_t offset, char** bytes, int64_t* left) const;

  // Moves all pages before this offset behind the last page. `offset` gets the new position of the
  // same byte.
  void Rotate(int64_t* offset);

  // Gets the number that a derived class has stored with a page, 0 by default. False if the page
  // isn't allocated.
  bool PageHeader(uint32_t index, uint64_t* header) const;

 protected:
  // For derived classes. They have to call Clear in their destructors, otherwise PageFreed isn't
  // called for the last pages.
  virtual void PageCreated(uint32_t /*index*/, char* /*data*/, uint64_t* /*header*/) {}
  virtual void PageFreed(uint32_t /*index*/, char* /*data*/, uint64_t /*header*/) {}

 private:
  bool split(int64_t offset, uint32_t* index, int64_t* place) const;
  bool addressOf(uint32_t index, int64_t place, char** bytes, int64_t* left) const;

  int64_t pageSize_ = 0;
  uint32_t count_ = 0;
  // A page's header, followed by its data.
  std::unordered_map<uint32_t, std::unique_ptr<uint64_t[]>> pages_;
};

// A buffer with separate positions for reading and writing. A derived class stores the data and
// provides windows into it. Written data counts for Size() only after the next sync, seek, or read
// from the store.
class btkRandomBuf : public std::streambuf {
 public:
  btkRandomBuf(const btkRandomBuf&) = delete;

  int64_t GetPosition() const { return getStart_ + (gptr() - eback()); }
  int64_t PutPosition() const { return putStart_ + (pptr() - pbase()); }
  bool Truncate(int64_t position);

 protected:
  btkRandomBuf() = default;
  void ResetWindows();

  // Called when `count` bytes from `position` on have been written into a window.
  virtual bool Written(int64_t position, const char* bytes, int64_t count) = 0;
  virtual bool WriteWindow(int64_t position, char** bytes, int64_t* available) = 0;
  // Gets a window for reading. page[offset] is the byte at `position`, and `available` bytes can be
  // read from there.
  virtual bool ReadWindow(int64_t position, char** page, int64_t* offset, int64_t* available) = 0;
  virtual int64_t SetSize(int64_t position) = 0;
  virtual int64_t Size() const = 0;

  int_type underflow() override;
  // The end-of-file value cuts the data off at the write position.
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
  // Null: invalid size, or out of memory.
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

  // Closes the stream that was attached before. A null serializer means binary values in host
  // order.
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
