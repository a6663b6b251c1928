// Inside the library: what the journal asks the disk. Names are used exactly as they are spelt.
#pragma once

#include <sys/stat.h>

#include <cstdint>
#include <string>
#include <unordered_set>

#include "foundation/dpg/folder_lock.h"

namespace journal {

using Names = std::unordered_set<std::string>;

// Returns the folder for outputs as it is spelt on disk, with a '/' at its end. Null stands for the
// current folder.
std::string diskFolder(const char* outputDirectory);

// Returns the folder of a file, with a '/' at its end.
std::string folderOf(const std::string& path);

// Returns whether a relative name stays inside the folder to which it belongs: "../x" doesn't. A
// job removes and moves files whose names it reads from files of earlier jobs. Somebody else may
// have written these, so their names are checked first.
bool staysInside(const std::string& name);

// Returns a text that tells a file from all others that have had its name, and from itself before
// it was changed. Renaming the file doesn't change the text. Returns "" if there is no such file.
// `folder` and `name` are those of fstatat().
std::string stateOf(int folder, const std::string& name);
std::string stateOf(const struct stat& file);

bool exists(const std::string& path);
bool isRegular(const std::string& path);

enum Error : int32_t { CANT_MOVE = 11993, NOTHING_WRITTEN = 11994 };

// Reports that a file can't be written, for the reason in errno. Always returns false.
bool failToWrite(const std::string& path);

// Reports that no file can be created in the output folder `folder`, for the reason in errno.
void failToWriteTo(const std::string& folder);

// Lock on an output folder, so that only one job at a time moves its files into place there.
class FolderLock {
 public:
  // If another process has the lock, waits for at most `seconds`.
  explicit FolderLock(const std::string& folder, int seconds = dpgLockSeconds);
  FolderLock(FolderLock&& other) noexcept;
  ~FolderLock();
  bool isBusy() const { return isBusy_; }  // another process held the lock all the time

 private:
  int lock_;
  bool isBusy_;
};

}  // namespace journal
