// The calls of the system that read and change files and folders by name, as a record of functions.
//
// Functions in trees.h and moves.h take such a record and use nothing else, so a caller can observe
// or replace every call. The default is SystemDisk(), which calls the system.
//
// Paths are Linux paths and mean exactly the file that is written, except in `existingPath`,
// `newPath`, `copyFile` and `removeTree`, which take the names of path.h: there a backslash
// separates folders, so never pass on a name with a backslash that `list` has found. Functions
// named like one of the C library return the same values. The others return false or "" on failure.
// All set errno.
#pragma once

#include <sys/stat.h>
#include <sys/statvfs.h>

#include <cstdint>
#include <functional>
#include <string>
#include <string_view>

namespace plat {

// Receives the name of an entry and its type, one of the DT_ values of dirent.
using EntryUse = std::function<void(const char* name, unsigned char type)>;

struct Disk {
  // ---- Names

  std::string (*existingPath)(std::string_view name);
  std::string (*newPath)(std::string_view name);
  std::string (*realPath)(const char* path);  // absolute, without symbolic links
  std::string (*currentFolder)();
  bool (*randomNumber)(uint64_t* number);  // for names that nobody else uses

  // ---- What is there

  int (*stat)(const char* path, struct stat* info);
  int (*lstat)(const char* path, struct stat* info);
  int (*access)(const char* path, int mode);                // for the effective user
  bool (*list)(const char* folder, const EntryUse& entry);  // includes "." and ".."
  int (*statvfs)(const char* path, struct statvfs* info);

  // ---- Changes

  bool (*makeFile)(const char* path, mode_t mode);  // fails with EEXIST if `path` exists
  int (*mkdir)(const char* path, mode_t mode);
  int (*chmod)(const char* path, mode_t mode);
  bool (*setGroup)(const char* path, gid_t group);
  int (*link)(const char* from, const char* to);
  bool (*copyFile)(const char* from, const char* to, uint32_t flags);  // CopyFile in file.h
  bool (*copyLink)(const char* from, const char* to, bool onlyNew);    // CopyLink in moves.h
  int (*rename)(const char* from, const char* to);
  bool (*renameToNew)(const char* from, const char* to);  // fails with EEXIST if `to` exists
  bool (*exchange)(const char* a, const char* b);         // swaps two folders in a single step
  int (*unlink)(const char* path);
  int (*rmdir)(const char* path);
  bool (*removeTree)(const char* path);  // RemoveTree in file.h

  // ---- Questions that the calls above answer

  bool isThere(const std::string& path) const {  // true for a link that leads nowhere, too
    struct stat info;
    return lstat(path.c_str(), &info) == 0;
  }
  bool isLink(const std::string& path) const {
    struct stat info;
    return lstat(path.c_str(), &info) == 0 && S_ISLNK(info.st_mode);
  }
  bool isFolder(const std::string& path) const {  // true for a link to a folder, too
    struct stat info;
    return stat(path.c_str(), &info) == 0 && S_ISDIR(info.st_mode);
  }
  // Whether both paths lead to the same file or folder.
  bool areSame(const std::string& a, const std::string& b) const {
    struct stat first, second;
    return stat(a.c_str(), &first) == 0 && stat(b.c_str(), &second) == 0 &&
           first.st_dev == second.st_dev && first.st_ino == second.st_ino;
  }
};

const Disk& SystemDisk();

}  // namespace plat
