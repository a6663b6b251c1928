// Reads and sets the host's options and its working directory, and reads its release number.
#pragma once

#include <cstdint>
#include <string>

// Read or set an option of the host. They return 0, the host's status on failure, or -1 for a null
// argument. On failure `value` is unchanged.
int dtarnConfigoptGet(const char* option, std::string* value);
int dtarnConfigoptSet(const char* option, const char* value);

int dtarnTexturePathSet(const char* directory);

// Switch on the host's option to display cables or pipes with their thickness. Later calls are
// cheap. They return 0 on success, -1 after they have reported an error.
int dtarnThickCablesEnable();
int dtarnThickPipesEnable();

// Changes the host's working directory to `path` until dtarnDirectoryRestore is called, which
// undoes only the last change. Both return 0 on success, -1 after they have reported an error.
int dtarnDirectoryChange(const char* path);
int dtarnDirectoryRestore();

// Reads the host's release number and date code; the date code of "M120" is 120. Each pointer may
// be null. Returns 1 on success and 0 on failure.
int dtarnReleaseGet(int32_t* release, int32_t* dateCode);
