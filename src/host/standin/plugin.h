// Loads the plug-in, runs it and unloads it.
#pragma once

#include <string>

namespace host {

// Loads the plug-in, a shared library with the path `file`, and hands it the functions that it can
// call. Runs the macros that it starts, then unloads it. Returns true when the plug-in reported
// that all of its jobs (conversions) succeeded. Throws std::runtime_error for a library that isn't
// a plug-in.
bool runPlugin(const std::string& file);

}  // namespace host
