// Sequences: growable arrays that are counted objects.
//
// A collection class names its element and writes rtti() only:
//
//   class ND_StyleRules_L01
//       : public xtyped<ND_StyleRules_L01, xtcsequence<xrchandle<ND_StyleRule_L01>>> {
//    public:
//     static const xrtti& rtti();
//   };
//   const xrtti& ND_StyleRules_L01::rtti() {
//     static constexpr xrttisequence type("nd_styles_l01::StyleRules_L01", xrttiOf<ND_StyleRule_L01>,
//                                         false, xseqLength<ND_StyleRules_L01>,
//                                         xseqElement<ND_StyleRules_L01>);
//     return type;
//   }
//
// A negative index throws cipXNegativeIndex, reading past the end cipXInvalidSeqIndex. Writing past
// the end extends the sequence with nil elements (uninit ones for xany).
//
// Elements change their places as plain bytes, so they may not point into themselves.
#pragma once

#include <algorithm>
#include <vector>

#include "objects/exceptions.h"

// What a new element holds until it is set.
template <class T>
T xblank() {
  if constexpr (std::is_arithmetic_v<T>)
    return xreserved<T>::nil;
  else
    return T();
}

// Inside the library: lets the bytes from `middle` to `end` change places with those before them.
void xrotateBytes(void* first, void* middle, void* end);

// What can be done with any sequence.
class xbasesequence {
 public:
  virtual void appendAny(const xany& value) = 0;  // throws cipXTypeMismatch when it doesn't fit

 protected:
  ~xbasesequence() = default;
};

// The operations, for a plain sequence and for a view of one.
template <class T>
class xtbsequence : public xobject, public xbasesequence {
 public:
  using ElemType = T;

  virtual int getarraysize() const = 0;
  virtual T get(int index) const = 0;
  virtual void set(int index, T value) = 0;
  virtual void insert(int index, T value) = 0;
  virtual void insertSequence(int index, const xtbsequence& other) = 0;
  // Removes the elements from the lower bound up to the higher one, which stays.
  virtual void removeRange(int a, int b) = 0;

  void appendAny(const xany& value) override {
    if constexpr (xisValue<T>)
      append(xvalueOf<T>(value));
    else
      cipXTypeMismatch::Throw("element", value);
  }
  void append(T value) { insert(getarraysize(), std::move(value)); }
  void add(const T& value) { append(value); }
  void removeAll() { removeRange(0, getarraysize()); }
  std::vector<T> copyElements() const {
    std::vector<T> copy;
    copy.reserve(getarraysize());
    for (int i = 0; i < getarraysize(); i++) copy.push_back(get(i));
    return copy;
  }

 protected:
  static void checkIndex(int index) {
    if (index < 0) cipXNegativeIndex::Throw(index);
  }
  [[noreturn]] void throwInvalidIndex(int index) const {
    cipXInvalidSeqIndex::Throw(xany(const_cast<xtbsequence*>(this)), index);
  }
};

template <class T>
class xtcsequence : public xtbsequence<T> {
 public:
  xtcsequence() = default;
  explicit xtcsequence(int expected) { elements_.reserve(std::max(expected, 0)); }

  int getarraysize() const override { return static_cast<int>(elements_.size()); }
  T get(int index) const override { return (*this)[index]; }

  void set(int index, T value) override {
    this->checkIndex(index);
    extend(size_t(index) + 1);
    exchange(elements_[index], value);  // the old value goes when the sequence is in order again
    this->reportChange();
  }

  void insert(int index, T value) override {
    this->checkIndex(index);
    extend(index);
    push(std::move(value));
    rotate(index, elements_.size() - 1);
    this->reportChange();
  }

  void insertSequence(int index, const xtbsequence<T>& other) override {
    this->checkIndex(index);
    const std::vector<T> copy = other.copyElements();  // `other` may be this sequence
    extend(index);
    for (const T& element : copy) push(element);
    rotate(index, elements_.size() - copy.size());
    this->reportChange();
  }

  void removeRange(int a, int b) override {
    this->checkIndex(a);
    this->checkIndex(b);
    const int size = getarraysize();
    const int low = std::min({a, b, size}), high = std::min(std::max(a, b), size);
    rotate(low, high);
    std::vector<T> removed(high - low);
    for (T& element : removed) {
      exchange(elements_.back(), element);
      elements_.pop_back();
    }
    this->reportChange();
  }

  // Stays valid until the sequence grows. Take the const form for reading: this one counts as a change.
  T& operator[](int index) {
    this->reportChange();
    return const_cast<T&>(std::as_const(*this)[index]);
  }
  const T& operator[](int index) const {
    this->checkIndex(index);
    if (index >= getarraysize()) this->throwInvalidIndex(index);
    return elements_[index];
  }

 private:
  static void exchange(T& a, T& b) {
    using std::swap;
    swap(a, b);
  }
  // Nearly a hundred collection classes are made of this, so each function has one copy in them, and
  // plain loops take the place of vector's own insertions.
  [[gnu::noinline]] void push(T value) { elements_.push_back(std::move(value)); }
  [[gnu::noinline]] void extend(size_t size) {
    while (elements_.size() < size) push(xblank<T>());
  }
  // New elements come in at the end, old ones go from there.
  void rotate(size_t first, size_t middle) {
    T* elements = elements_.data();
    xrotateBytes(elements + first, elements + middle, elements + elements_.size());
  }

  std::vector<T> elements_;
};

// ---- Reflection

template <class Sequence>
int xseqLength(xobject* object) {
  xrchandle<Sequence> sequence(xnarrow<Sequence>(object));
  return xisobject(sequence.get()) ? sequence->getarraysize() : 0;
}

template <class Sequence>
xany xseqElement(xobject* object, int index) {
  xrchandle<Sequence> sequence(xnarrow<Sequence>(object));
  return xisobject(sequence.get()) ? xany(sequence->get(index)) : xany::nil();
}
