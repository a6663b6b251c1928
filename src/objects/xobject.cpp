/*
 * Keeps the reference count of an object and answers questions about its type through its
 * descriptor. The count is 0 while nobody holds the object, positive while handles do, and -1 once
 * an attach has found that the type isn't counted. xattach and xrelease move between these states
 * with atomic operations, and xdestroy is the way to delete an object of an uncounted type. The
 * free functions filter out null and the uninit marker before they call the virtual ones.
 */
#include "objects/xobject.h"

#include "objects/abort.h"
#include "objects/exceptions.h"

const xrtti& xobject::rtti() {
  static constexpr xrttiobject type("object");
  return type;
}

const xrtti& xobject::getRtti() const { return rtti(); }

void* xobject::castTo(const xrtti& type) { return type.isSame(rtti()) ? this : nullptr; }

xobject* xobject::castToByName(const xrtti*) { return nullptr; }

// ---- Counting

void xobject::xattach() {
  xint count = count_.load(std::memory_order_relaxed);
  xint next;
  do {
    if (count == -1) return;
    if (count < -1) return xabort("xrcattach: Invalid value of refcount.", "xobject::xattach");
    // The type is asked only when the count is 0. An uncounted type then stores -1, which makes
    // later attaches return early.
    next = count > 0 ? count + 1 : getRtti().isRefCounted() ? 1 : -1;
  } while (!count_.compare_exchange_weak(count, next, std::memory_order_relaxed));
}

// Releases a reference, and deletes the object with the last one. That last reference is still
// counted while the destructor runs, so the destructor can make handles to the object and release
// them again.
void xobject::xrelease() {
  // Acquire, so that the thread that finds the count at 1 sees what other threads wrote before
  // their releases, and can then run the destructor.
  xint count = count_.load(std::memory_order_acquire);
  while (count > 1) {
    if (count_.compare_exchange_weak(count, count - 1, std::memory_order_acq_rel)) return;
  }
  if (count < -1) return xabort("xrcrelease: Invalid value of refcount.", "xobject::xrelease");
  // With 0 nobody holds the object, and with -1 it isn't counted, so there is nothing to release.
  if (count != 1) return;
  if (canDestroy()) {
    onDestroy();
    delete this;
  } else {
    count_.store(0, std::memory_order_release);
  }
}

void xobject::xdestroy() {
  if (isRefCounted()) cipXRefCountable::Throw(xany(this));
  if (!canDestroy()) return;
  onDestroy();
  delete this;
}

void xrcattach(xobject* object) {
  if (xisobject(object)) object->xattach();
}

void xrcrelease(xobject* object) {
  if (xisobject(object)) object->xrelease();
}

void xrcdestroy(xobject* object) {
  if (!object) return;
  if (!xisobject(object)) cipXNotInitialized::Throw();
  object->xdestroy();
}

xint xrcrefcount(const xobject* object) { return object->count_.load(std::memory_order_relaxed); }

void xreportSelfMove(const char* function) { xabort("this != &copy", function); }

// ---- Type

bool xobject::isRefCounted() const { return getRtti().isRefCounted(); }
bool xobject::isSame(const xrtti& type) const { return getRtti().isSame(type); }
bool xobject::isAssignableFrom(const xrtti& type) const { return getRtti().isAssignableFrom(type); }
xstring xobject::getTypeName() const { return getRtti().getName(); }

bool xsameType(const xrtti& a, const xrtti& b) { return a.isSame(b); }

void xthrowTypeMismatch(const xrtti& expected, xobject* object) {
  cipXTypeMismatch::Throw(expected.name(), xany(object));
}
