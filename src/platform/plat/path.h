// File names in Linux and in Windows form. This system works with Linux names; names from a host or
// a recipe may be Windows names, where drive C: stands for the Linux root.
//
// Libraries that open files themselves (zlib, minizip, images) are given the result of
// ExistingPath or NewPath.
#pragma once

#include <string>
#include <string_view>

namespace plat {

// Converts a name to a Linux name without looking at the disk. `/home/x`, `C:\home\x`, `\home\x`,
// `sub\x` and `\\?\C:\home\x` mean what they would mean on drive C:. Names on another drive or a
// network share give "", which can't be opened.
std::string LinuxPath(std::string_view name);

// Returns the Linux name of an existing file or folder. When the name doesn't exist as it is spelt,
// each folder and the last name are looked up without regard to case. If several entries match, the
// one that equals the name for the most characters is taken, and of those the first in sorted
// order. Without a match, returns LinuxPath(name).
std::string ExistingPath(std::string_view name);

// Returns the Linux name of the file, or of its newest version: PART.PRT.12 when PART.PRT is asked
// for. File and version are first looked for in the given case, then both without regard to case.
// Returns "" when neither exists.
std::string ExistingVersion(std::string_view name);

// Returns true when the folder contains another file, or another file's version such as
// "Part.prt.3", whose name differs from `name` only in case.
bool HasOtherSpelling(std::string_view name);

// Returns the Linux name of something that will be made, moved or removed. The folder is looked up
// like in ExistingPath, the last name is taken as it is spelt.
std::string NewPath(std::string_view name);

}  // namespace plat
