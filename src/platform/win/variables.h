// Inside the library: variables on their way between callers and Linux programs.
#pragma once

#include <string>

namespace win {

// "PATH=C:\tools;/opt" as programs of this system know it: "PATH=/tools:/opt". So are other lists of
// folders; what is none stays as it is.
std::string linuxVariable(const std::string& assignment);

}  // namespace win
