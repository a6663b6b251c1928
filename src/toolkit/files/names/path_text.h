// Texts of paths and file names: joining them, their separators, and what is cut off their ends.
//
// Both '\' and '/' separate, new separators are '\'. Where the result goes is the caller's: it may be the source, and a
// path has room for 260 characters with its 0. Answers tell whether something was done.
//
// Names with versions: versioned_name.h. Paths that are only text: names/backslash_paths.h.
#pragma once

#include <cstdint>
#include <string>
#include <string_view>

// ---- Putting names together. Nothing is cut: false, and an empty text, for 260 characters or more

// C:\work and bolt, prt, 3 make C:\work\bolt.prt.3. `location` is the folder's type, -1 for any. Name and extension may
// be null; version 0 is none.
bool cat_path_name(const char16_t* folder, int32_t location, const char16_t* name,
                   const char16_t* ext, int32_t version, char16_t* path);
bool cat_path_name_noext(const char16_t* folder, int32_t location, const char16_t* name,
                         int32_t version, char16_t* path);
bool cat_name_ext_version_a(const char* name, const char* ext, int32_t version, char* path);

// \\HOST\c$\work\bolt.prt.3, or c:\work\bolt.prt.3 without a host. Drive and folder are the current ones when they are
// null or empty.
bool zem_cat_full_path_name(const char16_t* host, const char16_t* drive, const char16_t* folder,
                            const char16_t* name, int32_t version, char16_t* path);

// Inside the library: the last two, which may be empty, with a separator at the end. False when they are too long.
bool btkWholePlace(std::u16string_view device, std::u16string_view folder, std::u16string* drive,
                   std::u16string* place);

// "a" and "b" make "a\b". The first one drops blanks in front of them, and what follows the next one.
bool join_path_trimmed(const char* first, const char* second, char* path);
bool join_path(const char* first, const char* second, char* path);

// ---- The separator at the end

// `room` is -1 for any length; a path of `room` - 1 characters is full.
bool add_dir_delim(char* path, int32_t room, char delimiter, bool allowsEmpty);
bool add_dir_delim_w(char16_t* path, int32_t room, char16_t delimiter, bool allowsEmpty);
bool strip_dir_delim(char* path, bool keepsRoot);  // "C:\" stays
bool strip_dir_delim_w(char16_t* path, bool keepsRoot);

// ---- Looking into a path

// The last separator, which may be a ':', or what comes after it; the path itself without one.
bool find_last_delim(const char* path, const char** position, bool takesColon, bool after);
bool find_last_delim_w(const char16_t* path, const char16_t** position, bool takesColon,
                       bool after);
const char* path_tail(
    const char* path);  // behind the last separator or '|'; null for an empty text

// What of the path follows the folder, which has no separator at its end. Drives don't count.
bool path_relative_to_dir(const char* folder, const char* path, const char** rest);

bool name_has_forbidden_char(const char* name);  // \ / : * ? " < > |

// ---- Changing the last name of a path

bool lower_last_component_w(const char16_t* source, char16_t* path);
// Cut off at the second dot: a.prt.3 becomes a.prt. A dot in front is a part of the name.
bool strip_version_w(const char16_t* source, char16_t* path);
bool path_strip_version(const char* source, char* path);
bool strip_extensions(const char* source, char* path);  // at the first dot, also one in front
bool strip_extensions_w(const char16_t* source, char16_t* path);
// Takes a number of digits behind the last dot away and answers it, or 0. A separator at the end goes, too.
int32_t split_version_number(const char* source, char* path);

int32_t path_without_drive_w(char16_t* wide,
                             const char* path);  // without the first two characters; 0

// ---- Bytes

void path_bars_to_separators(char* path, int32_t mode);  // btkDelimiterMode
// White space at the ends of a text of `length` bytes, which needs no 0.
bool str_trim_right(char* text, int32_t length);
bool str_trim_left(char* text, int32_t length);
