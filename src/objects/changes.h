// Tells which of the watched objects have changed, so that an index made from their attributes can
// be updated.
//
// A call of xobject::watch makes an object a watched one. From then on the object reports each
// change after which one of its getters returns another value (xobject::reportChange).
#pragma once

#include <cstdint>
#include <vector>

class xobject;

class xchangereader {
 public:
  xchangereader();  // sees the changes from now on

  // Lists the watched objects that have changed since the last call, in the order of the changes.
  // Some of them may have been deleted since. Returns false when there were too many changes to
  // remember them all.
  bool read(std::vector<const xobject*>& changed);

 private:
  uint64_t next_;
};
