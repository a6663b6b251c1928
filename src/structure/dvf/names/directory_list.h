// Lists the names in a folder.
#pragma once

#include <cstdint>

// Lists all files and folders in the folder part of `path`, so those of "a/b/" for "a/b/c". Names
// of folders end with '/'. Returns the number of names, or -1 if the folder can't be read. Free the
// names with dvfFileFreeStringArray.
int32_t dvfFileListDirectory(const char* path, char*** names);

// Lists the files and folders that match `path`. Its last part may contain '*' and '?': "a/b/*.prt"
// gives everything in "a/b/" whose name ends with ".prt". Returns the number of names, or -1 if the
// folder can't be read. Free the names with dvfFileFreeStringArray.
int32_t dvfFileListDirectoryMatching(const char* path, char*** names);

void dvfFileFreeStringArray(int32_t count, char** names);

void dvfSleep(double seconds);
double dvfTimeNow();  // seconds since the epoch
