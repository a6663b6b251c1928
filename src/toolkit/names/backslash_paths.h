// Normalises paths with backslashes: their separators, and "." and ".." within them.
//
// The root of a path is "\\", "\" or "C:\" at its start. `last` may be null; it becomes the
// position of the last component, or -1 if the path is only a root. Results don't end with a
// separator, unless they are only a root. For other functions for paths see files/names.h.
#pragma once

#include <cstdint>

int32_t btk_path_root_length(const char* path);

// ---- Normalising. These return the length of the result
//
// The functions below write a path to the buffer `to`. It must have room for all source texts, a
// separator and a terminating zero.

// Copies a path, converts each '/' to '\', and returns the length of the copy. `last` may be null;
// it becomes the position of the last component, or -1 if the path is only a root.
int32_t btk_path_normalize_separators(char* to, const char* from, int32_t* last);
// Copies a path, resolves "." and ".." within it, and returns the length of the copy.
// btk_path_join_normalize first joins two paths. Both return -1 if the path leads above its root.
// Only '\' is a separator. `last` may be null; it becomes the position of the last component.
int32_t btk_path_normalize(char* to, const char* from, int32_t* last);
int32_t btk_path_join_normalize(char* to, const char* base, const char* relative, int32_t* last);

// The separator for convert_path_delimiters, which replaces all '/', '\' and '|' in a path by it.
// With any other mode, the path is unchanged.
enum btkDelimiterMode : int32_t { BTK_DELIMITER_SLASH = 3, BTK_DELIMITER_BACKSLASH = 4 };
void convert_path_delimiters(char* path, int32_t mode, int32_t unused);
