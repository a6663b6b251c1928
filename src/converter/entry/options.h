// Host options, the host's working directory, and its release.
#pragma once

#include <cstdint>
#include <string>

// 0, or the host's status, -1 for null. The value replaces `value`, which is untouched on failure.
int dtarnConfigoptGet(const char* option, std::string* value);
int dtarnConfigoptSet(const char* option, const char* value);

int dtarnTexturePathSet(const char* directory);

// Set the host's display option once; cheap afterwards. 0 or -1 (reported).
int dtarnThickCablesEnable();
int dtarnThickPipesEnable();

// Makes `path` the host's working directory until dtarnDirectoryRestore, which undoes only the last
// change. 0 or -1 (reported).
int dtarnDirectoryChange(const char* path);
int dtarnDirectoryRestore();

// 1 on success. Either may be null. The date code of "M120" is 120.
int dtarnReleaseGet(int32_t* release, int32_t* dateCode);
