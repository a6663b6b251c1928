// File names. The adapter speaks Linux names; names that come from a host or a recipe may be in the
// Windows form, where drive C: is the Linux root.
//
// A library that opens files itself (zlib, minizip, images) is given ExistingPath or NewPath.
#pragma once

#include <string>
#include <string_view>

namespace plat {

// `/home/x`, `C:\home\x`, `\home\x`, `sub\x` and `\\?\C:\home\x` all name what they would on C:.
// Text only, no look at the disk. Another drive and a network share give "", which opens nothing.
std::string LinuxPath(std::string_view name);

// LinuxPath of something that is there: a name that isn't is looked up again without regard to
// case, folder by folder. Of several matches the one that begins alike the furthest is taken, and of
// these the first in sorted order. Without a match: LinuxPath itself.
std::string ExistingPath(std::string_view name);

// The file itself, else its newest version: PART.PRT.12 where PART.PRT is asked for. Both as they are
// spelt before both without regard to case. "" without any.
std::string ExistingVersion(std::string_view name);

// Whether another file there, or a version of one, has the same name but for case.
bool HasOtherSpelling(std::string_view name);

// LinuxPath of something to be made, moved or removed: the folder is looked up like ExistingPath, the
// last name is taken as it stands.
std::string NewPath(std::string_view name);

}  // namespace plat
