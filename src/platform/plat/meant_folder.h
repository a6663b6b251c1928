// Folders that are opened along those links only that are meant.
//
// Where others may write, somebody can put a link under a name that this user is about to use, and
// so lead him to any of his own folders. Links of the user and of root are followed. So are those
// that colleagues have made further up in the path, such as "current" in /projects/current/out, but
// not where anybody may write.
#pragma once

#include <sys/stat.h>

#include <string>

namespace plat {

// Returns true when this user or root has made the link.
bool IsMeant(const struct stat& link);

// Opens a folder for system calls such as openat(), and returns its descriptor or -1. Fails with
// EACCES when its path leads through a link that isn't meant. `path` is an exact Linux name,
// relative to the open folder `above`, which may be AT_FDCWD. With `makes`, missing folders of the
// path are created, with the permissions of those that contain them (ShareNewFolder); the missing
// target of a link isn't. After a failure, `failed` receives the full name of the folder or link
// that couldn't be opened.
int OpenMeantFolder(int above, const std::string& path, bool makes = false,
                    std::string* failed = nullptr);

// Returns a name for an open file or folder that leads to it even when others rename it or put
// something else in its place. Returns `path` where the system has no such names (/proc).
std::string HeldName(int descriptor, const std::string& path);

}  // namespace plat
