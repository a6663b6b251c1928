#pragma once

#include <string>

#include "toolkit/strings/string.h"

// Reads an environment variable. Returns false and leaves `value` unchanged when it isn't set. If
// the name is ZEM_MACHINE_TYPE, which holds the machine's type, the variable ALT_ZMT takes
// precedence.
bool btk_env_get(const char* name, btkString* value);

// Returns the name of this machine's type, such as "x64_linux". This is the value of the
// environment variable ALT_ZMT or ZEM_MACHINE_TYPE if one of them is set, otherwise the type for
// which this library was built.
std::string btk_current_machine_type();

// Returns the network name of this machine, perhaps with its domain. It is empty if there is none.
std::string btk_own_host();
