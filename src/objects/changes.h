// Changes of watched objects, for whoever keeps something that was made from their attributes.
//
// An object is watched from xobject::watch on, and reports when a getter of its would answer something
// else than before (xobject::reportChange).
#pragma once

#include <cstdint>
#include <vector>

class xobject;

class xchangereader {
 public:
  xchangereader();  // reads what happens from now on

  // The objects that changed since the last call, in order; some may be gone by now. False when there
  // were more than are remembered.
  bool read(std::vector<const xobject*>& changed);

 private:
  uint64_t next_;
};
