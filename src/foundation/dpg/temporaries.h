// Files and folders that must be removed when their process has ended, even if it was killed.
//
//   FOLDER/.temporary_1, _2 ...   marks: the name of a file in FOLDER, locked by its process
//
// The next process that works in FOLDER removes the files whose marks aren't locked any more.
#pragma once

#include <string>
#include <string_view>

// Marks a file or folder that this process is about to create as temporary, so that it is removed
// even if the process is killed; `path` may end with '/'. Choose a name that no user would give to
// his own files. If the mark can't be written, because the disk is full or doesn't support locks,
// the file merely isn't removed when the process is killed.
void dpgTemporaryMark(const std::string& path);

// Ends the effect of dpgTemporaryMark, by which a file or folder is removed when the process ends.
// Call it when the file was removed, or when it shall be kept. Does nothing for an unmarked path.
void dpgTemporaryUnmark(const std::string& path);

// Returns false if another user has replaced a file or folder that this process has marked or holds
// (see dpgTemporaryHold), as is possible in a folder where others may write. Returns true for all
// other names.
bool dpgTemporaryIsOwn(const std::string& path);

// Returns another name for the folder `path`, which ends with '/'. Until dpgTemporaryRelease or
// dpgTemporaryUnmark the new name leads to this folder, even if others rename the folder or put
// something else in its place. The new name leads nowhere if the folder can't be opened; errno then
// tells why. That is also so if the path leads through a link that another user has made, and if
// others had replaced a marked folder before the call.
std::string dpgTemporaryHold(const std::string& path);

// Ends the effect of dpgTemporaryHold. A marked folder is held until dpgTemporaryUnmark instead.
void dpgTemporaryRelease(const std::string& path);

// Returns a path as messages name it. A name of dpgTemporaryHold would tell a user nothing, so the
// folder's present name on disk takes its place.
std::string dpgTemporaryShown(const std::string& path);

// A mark is a small hidden file that names a temporary file. Returns true for the name of a mark,
// such as ".temporary_1". Marks are never packed or copied.
bool dpgTemporaryIsMark(std::string_view name);

// Removes those files and folders in `folder` that a process has marked as temporary
// (dpgTemporaryMark) and left behind when it ended.
void dpgTemporariesClear(const std::string& folder);
