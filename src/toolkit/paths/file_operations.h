// Operations on files and folders by name, and their status numbers.
//
// Symbolic links in a tree are copied and removed as links; files behind them are never touched. If
// an operation fails, the part that was done isn't undone.
#pragma once

#include <cstdint>

class btkFSEntry;

// The results of operations on files and folders. The numbers differ from those in core/status.h.
enum btkFSStatus : int32_t {
  BTK_FS_OK = 0,
  BTK_FS_BROKEN = 256,
  BTK_FS_QUOTA = 257,
  BTK_FS_DISK_FULL = 258,
  BTK_FS_IN_USE = 260,  // also: a folder would be copied into itself, or a name is too long
  BTK_FS_NOT_FOUND = 261,
  BTK_FS_EXISTS = 262,  // also: the folder isn't empty
  BTK_FS_DENIED = 264,
  BTK_FS_PENDING = 265,
  BTK_FS_FAILED = 266,
};

btkFSStatus btk_fs_error();  // status for the system call that has just failed

bool btk_create_directory(const char* path);
// Creates a folder, and the folders that are missing on the way to it. Returns true if it has
// created the folder, and false if that failed or the folder existed.
bool CreateDirectoryTree(const char* path);
bool CreateParentTree(const btkFSEntry& entry);  // true if the folder existed

// Removes the file or folder with exactly this name, and everything in a folder. After a failure it
// goes on with the rest, and returns the first failure.
btkFSStatus RemoveTree(const char* path);
btkFSStatus RemovePath(const char* path);  // for a file, a link or an empty folder

// Copies a file or the contents of a folder. If `target` is an existing folder, a file is copied
// into it under its own name; an existing file is replaced. A missing target folder is created. A
// folder can't be copied into itself. If `source` is a symbolic link, the file or folder behind it
// is copied.
btkFSStatus CopyEntry(const btkFSEntry& source, const btkFSEntry& target);

// Moves a file or folder and returns whether that succeeded. `flags` may be win::MOVE_OVER, which
// replaces an existing file. A failure leaves `from` complete, with one exception: when a tree was
// copied to another disk and can't be removed from the old one, some files may exist only in `to`.
bool MovePath(const char* from, const char* to, uint32_t flags);

// Returns whether `path` is the folder or lies in it, even if symbolic links lead there. Nothing
// needs to exist under the name `path`.
bool btk_path_lies_in(const char* path, const char* folder);

bool btk_path_is_absolute(const char* path);  // true for "\x" and "C:\x"
enum btkPathKind : int32_t {
  BTK_PATH_RELATIVE = 0,
  BTK_PATH_ROOTED = 1,
  BTK_PATH_SERVER = 2,
  BTK_PATH_DRIVE = 3,
};
btkPathKind btk_path_kind(const char* path);
