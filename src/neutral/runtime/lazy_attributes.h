// Attributes of one object that are converted when they are first read. Only programs outside the
// repository use this header.
//
// A loader stores each attribute in its raw form at the attribute's index. The getter converts it,
// stores the result in the attribute's field and deletes the raw form. Two threads must not do that
// at the same time.
#pragma once

#include <span>
#include <vector>

#include "objects/xcontainers.h"

// An attribute in the raw form in which it was loaded. When the attribute is first read, makeObject
// converts it to an object.
class LazyAttribute : public xobject {
 public:
  virtual xobject* makeObject() = 0;  // null for none; the getter adds the reference
};

class LazyAttributes {
 public:
  explicit LazyAttributes(int count) : handles_(count > 0 ? count : 0) {}

  // Returns the raw form in which the attribute at `index` was loaded, or null when it is already
  // converted. An index outside the range is reported as a broken invariant; when there are no
  // attributes at all, null is returned instead.
  xrchandle<LazyAttribute> getAttribute(int index) const;
  void setAttribute(int index, xrchandle<LazyAttribute> attribute);

  // For getters: if the attribute at `index` still has the raw form in which it was loaded,
  // converts it to an object and stores that in `field`. An object of another class throws
  // cipXTypeMismatch and changes nothing.
  template <class T>
  void convert(int index, xrchandle<T>& field) {
    const auto attribute = getAttribute(index);
    if (attribute.isNull()) return;
    const xrchandle<xobject> object = attribute->makeObject();
    field = xrchandle<T>(xnarrow<T>(object));
    setAttribute(index, nullptr);
  }
  // For setters: deletes the raw form in which the attribute was loaded. Otherwise the getter would
  // convert it later and overwrite the new value.
  void forget(int index) {
    if (!handles_.empty()) setAttribute(index, nullptr);
  }

 private:
  std::vector<xrchandle<LazyAttribute>> handles_;
};

// Returns a dictionary that has the index of each name in the list. If a name occurs twice, the
// last index counts. A null name throws cipXNull.
xrchandle<xintdictionary> makeAttributeIndex(std::span<const char* const> names);
