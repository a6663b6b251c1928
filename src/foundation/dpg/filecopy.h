// Reading, finding, copying, moving and backing up whole files.
//
// All functions take the destination first and the source second.
#pragma once

#include <cstdint>

// Copy or move a file. Return 0, or -1 after reporting an error. When both names lead to the same
// file, nothing happens.
int dpgFileCopy(const char* destination, const char* source);
int dpgFileMove(const char* destination, const char* source);

// Moves a file to its backup folder before a new version is written. The folder is KSTEL_SAVE, or
// "kstel.sav" beside the file. Returns the number of folders that were created, 1 when there is no
// such file, or -1 after reporting an error. `backup`, unless it is null, receives the new name or
// null; the caller frees it.
int dpgFileBackup(const char* path, char** backup);
// Removes a backup file and the `levels` folders above it, which dpgFileBackup has created. Returns
// 0, or -1 after reporting an error.
int dpgFileNameRemoveBackup(const char* backup, int levels);

enum dpgReadFlag : uint32_t {
  DPG_READ_EMPTY_IS_NULL = 0x1,
  DPG_READ_TEXT = 0x2,  // CR LF becomes LF, and a control-Z at the end is removed
  // A text in UTF-16, or in the language's older character set, becomes UTF-8, as it is used here. A
  // mark at its start, which tells the encoding, is removed.
  DPG_READ_AS_UTF8 = 0x4,
};
// Returns the contents of a file with a terminating zero, or null when the file can't be read. The
// caller frees the text. `flags` are DPG_READ_...
char* dpgFileReadContents(const char* path, uint32_t flags);

enum dpgFindFlag : uint32_t { DPG_FIND_AS_GIVEN = 0x1, DPG_FIND_LIST = 0x2, DPG_FIND_PATH = 0x4 };
// Looks for a file where the `flags` say: under its given name (DPG_FIND_AS_GIVEN), then in the
// folders of the environment variable PATH (DPG_FIND_PATH) or in those of `pathList`, which are
// separated by ';' (DPG_FIND_LIST). `extension` begins with '.' and is added to a name that doesn't
// have it. Returns the full name, which the caller frees, or null.
char* dpgFileFindInPath(const char* name, const char* extension, uint32_t flags,
                        const char* pathList);
char* dpgFileFindExecutable(const char* name);
