// Dictionaries: reference-counted tables with text keys.
//
// To visit all entries, go through the slots 0 to capacity() - 1 and skip those for which keyAt
// returns false. The order of the entries follows from the keys and the size of the table. It must
// not change, because callers depend on it.
//
// A collection class is defined like one for a sequence (xsequence.h), with this descriptor:
//
//   static constexpr xrttidictionary type("nd_x::Dict", xrttiOf<ND_Value>, false,
//                                         xdictAccess<ND_Dict>);
//
// A key that is null or a string without text throws cipXNull, a negative slot cipXNegativeIndex.
#pragma once

#include <cstring>
#include <memory>
#include <vector>

#include "objects/exceptions.h"

// Inside the library: the hash of a key. The search for the key begins at the slot `home` of the
// table and goes on in steps of `step` slots. The step is odd, so the search reaches every slot of
// a table whose size is a power of two.
struct xdictHash {
  explicit xdictHash(const char* key);
  uint32_t home, step;
};

// The operations of a dictionary that don't depend on the type of its values.
class xbasedictionary {
 public:
  // Stores a value under a key. Throws cipXTypeMismatch when the value isn't of the type that the
  // dictionary holds.
  virtual void putAny(const char* key, const xany& value) = 0;

 protected:
  ~xbasedictionary() = default;
};

// The interface of dictionaries with values of type T. Most are tables (xtcdictionary), but some
// classes implement it to show the contents of another dictionary.
template <class T>
class xtbdictionary : public xobject, public xbasedictionary {
 public:
  using ElemType = T;

  virtual int capacity() const = 0;                       // slots
  virtual int count() const = 0;                          // entries
  virtual bool get(const char* key, T* value) const = 0;  // `value` may be null here and in valueAt
  virtual void put(const char* key, T value) = 0;
  virtual bool keyAt(int slot, xstring* key) const = 0;
  virtual bool valueAt(int slot, T* value) const = 0;
  // Change or remove the entry in a slot. They ignore an empty slot, and throw cipXInvalidDictIndex
  // for a slot past the end.
  virtual void setValueAt(int slot, T value) = 0;
  virtual bool remove(const char* key) = 0;
  virtual bool removeAt(int slot) = 0;
  virtual void removeAll() = 0;

  void putAny(const char* key, const xany& value) override { put(key, xvalueOf<T>(value)); }
  bool get(const xstring& key, T* value) const { return get(pointer(key), value); }
  void put(const xstring& key, T value) { put(pointer(key), std::move(value)); }
  bool remove(const xstring& key) { return remove(pointer(key)); }

 protected:
  static const char* pointer(const xstring& key) { return key.IsNull() ? nullptr : key.c_str(); }
  static void checkKey(const char* key) {
    if (reinterpret_cast<uintptr_t>(key) <= 2) cipXNull::Throw();  // null, nil or uninit
  }
  static void checkIndex(int slot) {
    if (slot < 0) cipXNegativeIndex::Throw(slot);
  }
  void checkSlot(int slot) const {
    checkIndex(slot);
    if (slot >= capacity()) {
      cipXInvalidDictIndex::Throw(xany(const_cast<xtbdictionary*>(this)), slot);
    }
  }
};

template <class T>
class xtcdictionary : public xtbdictionary<T> {
 public:
  using xtbdictionary<T>::get;
  using xtbdictionary<T>::put;
  using xtbdictionary<T>::remove;

  xtcdictionary() = default;
  explicit xtcdictionary(int expected) {
    if (expected <= 0) return;
    size_t size = kSmallest;
    while (size_t(expected) * 100 / size > kGrow) size *= 2;
    slots_ = std::vector<Slot>(size);
  }

  int capacity() const override { return static_cast<int>(slots_.size()); }
  int count() const override { return static_cast<int>(count_); }

  bool get(const char* key, T* value) const override {
    this->checkKey(key);
    const Place place = find(key);
    if (place.found && value) *value = slots_[place.slot].value;
    return place.found;
  }

  int slotOf(const char* key) const {  // -1 when the key isn't there
    this->checkKey(key);
    const Place place = find(key);
    return place.found ? static_cast<int>(place.slot) : -1;
  }

  void put(const char* key, T value) override {
    this->checkKey(key);
    if (slots_.empty()) {
      rebuild(kSmallest);
    } else if (load(slots_.size()) > kGrow) {
      rebuild(slots_.size() * 2);
    }
    const Place place = find(key);
    Slot& slot = slots_[place.slot];
    if (!place.found) {
      slot.key = copyKey(key);
      slot.state = Slot::used;
      count_++;
    }
    std::swap(slot.value, value);
  }

  bool keyAt(int slot, xstring* key) const override {
    this->checkIndex(slot);
    if (!isUsed(slot)) return false;
    if (key) *key = xstring(slots_[slot].key.get());
    return true;
  }

  bool valueAt(int slot, T* value) const override {
    this->checkIndex(slot);
    if (!isUsed(slot)) return false;
    if (value) *value = slots_[slot].value;
    return true;
  }

  void setValueAt(int slot, T value) override {
    this->checkSlot(slot);
    if (isUsed(slot)) std::swap(slots_[slot].value, value);
  }

  bool remove(const char* key) override {
    this->checkKey(key);
    const Place place = find(key);
    return place.found && removeAt(static_cast<int>(place.slot));
  }

  bool removeAt(int slot) override {
    this->checkSlot(slot);
    if (!isUsed(slot)) return false;
    const Slot removed = std::exchange(slots_[slot], Slot{.state = Slot::deleted});
    count_--;
    const size_t half = slots_.size() / 2;
    if (half >= kSmallest && load(slots_.size()) < kShrink && load(half) < kGrow) rebuild(half);
    return true;
  }

  void removeAll() override {
    count_ = 0;
    const std::vector<Slot> removed = std::exchange(slots_, {});
  }

 private:
  static constexpr size_t kSmallest = 32;
  static constexpr size_t kShrink = 70, kGrow = 90;  // used slots in percent

  struct Slot {
    enum State : uint8_t { empty, deleted, used };
    std::unique_ptr<char[]> key = nullptr;
    T value = T();
    State state = empty;
  };
  struct Place {
    bool found;
    size_t slot;  // for a key that isn't there: the slot where it would go
  };

  size_t load(size_t size) const { return count_ * 100 / size; }
  bool isUsed(int slot) const { return slot < capacity() && slots_[slot].state == Slot::used; }

  static std::unique_ptr<char[]> copyKey(const char* key) {
    const size_t size = strlen(key) + 1;
    auto copy = std::make_unique_for_overwrite<char[]>(size);
    memcpy(copy.get(), key, size);
    return copy;
  }

  // Searches for a key and returns its slot. For a new key, returns the slot where it goes: the
  // last deleted slot that the search has passed, or else the empty slot at which the search ended.
  Place find(const char* key) const {
    const xdictHash hash(key);
    const size_t mask = slots_.size() - 1;
    size_t free = slots_.size();
    uint32_t position = hash.home;
    for (size_t i = 0; i < slots_.size(); i++, position += hash.step) {
      const Slot& slot = slots_[position & mask];
      if (slot.state == Slot::used) {
        if (!strcmp(slot.key.get(), key)) return {true, position & mask};
      } else if (slot.state == Slot::deleted) {
        free = position & mask;
      } else {
        return {false, free < slots_.size() ? free : position & mask};
      }
    }
    return {false, free};  // the table grows before it is full, so there is a deleted slot
  }

  void rebuild(size_t size) {
    std::vector<Slot> old(size);
    old.swap(slots_);
    for (Slot& slot : old) {
      if (slot.state == Slot::used) slots_[find(slot.key.get()).slot] = std::move(slot);
    }
  }

  std::vector<Slot> slots_;
  size_t count_ = 0;
};

// ---- Reflection

namespace xdictDetail {
template <class Dictionary>
int capacity(xobject* object) {
  xrchandle<Dictionary> dictionary(xnarrow<Dictionary>(object));
  return xisobject(dictionary.get()) ? dictionary->capacity() : 0;
}

// Reads a value of a dictionary by calling `get` or `valueAt`, and returns it as an xany.
template <class Dictionary, class Read>
bool value(xobject* object, xany& result, Read read) {
  xrchandle<Dictionary> dictionary(xnarrow<Dictionary>(object));
  typename Dictionary::ElemType value{};
  if (!xisobject(dictionary.get()) || !read(*dictionary.get(), &value)) return false;
  result = xany(value);
  return true;
}

template <class Dictionary>
bool lookup(xobject* object, const char* key, xany& result) {
  return value<Dictionary>(object, result, [&](auto& d, auto* value) { return d.get(key, value); });
}

template <class Dictionary>
bool keyAt(xobject* object, int slot, xstring& key) {
  xrchandle<Dictionary> dictionary(xnarrow<Dictionary>(object));
  return xisobject(dictionary.get()) && dictionary->keyAt(slot, &key);
}

template <class Dictionary>
bool valueAt(xobject* object, int slot, xany& result) {
  return value<Dictionary>(object, result,
                           [&](auto& d, auto* value) { return d.valueAt(slot, value); });
}
}  // namespace xdictDetail

template <class Dictionary>
inline constexpr xrttidictionary::Access xdictAccess{
    xdictDetail::capacity<Dictionary>, xdictDetail::lookup<Dictionary>,
    xdictDetail::keyAt<Dictionary>, xdictDetail::valueAt<Dictionary>};
