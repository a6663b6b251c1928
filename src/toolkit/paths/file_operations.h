// What is done with files and folders by name, and how it ends.
//
// A link inside a tree stays a link: nothing beyond it is copied or removed. A failure leaves what is done by then.
#pragma once

#include <cstdint>

class btkFSEntry;

// The numbers mean other things than those of core/status.h.
enum btkFSStatus : int32_t {
  BTK_FS_OK = 0,
  BTK_FS_BROKEN = 256,
  BTK_FS_QUOTA = 257,
  BTK_FS_DISK_FULL = 258,
  BTK_FS_IN_USE = 260,  // also a folder that would get into itself, and a name that is too long
  BTK_FS_NOT_FOUND = 261,
  BTK_FS_EXISTS = 262,  // also a folder that isn't empty
  BTK_FS_DENIED = 264,
  BTK_FS_PENDING = 265,
  BTK_FS_FAILED = 266,
};

btkFSStatus btk_fs_error();  // of the system's call that has just failed

bool btk_create_directory(const char* path);
bool CreateDirectoryTree(const char* path);      // with its parents. False when it was there
bool CreateParentTree(const btkFSEntry& entry);  // true when it was there

// What is spelt like this alone. The first reason, while the rest goes on.
btkFSStatus RemoveTree(const char* path);
btkFSStatus RemovePath(const char* path);  // a file, a link or an empty folder

// A file goes into a folder that is there under its own name, and over a file. What is in a folder goes into the
// target, which is made when it is missing; no folder can go into itself. A source that is a link is followed.
btkFSStatus CopyEntry(const btkFSEntry& source, const btkFSEntry& target);

// `flags`: win::MOVE_OVER. A failure leaves `from` whole; only when a moved tree can't be removed from its old disk,
// some of it may be in `to` alone.
bool MovePath(const char* from, const char* to, uint32_t flags);

// Whether `path`, which may be missing, is the folder or lies in it, whatever links lead there.
bool btk_path_lies_in(const char* path, const char* folder);

bool btk_path_is_absolute(const char* path);  // "\x" or "C:\x"
enum btkPathKind : int32_t {
  BTK_PATH_RELATIVE = 0,
  BTK_PATH_ROOTED = 1,
  BTK_PATH_SERVER = 2,
  BTK_PATH_DRIVE = 3,
};
btkPathKind btk_path_kind(const char* path);
