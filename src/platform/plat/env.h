// Environment variables.
//
// The host's environment is never changed, since its threads may be reading it. Variables that this
// system sets are kept in a list beside it: GetEnv looks there first, and programs started through
// process.h receive both.
#pragma once

#include <string>
#include <vector>

namespace plat {

// Returns the value of a variable, or null when it is unset or empty. The text stays valid, even
// after the variable is changed.
const char* GetEnv(const char* name);

// Returns the value of a variable, or null when it is unset. Unlike GetEnv, returns "" for a
// variable that the host has set to an empty value.
const char* FindEnv(const char* name);

// Sets a variable for this system and the programs that it starts. `assignment` is "NAME=value";
// "NAME=" removes the variable. Returns false when the name is missing.
bool PutEnv(const char* assignment);

// Returns all variables as texts of the form "NAME=value".
std::vector<std::string> Environment();

// Returns the folders in which programs are searched, as listed in the variable PATH.
std::vector<std::string> PathList();

// Returns the folder for temporary files: TMPDIR, TEMP or TMP when set, else /tmp. Passes over
// folders in which any user can replace files, unless /tmp can't be written.
std::string TempFolder();

}  // namespace plat
