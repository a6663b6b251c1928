// Inside tests: what the toolkit's programs with damaged input share.
#pragma once

#include "foundation/fuzz/fuzz.h"

namespace fuzz {

// Ends the program when something doesn't hold: its input stays to be looked at.
inline void check(bool holds, const char* what) {
  if (holds) return;
  fprintf(stderr, "Wrong: %s\n", what);
  abort();
}

}  // namespace fuzz
