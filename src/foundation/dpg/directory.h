// Folders: current, installation and temporary ones; making and removing them.
//
// Returned texts belong to the caller, except those of dpgCurrentDirectoryGet and
// dpgInitialDirectoryGet. All have forward slashes.
#pragma once

// Remembers the process's current folder and applies KSTEL_WORKING_DIR. Called by dpgInit.
void dpgWorkingDirectoryInit();

int dpgChangeDirectory(const char* path);  // 1, -1 on failure, 0 for null
const char* dpgCurrentDirectoryGet();      // relative names are resolved against it
const char* dpgInitialDirectoryGet();

// The installation: KSTEL_PROGRAM_HOME or KSTEL_HOME as read at the first call; null without them.
char* dpgRootDirectoryGet();
// TEMP or TMP; without them a private folder that is removed when the process ends.
char* dpgTempDirectoryGet();
void dpgTempDirectoryClear();  // of what processes that are gone left there (temporaries.h)
int dpgHomeDirectoryGet(char* buffer);  // returns the length; `buffer` holds 4,096 bytes
// Current folder of a drive; returns its length. `buffer` holds 4,096 bytes.
int dpgDriveDirectoryGet(char drive, char* buffer);

// Makes the missing folders of `path`, the last name only when a '/' follows it. Returns how many,
// or -1 (reported). With `ask` the user is asked before each one.
int dpgPathCreate(const char* path, bool ask);

// Makes the first of PARENT/BASE0/ to PARENT/BASE999/ that doesn't exist, for its user alone: it may hold
// copies of private files. `parent` null: the temporary folder. What is still there when the process is gone goes with it (temporaries.h), unless
// it `stays`. Null on failure (reported).
char* dpgTempDirectoryCreate(const char* parent, const char* base, bool stays = false);

// Removes a folder and what is in it; a link in it is removed, never followed. 0 or -1 (reported).
int dpgDirectoryRemoveTree(const char* path);
