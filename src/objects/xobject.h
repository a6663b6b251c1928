// The root of all counted objects, and how an object is seen as one of its classes.
//
// A new object has the count 0: the first holder makes it 1, the last one deletes it. So make objects
// with xnew and hold them in an xrchandle (xrchandle.h). One on the stack, or one that is deleted by
// hand, must never have had a holder; an exception about it is one too.
//
// A class says what it is with three functions:
//
//   static const xrtti& rtti();                        // its type, see xrtti.h
//   const xrtti& getRtti() const override;             // { return rtti(); }
//   void* castTo(const xrtti& type) override;          // { return xcastTo<Base, Self, xobject>(this, type); }
//
// The host calls the virtual operations by their places: their order is fixed.
#pragma once

#include <atomic>

#include "objects/xbasic.h"

class xrtti;
class xstring;

class xobject {
 public:
  xobject() = default;
  xobject(const xobject&) {}  // a copy has holders of its own
  xobject& operator=(const xobject&) {
    reportChange();
    return *this;
  }
  virtual ~xobject() = default;

  static const xrtti& rtti();  // "object"

  // The object as the class that `type` names, null when it isn't one. Use xnarrow instead.
  virtual void* castTo(const xrtti& type);
  // The object itself when it goes by the name of `type`; null for nearly all classes.
  virtual xobject* castToByName(const xrtti* type);
  virtual void xreserved1() {}  // these two only keep their places
  virtual void xreserved2() {}
  virtual const xrtti& getRtti() const;

  // Asked and told right before the object is deleted. An object that refuses lives on with the
  // count 0.
  virtual bool canDestroy() { return true; }
  virtual void onDestroy() {}

  virtual void xattach();
  virtual void xrelease();
  // Deletes an object whose type isn't counted; throws cipXRefCountable for the others.
  virtual void xdestroy();

  // Indexes watch the objects that they were made from (changes.h). A class whose getters may answer
  // something else one day reports that; the classes of the schema do.
  void watch() { isWatched_.store(true, std::memory_order_relaxed); }
  void reportChange() const {
    if (isWatched_.load(std::memory_order_relaxed)) recordChange();
  }

  bool isRefCounted() const;
  bool isSame(const xrtti& type) const;
  bool isAssignableFrom(const xrtti& type) const;
  xstring getTypeName() const;

 private:
  friend xint xrcrefcount(const xobject* object);
  void recordChange() const;

  // Of constants, too, such as the descriptors of types.
  mutable std::atomic<xint> count_ = 0;  // -1: the type isn't counted
  mutable std::atomic<bool> isWatched_ = false;
};

// These take null and the uninit marker too.
void xrcattach(xobject* object);
void xrcrelease(xobject* object);
void xrcdestroy(xobject* object);  // throws cipXNotInitialized for the marker

xint xrcrefcount(const xobject* object);

// ---- Classes of an object

bool xsameType(const xrtti& a, const xrtti& b);
[[noreturn]] void xthrowTypeMismatch(const xrtti& expected, xobject* object);

// The body of castTo: `self` as the first class of the list that `type` names, else null.
template <class... Classes, class Self>
void* xcastTo(Self* self, const xrtti& type) {
  void* found = nullptr;
  (void)((xsameType(Classes::rtti(), type) && (found = static_cast<Classes*>(self), true)) || ...);
  return found;
}

// Getters and casts of a class with one base, which writes rtti() only:
//
//   class cipXNull : public xtyped<cipXNull, cipXException> { public: static const xrtti& rtti(); };
template <class Self, class Base>
class xtyped : public Base {
 public:
  using Base::Base;
  const xrtti& getRtti() const override { return Self::rtti(); }
  void* castTo(const xrtti& type) override {
    if (xsameType(Self::rtti(), type)) return static_cast<Self*>(this);
    return Base::castTo(type);
  }
};

// The object as a T, or null when it isn't one. Null and the uninit marker stay what they are.
template <class T>
T* xtryNarrow(xobject* object) {
  if (!xisobject(object)) return object ? xuninit<T>() : nullptr;
  return static_cast<T*>(object->castTo(T::rtti()));
}

// The same, but an object of another class throws cipXTypeMismatch.
template <class T>
T* xnarrow(xobject* object) {
  T* result = xtryNarrow<T>(object);
  if (!result && object) xthrowTypeMismatch(T::rtti(), object);
  return result;
}
