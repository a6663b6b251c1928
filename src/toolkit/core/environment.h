// What the toolkit asks of the environment.
#pragma once

#include "toolkit/strings/string.h"

// False, with the text as it was, for a variable that isn't set. ALT_ZMT stands in for ZEM_MACHINE_TYPE.
bool btk_env_get(const char* name, btkString* value);
