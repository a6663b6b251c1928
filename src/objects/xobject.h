// xobject, the base class of all reference-counted objects, and casts between their classes.
//
// A new object has the count 0. The first xrchandle to it (xrchandle.h) raises the count to 1, and
// the last one deletes the object. So create objects with xnew and keep them in handles. An object
// on the stack, or one that is deleted explicitly, must never have been in a handle. An exception
// about an object has a handle to it, too.
//
// A class describes itself with three functions:
//
//   static const xrtti& rtti();  // the type, see xrtti.h
//   const xrtti& getRtti() const override { return rtti(); }
//   void* castTo(const xrtti& type) override { return xcastTo<Base, Self, xobject>(this, type); }
//
// The host calls the virtual functions by their index in the table, so their order must not change.
#pragma once

#include <atomic>

#include "objects/xbasic.h"

class xrtti;
class xstring;

class xobject {
 public:
  xobject() = default;
  xobject(const xobject&) {}  // a copy has a count of its own
  xobject& operator=(const xobject&) {
    reportChange();
    return *this;
  }
  virtual ~xobject() = default;

  static const xrtti& rtti();  // "object"

  // Returns a pointer to the object as the class that `type` describes, or null when the object
  // isn't of that class. Don't call this directly, but xnarrow or xtryNarrow.
  virtual void* castTo(const xrtti& type);
  // Returns a pointer to the object as the class whose type has the same name as `type`, or null.
  // Most classes don't support this and always return null.
  virtual xobject* castToByName(const xrtti* type);
  virtual void xreserved1() {}  // unused; both keep the functions below at their index
  virtual void xreserved2() {}
  virtual const xrtti& getRtti() const;

  // Called right before the object is deleted. If canDestroy returns false, the object isn't
  // deleted, and its reference count is 0 again.
  virtual bool canDestroy() { return true; }
  virtual void onDestroy() {}

  virtual void xattach();
  virtual void xrelease();
  // Deletes an object whose type isn't reference-counted. Throws cipXRefCountable for any other
  // object.
  virtual void xdestroy();

  // Functions for indexes that are made from the attributes of objects (changes.h). An index calls
  // watch() for each such object. A class whose getters can later return other values then calls
  // reportChange() whenever that happens; the classes of neutral data do so.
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

  // These members are mutable, so that constant objects such as type descriptors can be counted and
  // watched, too.
  mutable std::atomic<xint> count_ = 0;  // -1: the type isn't counted
  mutable std::atomic<bool> isWatched_ = false;
};

// Add a reference, release one, or delete an object that isn't counted. All three accept null, and
// the first two also the uninit marker (xuninitAddress in xbasic.h).
void xrcattach(xobject* object);
void xrcrelease(xobject* object);
void xrcdestroy(xobject* object);  // throws cipXNotInitialized for the marker

xint xrcrefcount(const xobject* object);

// ---- Classes of an object

bool xsameType(const xrtti& a, const xrtti& b);
[[noreturn]] void xthrowTypeMismatch(const xrtti& expected, xobject* object);

// Does the work of castTo for a class: converts `self` to the class in the list `Classes` that
// `type` describes. Returns null when none does.
template <class... Classes, class Self>
void* xcastTo(Self* self, const xrtti& type) {
  void* found = nullptr;
  (void)((xsameType(Classes::rtti(), type) && (found = static_cast<Classes*>(self), true)) || ...);
  return found;
}

// A base that implements getRtti and castTo for a class `Self`, which is derived from `Base` alone.
// The class itself only defines rtti():
//
//   class cipXNull : public xtyped<cipXNull, cipXException> {
//    public:
//     static const xrtti& rtti();
//   };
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

// Casts the object to the class T. Returns null when it belongs to another class. Null and the
// uninit marker (xuninitAddress in xbasic.h) are returned unchanged.
template <class T>
T* xtryNarrow(xobject* object) {
  if (!xisobject(object)) return object ? xuninit<T>() : nullptr;
  return static_cast<T*>(object->castTo(T::rtti()));
}

// Casts the object to the class T, like xtryNarrow, but throws cipXTypeMismatch when it belongs to
// another class.
template <class T>
T* xnarrow(xobject* object) {
  T* result = xtryNarrow<T>(object);
  if (!result && object) xthrowTypeMismatch(T::rtti(), object);
  return result;
}
