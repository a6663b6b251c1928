// Inside the library: environment variables in the form of callers and in that of Linux programs.
#pragma once

#include <string>

namespace win {

// Converts an environment variable that holds a list of folders to the form of Linux:
// "PATH=C:\tools;/opt" becomes "PATH=/tools:/opt". Any other variable is returned unchanged.
std::string linuxVariable(const std::string& assignment);

}  // namespace win
