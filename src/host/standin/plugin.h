// The plug-in's life in the host.
#pragma once

#include <string>

namespace host {

// Loads the library, hands it the host's functions, runs the macros that it leaves, and unloads it.
// True when it reported that every job succeeded. Throws std::runtime_error for a library that
// isn't a plug-in.
bool runPlugin(const std::string& file);

}  // namespace host
