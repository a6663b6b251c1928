// Turns texts from outside into names of files that are safe to use.
#pragma once

#include <string>
#include <string_view>

// Returns a name for one file or folder, without separators and drives, and never "." or "..".
std::string dvfSafeName(std::string_view text);

// Returns a relative path that can't lead out of the output folder: its folders and its file name
// contain no drive and are never "." or "..".
std::string dvfSafePath(std::string_view text);
