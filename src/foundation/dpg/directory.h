// The current folder, the installation folder and temporary folders; creating and removing folders.
//
// The caller frees returned texts, except those of dpgCurrentDirectoryGet and
// dpgInitialDirectoryGet. All names have forward slashes.
#pragma once

// Remembers the current folder of the process, then changes to the folder KSTEL_WORKING_DIR if it
// is set. dpgInit calls this.
void dpgWorkingDirectoryInit();

int dpgChangeDirectory(const char* path);  // returns 1, -1 on failure, or 0 for null
const char* dpgCurrentDirectoryGet();      // relative names start from this folder
const char* dpgInitialDirectoryGet();

// Returns the installation folder: the value that the environment variable KSTEL_PROGRAM_HOME or
// KSTEL_HOME had at the first call. Returns null when neither was set.
char* dpgRootDirectoryGet();
// Returns the folder for temporary files: the value of the environment variable TEMP or TMP. When
// neither is set, or any user can replace files there, creates a private folder, which is removed
// when the process ends.
char* dpgTempDirectoryGet();
void dpgTempDirectoryClear();  // removes temporary folders of ended processes (temporaries.h)
int dpgHomeDirectoryGet(char* buffer);  // returns the length; `buffer` has 4,096 bytes
// Writes the current folder of a drive into `buffer`, which has 4,096 bytes, and returns its
// length.
int dpgDriveDirectoryGet(char drive, char* buffer);

// Creates the missing folders in `path`, such as a/ and a/b/ for "a/b/name". The last name counts
// as a folder only when a '/' follows it. Returns how many folders were created, or -1 after
// reporting an error. With `ask`, the user is asked before each one.
int dpgPathCreate(const char* path, bool ask);

// Creates a private folder in `parent`, or in the folder for temporary files if that is null.
// Returns its name, or null after reporting an error. The folder lies in a hidden one, and is
// removed after the process has ended (temporaries.h). With `stays` it isn't removed, and is the
// first of PARENT/BASE0/ to PARENT/BASE999/ that doesn't exist.
char* dpgTempDirectoryCreate(const char* parent, const char* base, bool stays = false);

// Removes a folder and everything in it. Links in it are removed, but not followed. Returns 0, or
// -1 after reporting an error.
int dpgDirectoryRemoveTree(const char* path);
