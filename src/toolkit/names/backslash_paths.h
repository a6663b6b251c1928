// Paths with backslashes: their roots, their separators, and "." and ".." in them.
//
// A root is "\\", "\" or "C:\". `last`, which may be null, gets where the last component begins, or -1 when there is
// nothing but a root. Results have no separator at their end, unless the root has. Other paths of files: files/names.h.
#pragma once

#include <cstdint>

int32_t btk_path_root_length(const char* path);

// All answer the length of the result, for which the caller has room: that of the sources, a separator and the 0.
int32_t btk_path_normalize_separators(char* to, const char* from, int32_t* last);  // '/' is one
// -1 for a path that leads above its root. Only '\' is a separator.
int32_t btk_path_normalize(char* to, const char* from, int32_t* last);
int32_t btk_path_join_normalize(char* to, const char* base, const char* relative, int32_t* last);

// Writes all '/', '\' and '|' as the mode has it; other modes change nothing.
enum btkDelimiterMode : int32_t { BTK_DELIMITER_SLASH = 3, BTK_DELIMITER_BACKSLASH = 4 };
void convert_path_delimiters(char* path, int32_t mode, int32_t unused);
