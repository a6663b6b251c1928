// Working with paths as texts: joining them, adding and removing separators, cutting off versions
// and extensions.
//
// Both '\' and '/' are separators; new ones are written as '\'. The caller provides the buffer for
// the result, which may be the source text; buffers for paths need room for 260 characters.
// Functions that return bool tell whether they did something.
//
// Names with versions: versioned_name.h. Paths with only '\': names/backslash_paths.h.
#pragma once

#include <cstdint>
#include <string>
#include <string_view>

// ---- Joining names. If a result has 260 characters or more, it is empty, and they return false

// Joins the parts of a path: the folder C:\work with bolt, prt and 3 gives C:\work\bolt.prt.3.
// `location` is the type of location that the folder belongs to, such as the local disk, or -1 for
// any. Name and extension may be null; version 0 means none. If the result has 260 characters or
// more, `path` becomes empty, and the result is false.
bool cat_path_name(const char16_t* folder, int32_t location, const char16_t* name,
                   const char16_t* ext, int32_t version, char16_t* path);
bool cat_path_name_noext(const char16_t* folder, int32_t location, const char16_t* name,
                         int32_t version, char16_t* path);
bool cat_name_ext_version_a(const char* name, const char* ext, int32_t version, char* path);

// Joins the parts of a path to \\HOST\c$\work\bolt.prt.3, or to c:\work\bolt.prt.3 without a host.
// A null or empty drive or folder means the current one. If the result has 260 characters or more,
// `path` becomes empty, and the function returns false.
bool zem_cat_full_path_name(const char16_t* host, const char16_t* drive, const char16_t* folder,
                            const char16_t* name, int32_t version, char16_t* path);

// Only for use within the toolkit: replaces an empty `device` by the current drive and an empty
// `folder` by the current folder. `drive` becomes the drive without its colon, and `place` the
// folder with a separator at the end. Returns false if the result is too long.
bool btkWholePlace(std::u16string_view device, std::u16string_view folder, std::u16string* drive,
                   std::u16string* place);

// join_path joins "a" and "b" to "a\b". join_path_trimmed does the same, but uses only the first
// word of each text, which ends at a blank. If the result has 260 characters or more, `path`
// becomes empty, and they return false.
bool join_path_trimmed(const char* first, const char* second, char* path);
bool join_path(const char* first, const char* second, char* path);

// ---- The separator at the end of a path

// The two functions below add the separator `delimiter` at the end of a path that has none. `room`
// is the size of the buffer, or -1 if it is certainly large enough. An empty path is only changed
// with `allowsEmpty`. They return true if the path was changed.
bool add_dir_delim(char* path, int32_t room, char delimiter, bool allowsEmpty);
bool add_dir_delim_w(char16_t* path, int32_t room, char16_t delimiter, bool allowsEmpty);
bool strip_dir_delim(char* path, bool keepsRoot);  // with `keepsRoot`, "C:\" is left unchanged
bool strip_dir_delim_w(char16_t* path, bool keepsRoot);

// ---- Searching in a path

// The two functions below find the last separator in a path. `position` becomes its address or,
// with `after`, the address of the text behind it. With `takesColon`, a ':' counts as a separator.
// In a path without a separator, `position` is the start, and the result is false.
bool find_last_delim(const char* path, const char** position, bool takesColon, bool after);
bool find_last_delim_w(const char16_t* path, const char16_t** position, bool takesColon,
                       bool after);
// Returns the text after the last separator or '|'; null for an empty text.
const char* path_tail(const char* path);

// Returns whether `path` lies in `folder`, which has no separator at the end. `rest` becomes the
// part of the path after the folder. Drives are ignored.
bool path_relative_to_dir(const char* folder, const char* path, const char** rest);

bool name_has_forbidden_char(const char* name);  // one of \ / : * ? " < > |

// ---- Changing the last name of a path

bool lower_last_component_w(const char16_t* source, char16_t* path);
// The two functions below cut the last name off at its second dot: a.prt.3 becomes a.prt. A dot at
// the start of the name doesn't count. They always return true.
bool strip_version_w(const char16_t* source, char16_t* path);
bool path_strip_version(const char* source, char* path);
// The two functions below cut the last name off at its first dot, even if that is at the start of
// the name. They always return true.
bool strip_extensions(const char* source, char* path);
bool strip_extensions_w(const char16_t* source, char16_t* path);
// Removes the version number after the last dot and returns it. Returns 0 if there is none. If the
// path ends with a separator, only that is removed.
int32_t split_version_number(const char* source, char* path);

// Copies a path without its first two characters, which are the drive, as in "C:". Always returns
// 0.
int32_t path_without_drive_w(char16_t* wide, const char* path);

// ---- Characters

void path_bars_to_separators(char* path, int32_t mode);  // btkDelimiterMode
// The two functions below remove white space at one end of a text of `length` bytes, which needs no
// terminating zero. str_trim_left returns false if there is nothing to remove, str_trim_right if
// `length` is 0.
bool str_trim_right(char* text, int32_t length);
bool str_trim_left(char* text, int32_t length);
