// Arrays that grow (dsXArray), and their read-only base classes. The elements are simple structs,
// which are copied as bytes. Memory comes from btk_malloc, so an array must not exist longer than
// the toolkit.
#pragma once

#include <cassert>
#include <cstdint>
#include <cstring>
#include <memory>
#include <type_traits>

#include "toolkit/core/abort.h"
#include "toolkit/memory/alloc.h"

template <class T>
class dsDataCollection {
  static_assert(std::is_trivially_copyable_v<T>);

 public:
  dsDataCollection() = default;
  dsDataCollection(const dsDataCollection&) = delete;
  dsDataCollection& operator=(const dsDataCollection&) = delete;
  virtual ~dsDataCollection() = default;

  virtual uint32_t Count() const = 0;
  bool IsEmpty() const { return Count() == 0; }
};

// The base of dsArray. Its functions would find elements by keys, but no array supports that. They
// call btk_abort, which normally ends the process. If the program's hook prevents that, they return
// false.
template <class T, class K>
class dsDataMap : public dsDataCollection<T> {
 public:
  bool Add(const K&, const T&) {
    return refuse("dsDataMap::Add ()", "dsDataMap<struct trap,unsigned int>::Add", 299);
  }
  bool Remove(const K&) {
    return refuse("dsDataMap::Remove ()", "dsDataMap<struct trap,unsigned int>::Remove", 303);
  }
  bool Find(const K&, T*) const {
    return refuse("dsDataMap::Find ()", "dsDataMap<struct trap,unsigned int>::Find", 307);
  }

 private:
  static bool refuse(const char* message, const char* function, int line) {
    btk_abort(message, function, "zaderiv/baselib/inc/dsdatcol", line);
    return false;
  }
};

template <class T>
class dsBaseIter {
 public:
  virtual ~dsBaseIter() = default;
  virtual std::unique_ptr<dsBaseIter> Clone() const = 0;
  virtual void Reset() = 0;
  virtual bool AtEnd() const = 0;
  virtual void Next() = 0;
  virtual T& Current() const = 0;  // not allowed at the end
};

template <class T>
class dsArray : public dsDataMap<T, uint32_t> {
 public:
  virtual T& At(uint32_t index) const = 0;
  bool IsValidIndex(uint32_t index) const { return index < this->Count(); }
  std::unique_ptr<dsBaseIter<T>> CreateIter() const;  // starts at the first element
};

// An iterator over the elements of an array. The iterator remains valid while the array grows.
template <class T>
class dsArrayIter : public dsBaseIter<T> {
 public:
  explicit dsArrayIter(const dsArray<T>& array) : array_(&array) {}
  std::unique_ptr<dsBaseIter<T>> Clone() const override {
    return std::make_unique<dsArrayIter>(*this);
  }
  void Reset() override { index_ = 0; }
  bool AtEnd() const override { return !array_->IsValidIndex(index_); }
  void Next() override { index_++; }
  T& Current() const override { return array_->At(index_); }

 private:
  uint32_t index_ = 0;
  const dsArray<T>* array_;
};

template <class T>
std::unique_ptr<dsBaseIter<T>> dsArray<T>::CreateIter() const {
  return std::make_unique<dsArrayIter<T>>(*this);
}

template <class T>
class dsStraightArray : public dsArray<T> {
 public:
  virtual T* Data() const = 0;  // all elements, one after the other
  T& At(uint32_t index) const override {
    assert(this->IsValidIndex(index));
    return Data()[index];
  }
};

// An array that grows. Functions that change its size return false when there isn't enough memory,
// and then change nothing.
template <class T>
class dsXArray final : public dsStraightArray<T> {
 public:
  // Creates an empty array. Memory is allocated for a multiple of `step` elements. If `shrinks` is
  // true, memory that isn't needed any more is released at once, otherwise only with the array.
  explicit dsXArray(uint32_t step = 1, bool shrinks = false)
      : shrinks_(shrinks), step_(step == 0 ? 1 : step) {}
  ~dsXArray() override { btk_free(data_); }

  uint32_t Count() const override { return count_; }
  T* Data() const override { return data_; }

  bool Resize(uint32_t count) {  // new elements are uninitialised
    if ((shrinks_ || count > room_) && !makeRoom((uint64_t{count} + step_ - 1) / step_ * step_)) {
      return false;
    }
    count_ = count;
    return true;
  }

  bool Append(T element) { return Insert(count_, 1, &element); }

  // Inserts `count` elements before the one at `index`. `elements` must not point into this array.
  // Returns false, and changes nothing, if there isn't enough memory.
  bool Insert(uint32_t index, uint32_t count, const T* elements) {
    assert(index <= count_);
    const uint32_t behind = count_ - index;
    if (count == 0) return true;
    if (count > UINT32_MAX - count_ || !Resize(count_ + count)) return false;
    move(data_ + index + count, data_ + index, behind);
    move(data_ + index, elements, count);
    return true;
  }

  // Removes `count` elements from `index` on. They are copied to `removed`, unless that is null.
  // Always returns true.
  bool Remove(uint32_t index, uint32_t count, T* removed = nullptr) {
    assert(index <= count_ && count <= count_ - index);
    if (count == 0) return true;
    if (removed) move(removed, data_ + index, count);
    move(data_ + index, data_ + index + count, count_ - index - count);
    // Resize fails if the memory can't be made smaller. The elements are removed nevertheless; the
    // array just keeps more memory than it needs.
    if (!Resize(count_ - count)) count_ -= count;
    return true;
  }

 private:
  static void move(T* to, const T* from, uint32_t count) { memmove(to, from, count * sizeof(T)); }

  bool makeRoom(uint64_t room) {
    if (room == room_) return true;
    if (room > UINT32_MAX) return false;
    void* data = nullptr;
    if (room == 0) {
      btk_free(data_);
    } else {
      data = data_ ? btk_realloc(data_, room * sizeof(T)) : btk_malloc(room * sizeof(T));
      if (!data) return false;
    }
    data_ = static_cast<T*>(data);
    room_ = static_cast<uint32_t>(room);
    return true;
  }

  T* data_ = nullptr;
  uint32_t count_ = 0;
  uint32_t room_ = 0;
  bool shrinks_;
  uint32_t step_;
};
