// Normalises paths with backslashes: separators, and "." and ".." within the path.
//
// A root is "\\", "\" or "C:\". `last` may be null; it becomes the position of the last component,
// or -1 if the path is only a root. Results don't end with a separator, unless they are only a
// root. For other functions for paths see files/names.h.
#pragma once

#include <cstdint>

int32_t btk_path_root_length(const char* path);

// ---- Normalising. These return the length of the result
//
// `to` must have room for all source texts, a separator and a terminating zero.

// Converts '/' to '\'.
int32_t btk_path_normalize_separators(char* to, const char* from, int32_t* last);
// The following functions process "." and "..", and return -1 if the path leads above its root.
// Only '\' is a separator.
int32_t btk_path_normalize(char* to, const char* from, int32_t* last);
int32_t btk_path_join_normalize(char* to, const char* base, const char* relative, int32_t* last);

// Replaces all '/', '\' and '|' by the separator of the mode. Other modes have no effect.
enum btkDelimiterMode : int32_t { BTK_DELIMITER_SLASH = 3, BTK_DELIMITER_BACKSLASH = 4 };
void convert_path_delimiters(char* path, int32_t mode, int32_t unused);
