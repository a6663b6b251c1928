// Inside the library: recorded versions of the functions for processes. A replay affects no process
// except its own.
#pragma once

#include "toolkit/processes/primitives.h"

extern const btkProcessFunctions btkSbProcessFunctions;
