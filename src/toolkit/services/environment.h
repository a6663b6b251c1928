#pragma once

#include <string>

#include "toolkit/strings/string.h"

// Reads an environment variable. Returns false and leaves `value` unchanged when it isn't set. For
// ZEM_MACHINE_TYPE, the variable ALT_ZMT is used if that is set.
bool btk_env_get(const char* name, btkString* value);

// Returns the type that the variable ALT_ZMT or ZEM_MACHINE_TYPE names, or else the built-in one.
std::string btk_current_machine_type();

// Returns the network name of this machine, perhaps with its domain. It is empty if there is none.
std::string btk_own_host();
