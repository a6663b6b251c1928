// Attributes of one object that are converted when they are first asked for.
//
// A loader stores each as it came at the attribute's index. The getter takes it out, converts it and
// stores null there.
#pragma once

#include <span>
#include <vector>

#include "objects/xcontainers.h"

class LazyAttributes {
 public:
  explicit LazyAttributes(int count) : handles_(count > 0 ? count : 0) {}

  // An index outside the range is reported as a broken invariant, except by reading where there are
  // no attributes at all: that answers null.
  xrchandle<xobject> getAttribute(int index) const;
  void setAttribute(int index, xrchandle<xobject> object);

 private:
  std::vector<xrchandle<xobject>> handles_;
};

// From each name to its place in the list; the last one counts. Null throws cipXNull.
xrchandle<xintdictionary> makeAttributeIndex(std::span<const char* const> names);
