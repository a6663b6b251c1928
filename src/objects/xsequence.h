// Sequences: reference-counted growable arrays.
//
// A collection class names the type of its elements and defines only rtti():
//
//   class ND_StyleRules_L01
//       : public xtyped<ND_StyleRules_L01, xtcsequence<xrchandle<ND_StyleRule_L01>>> {
//    public:
//     static const xrtti& rtti();
//   };
//   const xrtti& ND_StyleRules_L01::rtti() {
//     static constexpr xrttisequence type(
//         "nd_styles_l01::StyleRules_L01", xrttiOf<ND_StyleRule_L01>, false,
//         xseqLength<ND_StyleRules_L01>, xseqElement<ND_StyleRules_L01>);
//     return type;
//   }
//
// A negative index throws cipXNegativeIndex, and reading past the end throws cipXInvalidSeqIndex.
// Writing past the end extends the sequence with nil elements (uninit elements for xany).
//
// Elements are moved in memory as plain bytes, so an element must not point into itself.
#pragma once

#include <algorithm>
#include <vector>

#include "objects/exceptions.h"

// Returns the value of a new element that nobody has set yet: nil for numbers, else a default
// object.
template <class T>
T xblank() {
  if constexpr (std::is_arithmetic_v<T>)
    return xreserved<T>::nil;
  else
    return T();
}

// Inside the library: exchanges the bytes between `first` and `middle` with those between `middle`
// and `end`.
void xrotateBytes(void* first, void* middle, void* end);

// The operations of a sequence that don't depend on the type of its elements.
class xbasesequence {
 public:
  virtual void appendAny(const xany& value) = 0;  // throws cipXTypeMismatch when it doesn't fit

 protected:
  ~xbasesequence() = default;
};

// The interface of sequences with elements of type T. Most are arrays (xtcsequence), but some
// classes implement it to show the contents of another sequence.
template <class T>
class xtbsequence : public xobject, public xbasesequence {
 public:
  using ElemType = T;

  virtual int getarraysize() const = 0;
  virtual T get(int index) const = 0;
  virtual void set(int index, T value) = 0;
  virtual void insert(int index, T value) = 0;
  virtual void insertSequence(int index, const xtbsequence& other) = 0;
  // Removes the elements from index `a` up to, but not including, index `b`. When `b` is less than
  // `a`, both are exchanged.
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
    // Afterwards `value` holds the old element, which is released at the end of the function. By
    // then the sequence is consistent again, which matters if a destructor uses it.
    exchange(elements_[index], value);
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

  // Returns a reference to an element, which is valid until the sequence grows. For reading, use
  // the const version: this one reports that the sequence has changed.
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
  // Nearly a hundred classes are made from this template. To keep them small, functions are not
  // inlined, and plain loops replace the insertions of std::vector.
  [[gnu::noinline]] void push(T value) { elements_.push_back(std::move(value)); }
  [[gnu::noinline]] void extend(size_t size) {
    while (elements_.size() < size) push(xblank<T>());
  }
  // Exchanges the elements from `first` to `middle` with those behind `middle`. New elements are
  // added at the end and then moved to their place; elements to be removed are moved to the end.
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
