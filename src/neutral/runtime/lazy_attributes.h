// Attributes of one object that are converted when they are first asked for.
//
// A loader stores each as it came at the attribute's index. The getter converts it, keeps the result
// in its field and empties the place. Two threads must not do that at once.
#pragma once

#include <span>
#include <vector>

#include "objects/xcontainers.h"

// An attribute as it came.
class LazyAttribute : public xobject {
 public:
  virtual xobject* makeObject() = 0;  // null for none; the getter attaches it
};

class LazyAttributes {
 public:
  explicit LazyAttributes(int count) : handles_(count > 0 ? count : 0) {}

  // An index outside the range is reported as a broken invariant, except by reading where there are
  // no attributes at all: that answers null.
  xrchandle<LazyAttribute> getAttribute(int index) const;
  void setAttribute(int index, xrchandle<LazyAttribute> attribute);

  // For getters: puts what waits at `index` into `field`. An object of another class throws
  // cipXTypeMismatch and changes nothing.
  template <class T>
  void convert(int index, xrchandle<T>& field) {
    const auto attribute = getAttribute(index);
    if (attribute.isNull()) return;
    const xrchandle<xobject> object = attribute->makeObject();
    field = xrchandle<T>(xnarrow<T>(object));
    setAttribute(index, nullptr);
  }
  // For setters: a new value takes the place of what waits.
  void forget(int index) {
    if (!handles_.empty()) setAttribute(index, nullptr);
  }

 private:
  std::vector<xrchandle<LazyAttribute>> handles_;
};

// From each name to its place in the list; the last one counts. Null throws cipXNull.
xrchandle<xintdictionary> makeAttributeIndex(std::span<const char* const> names);
