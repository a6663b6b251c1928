// Lists the names in a folder.
#pragma once

#include <cstdint>

// Lists the entries in the folder part of `path`. Names of folders end with '/'. Returns the number
// of names, or -1 if the folder can't be read. Free the names with dvfFileFreeStringArray.
int32_t dvfFileListDirectory(const char* path, char*** names);

// Like dvfFileListDirectory, but lists only names that match the last part of `path`, which may
// contain '*' and '?'.
int32_t dvfFileListDirectoryMatching(const char* path, char*** names);

void dvfFileFreeStringArray(int32_t count, char** names);

void dvfSleep(double seconds);
double dvfTimeNow();  // seconds since the epoch
