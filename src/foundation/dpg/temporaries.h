// Files and folders that must be removed when their process has ended, even if it was killed.
//
//   FOLDER/.temporary_1, _2 ...   marks: the name of a file in FOLDER, locked by its process
//
// The next process that works in FOLDER removes the files whose marks aren't locked any more.
#pragma once

#include <string>
#include <string_view>

// Marks a file or folder that this process is about to create; `path` may end with '/'. Choose a
// name that no user would give to his own files. If the mark can't be written, because the disk is
// full or doesn't support locks, the file merely isn't removed when the process is killed.
void dpgTemporaryMark(const std::string& path);

// Removes the mark of a file or folder that was removed, or that shall be kept. Does nothing for an
// unmarked path.
void dpgTemporaryUnmark(const std::string& path);

// Returns false if another user has put something else under a name that this process has marked or
// holds, as is possible in a folder where others may write. Returns true for all other names.
bool dpgTemporaryIsOwn(const std::string& path);

// Returns another name for the folder `path`, which ends with '/'. Until dpgTemporaryUnmark the new name
// leads to this folder, even if others rename it or put something else in its place. If others had
// replaced a marked folder before the call, the new name leads nowhere.
std::string dpgTemporaryHold(const std::string& path);

// True for the name of a mark. Marks are never packed or copied.
bool dpgTemporaryIsMark(std::string_view name);

// Removes the marked files and folders in `folder` whose processes have ended.
void dpgTemporariesClear(const std::string& folder);
