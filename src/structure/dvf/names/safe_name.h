// Turns texts from outside into names of files that are safe to use.
#pragma once

#include <string>
#include <string_view>

// Returns a name for one file or folder, without separators and drives, and never "." or "..".
std::string dvfSafeName(std::string_view text);

// Returns a path of such safe names, which always stays below the output folder.
std::string dvfSafePath(std::string_view text);
