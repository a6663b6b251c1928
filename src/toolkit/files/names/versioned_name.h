// File names with versions, taken apart and put together without a record.
//
//   a.prt.3     name a, extension prt, version 3
//   a.3         name a, version 3
//   a.prt.03    name a.prt, extension 03: a version has no leading zeros, and lies within 16 bits
//   .profile    a name alone
//   d\sub\      the folder sub in d\.
//
// Results may be null. Those that are buffers have room for 260 characters; a name that doesn't fit is refused whole
// and leaves them empty. Model names with families: versioned_name_models.h.
#pragma once

#include <cstddef>
#include <cstdint>

enum btkNameStatus : int32_t {
  BTK_NAME_OK = 0,
  BTK_NAME_PART_TOO_LONG = 1,
  BTK_NAME_INVALID = 11,  // too long, or a '<' without its '>'
  BTK_NAME_MISSING = 92,  // an argument is null
  BTK_NAME_NOT_PARSED = 100,
};

// ---- Taking apart

// A plainer grammar: after the first dot of the last name comes the extension, and all behind the next dot, or else
// the next ';', is the version. The texts are good until the thread's next call; null where there is nothing. The last
// three have at most 31 bytes.
int32_t parse_filename_a(const char* name, const char** folder, const char** file, const char** ext,
                         const char** version);

// "a.prt;2" and "a.prt.2". The buffer may be the name.
void split_version_suffix_w(const char16_t* name, int32_t* version, char16_t* rest);
int32_t split_last_dot_w(const char16_t* name, char16_t* before, char16_t* after);

// \\HOST\share\dir\a.prt.3, C:\dir\a.prt or $DEVICE\dir\a.prt. What isn't wanted stays with what follows.
void split_path_w(const char16_t* path, char16_t* host, char16_t* device, char16_t* folder,
                  char16_t* name, char16_t* ext, int32_t* version);
// The extension is all behind the first dot, and that dot. 0
int32_t split_name_ext_w(const char16_t* path, char16_t* folder, char16_t* name, char16_t* ext);
// C:\d\bolt<base>.prt is C:\d\bolt.prt and base.
int32_t split_generic_name(const char16_t* path, char16_t* rest, char16_t* generic);
// Inside the library: the same for brackets that open at `from` or later.
int32_t btkCutGeneric(const char16_t* path, size_t from, char16_t* rest, char16_t* generic);

// ---- Putting together

// The first two may be null or empty, and are then the current ones (path_text.h).
bool build_file_name_w(const char16_t* host, const char16_t* device, const char16_t* folder,
                       const char16_t* name, const char16_t* ext, int32_t version, char16_t* path);
// Here the share is the device itself: \\srv\c\data\x.prt.2. BTK_NAME_PART_TOO_LONG, or 3 for a null path.
int32_t build_full_path_a(const char* host, const char* device, const char* folder,
                          const char* name, const char* ext, int32_t version, char* path);

// ---- Characters

// One of .@;/[]\$<>~!(): which a plain name doesn't have.
bool is_name_special_char(char16_t unit);
bool name_has_special_char(const char16_t* name);
// How far from `start` the first one between the two is, in either direction; 0 when there is none.
int32_t wfind_char_between(const char16_t* start, const char16_t* end, char16_t unit);
