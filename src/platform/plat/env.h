// Environment variables.
#pragma once

#include <string>
#include <vector>

namespace plat {

// Null when the variable is unset or empty. The text is the environment's own.
const char* GetEnv(const char* name);

// "NAME=value"; "NAME=" removes the variable. Returns 0, or -1 for a text without a name.
int PutEnv(const char* assignment);

// The folders of PATH.
std::vector<std::string> PathList();

// A folder for temporary files: TMPDIR, TEMP or TMP when set, else /tmp.
std::string TempFolder();

}  // namespace plat
