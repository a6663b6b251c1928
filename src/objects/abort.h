// Inside the library: reports a broken invariant. The process usually ends, but a hook can let
// xabort return.
#pragma once

#include "toolkit/core/abort.h"

inline void xabort(const char* message, const char* function, const char* file = __builtin_FILE(),
                   int line = __builtin_LINE()) {
  btk_abort(message, function, file, line);
}
