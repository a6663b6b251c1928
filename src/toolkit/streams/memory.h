// Files in memory: pages that are taken when they are first touched, so that growing copies nothing.
//
// One thread uses a buffer and its stream at a time.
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

  bool Init(int64_t pageSize, uint32_t pageCount);  // false: no such size, or no memory
  bool IsInitialised() const { return pageSize_ != 0; }
  int64_t PageSize() const { return pageSize_; }
  uint32_t PageCount() const { return count_; }  // with missing ones, which take no memory

  void Resize(uint32_t count);           // what lies behind is freed
  char* GetPage(uint32_t index);         // made of zeros when it is missing; null: no memory
  char* PageData(uint32_t index) const;  // null when it is missing
  void FreePages(uint32_t first, uint32_t count);
  void Clear();

  // The page of a byte and its place there, or its address and how many bytes follow it on the page, itself included.
  // Locate makes a missing page, Find answers false for one.
  bool Locate(int64_t offset, uint32_t* index, int64_t* place);
  bool LocatePtr(int64_t offset, char** bytes, int64_t* left);
  bool Find(int64_t offset, uint32_t* index, int64_t* place) const;
  bool FindPtr(int64_t offset, char** bytes, int64_t* left) const;

  // The pages before this offset become the last ones, with the bytes that they have. The offset stays at its
  // byte.
  void Rotate(int64_t* offset);

  // A number that goes with a page: 0, unless a derived class has set it. False for a missing page.
  bool PageHeader(uint32_t index, uint64_t* header) const;

 protected:
  // For derived classes, which call Clear in their destructors to hear of the last pages, too.
  virtual void PageCreated(uint32_t /*index*/, char* /*data*/, uint64_t* /*header*/) {}
  virtual void PageFreed(uint32_t /*index*/, char* /*data*/, uint64_t /*header*/) {}

 private:
  bool split(int64_t offset, uint32_t* index, int64_t* place) const;
  bool addressOf(uint32_t index, int64_t place, char** bytes, int64_t* left) const;

  int64_t pageSize_ = 0;
  uint32_t count_ = 0;
  std::unordered_map<uint32_t, std::unique_ptr<uint64_t[]>> pages_;  // the header, then the data
};

// Reads and writes at two positions of their own, in windows that a store hands out. What was written since
// the last sync, seek or read from the store isn't part of its size yet.
class btkRandomBuf : public std::streambuf {
 public:
  btkRandomBuf(const btkRandomBuf&) = delete;

  int64_t GetPosition() const { return getStart_ + (gptr() - eback()); }
  int64_t PutPosition() const { return putStart_ + (pptr() - pbase()); }
  bool Truncate(int64_t position);

 protected:
  btkRandomBuf() = default;
  void ResetWindows();

  // `count` bytes from `position` on are in the store now.
  virtual bool Written(int64_t position, const char* bytes, int64_t count) = 0;
  virtual bool WriteWindow(int64_t position, char** bytes, int64_t* available) = 0;
  // The byte at `position` is page[offset], and `available` can be read from there.
  virtual bool ReadWindow(int64_t position, char** page, int64_t* offset, int64_t* available) = 0;
  virtual int64_t SetSize(int64_t position) = 0;
  virtual int64_t Size() const = 0;

  int_type underflow() override;
  int_type overflow(int_type c) override;  // the end of file cuts the store at the write position
  int_type pbackfail(int_type c) override;
  pos_type seekoff(off_type offset, std::ios_base::seekdir from,
                   std::ios_base::openmode which) override;
  pos_type seekpos(pos_type position, std::ios_base::openmode which) override;
  int sync() override;

 private:
  void commit();
  bool fillGet(int64_t position);
  void resetGet(int64_t position);

  int64_t getStart_ = 0, putStart_ = 0;  // where the areas begin in the store
};

class btkMemoryBuf : public btkRandomBuf {
 public:
  btkMemoryBuf* Open(int64_t pageSize, int64_t initialSize);  // null: no such size, or no memory
  void Close();
  bool IsOpen() const { return pages_.IsInitialised(); }

  btkString Text() const;  // up to the first zero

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

  // Closes what was attached before. Null: host order.
  void Attach(std::unique_ptr<std::streambuf> buffer, btkIOSerializer* serializer = nullptr);
  bool Open(int64_t pageSize, btkIOSerializer* serializer);
  bool Open(btkIOSerializer* serializer = nullptr) { return Open(1024, serializer); }
  std::unique_ptr<std::streambuf> Detach();

  btkString GetText() const;  // of a btkMemoryBuf, up to the first zero; flush before

  btkMemStream& Seek(int64_t offset, std::ios_base::seekdir from, std::ios_base::openmode which);
  btkMemStream& SeekPos(int64_t position, std::ios_base::openmode which);
  int64_t Tell(std::ios_base::openmode which);  // -1 for both at once
  int64_t Size();                               // with what wasn't flushed

 protected:
  bool DoClose() override;

 private:
  btkMemStream& afterSeek(int64_t position);

  std::unique_ptr<std::streambuf> buffer_;
};
