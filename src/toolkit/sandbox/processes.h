// Inside the library: what is done to processes, with a record. A replay has none but its own.
#pragma once

#include "toolkit/processes/primitives.h"

extern const btkProcessFunctions btkSbProcessFunctions;
