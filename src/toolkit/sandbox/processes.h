// Inside the library: recorded versions of the functions for processes. A replay affects no process
// except its own.
#pragma once

#include "toolkit/runtime/process_functions.h"

extern const btkProcessFunctions btkSbProcessFunctions;
