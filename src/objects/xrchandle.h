// xrchandle, a smart pointer that holds one reference to an xobject.
//
// A handle converts to a plain pointer, which is valid only as long as a handle to the object
// exists. T may be an incomplete type where a handle is only declared, as a member, a parameter or
// a result.
#pragma once

#include <cstddef>
#include <type_traits>
#include <utility>

#include "objects/xobject.h"

[[gnu::cold]] void xreportSelfMove(const char* function);

template <class T>
class xrchandle {
 public:
  using element_type = T;

  xrchandle() = default;
  xrchandle(std::nullptr_t) {}
  xrchandle(T* object) : object_(object) { attach(); }
  xrchandle(const xrchandle& other) : object_(other.object_) { attach(); }
  xrchandle(xrchandle&& other) noexcept : object_(std::exchange(other.object_, nullptr)) {}
  template <class U>
  requires(!std::is_same_v<U, T> && std::is_convertible_v<U*, T*>)
      xrchandle(const xrchandle<U>& other)
      : object_(upcast(other.get())) {
    attach();
  }
  ~xrchandle() { detach(object_); }

  // Makes a handle from a reference that the caller already holds, such as that of a caught
  // exception. The reference isn't counted again.
  static xrchandle adopt(T* object) {
    xrchandle result;
    result.object_ = object;
    return result;
  }

  // Adds a reference to the new object before the old one is released, because the old object may
  // hold the only reference to the new one.
  xrchandle& operator=(const xrchandle& other) {
    if (object_ != other.object_) xrchandle(other).swap(*this);
    return *this;
  }
  xrchandle& operator=(xrchandle&& other) {
    if (this == &other) xreportSelfMove(__PRETTY_FUNCTION__);
    xrchandle(std::move(other)).swap(*this);
    return *this;
  }

  void release() { detach(std::exchange(object_, nullptr)); }
  void swap(xrchandle& other) noexcept { std::swap(object_, other.object_); }
  friend void swap(xrchandle& a, xrchandle& b) noexcept { a.swap(b); }

  bool isNull() const { return !object_; }
  T* get() const { return object_; }
  T* operator->() const { return object_; }
  operator T*() const { return object_; }
  friend bool operator==(const xrchandle& a, const xrchandle& b) { return a.object_ == b.object_; }
  friend bool operator==(const xrchandle& a, const T* b) { return a.object_ == b; }

 private:
  // Converts a pointer to one of a base class T. The address xuninitAddress, which means "never
  // set", needs a special treatment: it points to no object from which the address of a virtual
  // base could be read.
  template <class U>
  static T* upcast(U* object) {
    return xisobject(object) ? static_cast<T*>(object) : object ? xuninit<T>() : nullptr;
  }
  void attach() {
    if (xisobject(object_)) static_cast<xobject*>(object_)->xattach();
  }
  static void detach(T* object) {
    if (xisobject(object)) static_cast<xobject*>(object)->xrelease();
  }

  T* object_ = nullptr;
};

// Creates an object of class T, and returns a handle with the first reference to it.
template <class T, class... Arguments>
xrchandle<T> xnew(Arguments&&... arguments) {
  return xrchandle<T>(new T(std::forward<Arguments>(arguments)...));
}

// ---- Narrowing what a handle holds (xobject.h)

template <class T>
xobject* xobjectOf(const xrchandle<T>& handle) {
  if (!xisobject(handle.get())) return handle.isNull() ? nullptr : xuninit<xobject>();
  return handle.get();
}
template <class T, class U>
T* xtryNarrow(const xrchandle<U>& handle) {
  return xtryNarrow<T>(xobjectOf(handle));
}
template <class T, class U>
T* xnarrow(const xrchandle<U>& handle) {
  return xnarrow<T>(xobjectOf(handle));
}
