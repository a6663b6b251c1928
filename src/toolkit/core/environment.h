#pragma once

#include "toolkit/strings/string.h"

// Reads an environment variable. Returns false and leaves `value` unchanged when it isn't set. For
// ZEM_MACHINE_TYPE, the variable ALT_ZMT is used if that is set.
bool btk_env_get(const char* name, btkString* value);
