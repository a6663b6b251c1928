// Inside the library: what the journal asks the disk. Names are used exactly as they are spelt.
#pragma once

#include <sys/stat.h>

#include <cstdint>
#include <initializer_list>
#include <string>
#include <unordered_set>

namespace journal {

using Names = std::unordered_set<std::string>;

// Returns the folder for outputs as it is spelt on disk, with a '/' at its end. Null stands for the
// current folder.
std::string diskFolder(const char* outputDirectory);

// Returns the folder of a file, with a '/' at its end.
std::string folderOf(const std::string& path);

bool hasEnding(const std::string& name, std::initializer_list<const char*> endings);

// Returns whether a name stays inside its folder. Names in lists and older structure files can't be
// trusted.
bool staysInside(const std::string& name);

bool exists(const std::string& path);
bool isRegular(const std::string& path);

// Returns whether a file may decide what happens to other files. In a folder like /tmp, where
// anybody can create files, it must belong to this user.
bool isTrusted(const struct stat& file, const std::string& path);

// Returns the content of a file. Returns "" if the file is longer than any list, since a sparse
// file could fill the memory.
std::string readAll(int descriptor);

bool writeAll(int descriptor, const std::string& text);

enum Error : int32_t { CANT_MOVE = 11993, NOTHING_WRITTEN = 11994 };

// Reports that a file can't be written, for the reason in errno. Always returns false.
bool failToWrite(const std::string& path);

// Result of tryLock(). The system releases the lock when its holder ends, however that happens.
enum Lock { LOCKED, HELD, UNKNOWN };  // UNKNOWN: the file system has no locks

Lock tryLock(int descriptor);

// Lock that allows one move at a time in each output folder.
class FolderLock {
 public:
  explicit FolderLock(const std::string& folder);
  FolderLock(FolderLock&& other) noexcept;
  ~FolderLock();
  bool isBusy() const { return isBusy_; }  // another process held the lock all the time

 private:
  int lock_;
  bool isBusy_;
};

}  // namespace journal
