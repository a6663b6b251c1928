// Environment variables.
//
// The host's environment is never changed, since its threads may be reading it. What this system sets is
// kept beside it: GetEnv looks there first, and programs started through process.h receive both.
#pragma once

#include <string>
#include <vector>

namespace plat {

// Null when the variable is unset or empty. The text stays valid.
const char* GetEnv(const char* name);

// The same, but "" for a variable that the host has set to nothing.
const char* FindEnv(const char* name);

// "NAME=value"; "NAME=" removes the variable. False for a text without a name.
bool PutEnv(const char* assignment);

// All variables, as "NAME=value".
std::vector<std::string> Environment();

// The folders of PATH.
std::vector<std::string> PathList();

// A folder for temporary files: TMPDIR, TEMP or TMP when set, else /tmp.
std::string TempFolder();

}  // namespace plat
