// Reading, finding, copying, moving and backing up whole files.
//
// Mind the order: destination first, source second.
#pragma once

#include <cstdint>

// 0 or -1 (reported). One file under two names is left as it is.
int dpgFileCopy(const char* destination, const char* source);
int dpgFileMove(const char* destination, const char* source);

// Moves a file to its backup folder (KSTEL_SAVE, else "kstel.sav" beside it) before it is written
// anew. Returns the number of folders made, 1 when there is no such file, -1 on failure (reported).
// `backup`, when given, receives the new name or null; the caller frees it.
int dpgFileBackup(const char* path, char** backup);
// Removes a backup and `levels` folders above it: 0 or -1 (reported).
int dpgFileNameRemoveBackup(const char* backup, int levels);

enum dpgReadFlag : uint32_t {
  DPG_READ_EMPTY_IS_NULL = 0x1,
  DPG_READ_TEXT = 0x2,  // CR LF becomes LF, a control-Z at the end is dropped
};
// The whole file with a zero behind it; null when it can't be read. The caller frees it.
char* dpgFileReadContents(const char* path, uint32_t flags);

enum dpgFindFlag : uint32_t { DPG_FIND_AS_GIVEN = 0x1, DPG_FIND_LIST = 0x2, DPG_FIND_PATH = 0x4 };
// A file as given, along PATH, or along `pathList` (split at ';'). `extension` includes its '.' and
// is appended when missing. Null when not found; the caller frees the name.
char* dpgFileFindInPath(const char* name, const char* extension, uint32_t flags,
                        const char* pathList);
char* dpgFileFindExecutable(const char* name);
