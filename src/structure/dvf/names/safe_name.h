// Turns texts from outside into names of files that are safe to use.
#pragma once

#include <string>
#include <string_view>

// Returns a name for one file or folder, without separators and drives, and never "." or "..".
std::string dvfSafeName(std::string_view text);

// Returns a relative path that can't lead out of the output folder: its folders and its file name
// contain no drive and are never "." or "..".
std::string dvfSafePath(std::string_view text);

// Returns a path whose folders and file have names that a disk accepts, also with a number and an
// extension. Longer names are cut, and get a digest of the whole name.
std::string dvfFittingPath(std::string_view path);
