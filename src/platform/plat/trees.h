// Copying whole folders, and moving them to another disk. Symbolic links in a tree are copied as
// links; files behind them are never touched. RemoveTree is in file.h.
//
// Paths are Linux paths. The functions use only the calls in `disk` (disk.h). On failure they
// return false and set errno.
#pragma once

#include <string>

#include "platform/plat/disk.h"

namespace plat {

// Copies the contents of the folder `from` into the folder `to`, which is created if it is missing.
// Existing files and links in `to` are replaced. After a failure it goes on with the other entries
// and reports the first failure. EEXIST: a link or file in `to` has the name of a folder. EINVAL: a
// name contains a backslash, so callers couldn't open the copy.
bool CopyTree(const std::string& from, const std::string& to, const Disk& disk = SystemDisk());

// Moves a folder to another disk, where rename() fails with EXDEV, by copying it and removing the
// original. If the copy is incomplete, nothing is removed. Before removal the tree is renamed, so
// programs that still write into it get an error instead of losing files.
bool MoveTree(const std::string& from, const std::string& to, const Disk& disk = SystemDisk());

// ---- Steps of a copy, for callers that copy trees in their own way

// Creates a folder for a copy of `model`, with the same group. Only its user can open it until
// CopyPermissions is called.
bool MakeFolderLike(const std::string& model, const std::string& folder,
                    const Disk& disk = SystemDisk());

// Gives `folder` all permissions of `model`, including the setgid bit, which passes the group on to
// new files. If the groups differ, members of the folder's group get only what everybody gets. On
// disks that don't store permissions this does nothing and returns true.
bool CopyPermissions(const std::string& model, const std::string& folder,
                     const Disk& disk = SystemDisk());

// Whether `copy` has the size and time of `file`, which copies keep. False for links and folders.
bool IsCopied(const std::string& file, const std::string& copy, const Disk& disk = SystemDisk());

// Whether `path` is the folder or lies in it, even if symbolic links lead there. `path` needn't
// exist.
bool LiesIn(const std::string& path, const std::string& folder, const Disk& disk = SystemDisk());

}  // namespace plat
