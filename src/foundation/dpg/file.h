// Files and folders by name, with the results of the system's calls: 0, or -1 with errno. Mind the
// two that differ, dpgMkdir (1 on failure) and dpgRmdir (non-zero = done).
//
// Names are UTF-8 and may be in the Windows form (platform/plat/path.h). Copies and moves:
// filecopy.h. Names: filename.h.
#pragma once

#include <sys/stat.h>

#include <cstdint>
#include <cstdio>

FILE* dpgFopen(const char* path, const char* mode);        // null for a null or empty argument
int dpgOpen(const char* path, int flags, int permission);  // descriptor or -1
int dpgClose(int descriptor);
int dpgFileno(FILE* stream);  // -1 for null
int64_t dpgLseek(int descriptor, int64_t offset, int origin);

int dpgRemove(const char* path);  // 0 on success and for an empty path
int dpgRename(const char* oldPath, const char* newPath);
int dpgStat(const char* path, struct stat* information);
int dpgAccess(const char* path, int mode);
int dpgChdir(const char* path);           // dpgChangeDirectory also remembers it
int dpgMkdir(const char* path);           // 0 on success, 1 on failure
int dpgRmdir(const char* path);           // non-zero on success
char* dpgGetCwd(int size, char* buffer);  // null when it doesn't fit

bool dpgFileExists(const char* path);  // a file or a folder
bool dpgIsDirectory(const char* path);
bool dpgFileIsWritable(const char* path);  // false for a folder
inline bool dpgFileExistsName(const char* path) { return dpgFileExists(path); }
inline bool dpgIsDirectoryName(const char* path) { return dpgIsDirectory(path); }

// Folder search. End every search that was started with dpgFindClose.
struct dpgFindSearch;

struct dpgFindData {
  const char* name;  // within its folder; valid until the search is closed
  uint64_t size;
  bool directory;
};

// `pattern` is a folder and a last name with '*' and '?'. Null when nothing matches.
dpgFindSearch* dpgFindFirstFile(const char* pattern, dpgFindData* data);
bool dpgFindNextFile(dpgFindSearch* search, dpgFindData* data);
char* dpgFindDataGetName(const dpgFindData* data);  // caller frees
void dpgFindClose(dpgFindSearch* search);
