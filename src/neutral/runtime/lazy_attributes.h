// Attributes of one object that are converted when they are first read.
//
// A loader stores each attribute in its raw form at the attribute's index. The getter converts it,
// stores the result in its field and clears the entry. Two threads must not do that at the same
// time.
#pragma once

#include <span>
#include <vector>

#include "objects/xcontainers.h"

// An attribute in its raw form.
class LazyAttribute : public xobject {
 public:
  virtual xobject* makeObject() = 0;  // null for none; the getter adds the reference
};

class LazyAttributes {
 public:
  explicit LazyAttributes(int count) : handles_(count > 0 ? count : 0) {}

  // An index outside the range is reported as a broken invariant. When there are no attributes at
  // all, getAttribute returns null instead.
  xrchandle<LazyAttribute> getAttribute(int index) const;
  void setAttribute(int index, xrchandle<LazyAttribute> attribute);

  // For getters: converts the raw attribute at `index`, if there is one, and stores it in `field`.
  // An object of another class throws cipXTypeMismatch and changes nothing.
  template <class T>
  void convert(int index, xrchandle<T>& field) {
    const auto attribute = getAttribute(index);
    if (attribute.isNull()) return;
    const xrchandle<xobject> object = attribute->makeObject();
    field = xrchandle<T>(xnarrow<T>(object));
    setAttribute(index, nullptr);
  }
  // For setters: drops the raw attribute, since the field gets a new value.
  void forget(int index) {
    if (!handles_.empty()) setAttribute(index, nullptr);
  }

 private:
  std::vector<xrchandle<LazyAttribute>> handles_;
};

// Returns a dictionary with the index of each name in the list; of equal names, the last one
// counts. A null name throws cipXNull.
xrchandle<xintdictionary> makeAttributeIndex(std::span<const char* const> names);
