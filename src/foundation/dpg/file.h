// Files and folders by name. The functions return 0, or -1 with errno, except dpgMkdir (1 on
// failure) and dpgRmdir (non-zero on success).
//
// Names are UTF-8 and may be in the Windows form (platform/plat/path.h). Copying and moving files:
// filecopy.h. Composing names: filename.h.
#pragma once

#include <sys/stat.h>

#include <cstdint>
#include <cstdio>

FILE* dpgFopen(const char* path, const char* mode);  // returns null for a null or empty argument
int dpgOpen(const char* path, int flags, int permission);  // returns a descriptor or -1
int dpgClose(int descriptor);
int dpgFileno(FILE* stream);  // returns -1 for null
int64_t dpgLseek(int descriptor, int64_t offset, int origin);

int dpgRemove(const char* path);  // returns 0 on success and for an empty path
int dpgRename(const char* oldPath, const char* newPath);
int dpgStat(const char* path, struct stat* information);
int dpgAccess(const char* path, int mode);
int dpgChdir(const char* path);           // use dpgChangeDirectory, which also remembers the folder
int dpgMkdir(const char* path);           // returns 0 on success, 1 on failure
int dpgRmdir(const char* path);           // returns non-zero on success
char* dpgGetCwd(int size, char* buffer);  // returns null when the name doesn't fit

bool dpgFileExists(const char* path);  // true for a file or a folder
bool dpgIsDirectory(const char* path);
bool dpgFileIsWritable(const char* path);  // false for a folder
inline bool dpgFileExistsName(const char* path) { return dpgFileExists(path); }
inline bool dpgIsDirectoryName(const char* path) { return dpgIsDirectory(path); }

// A search for files in a folder. Close it with dpgFindClose, even after the last file.
struct dpgFindSearch;

struct dpgFindData {
  const char* name;  // without the folder; valid until the search is closed
  uint64_t size;
  bool directory;
};

// Begins a search and stores the first file found in `data`. `pattern` is a folder and a name with
// the wildcards '*' and '?'. Returns null when nothing matches.
dpgFindSearch* dpgFindFirstFile(const char* pattern, dpgFindData* data);
bool dpgFindNextFile(dpgFindSearch* search, dpgFindData* data);
char* dpgFindDataGetName(const dpgFindData* data);  // the caller frees the name
void dpgFindClose(dpgFindSearch* search);
