// Folders as lists of names.
#pragma once

#include <cstdint>

// The entries of the folder part of `path`, folders with a '/' at their end. Returns the count, -1
// when the folder can't be read. Free the names with dvfFileFreeStringArray.
int32_t dvfFileListDirectory(const char* path, char*** names);

// Only those that match the last part of `path` ('*', '?') as a whole.
int32_t dvfFileListDirectoryMatching(const char* path, char*** names);

void dvfFileFreeStringArray(int32_t count, char** names);

void dvfSleep(double seconds);
double dvfTimeNow();  // seconds since the epoch
