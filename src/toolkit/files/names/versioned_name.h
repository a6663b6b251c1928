// Splitting and joining file names with versions, without a record.
//
//   a.prt.3     name a, extension prt, version 3
//   a.3         name a, version 3
//   a.prt.03    name a.prt, extension 03: a version has no leading zeros, and fits into 16 bits
//   .profile    only a name
//   d\sub\      the folder sub in d\.
//
// Pointers to results may be null. Buffers need room for 260 characters; if a name doesn't fit, the
// functions fail and leave all buffers empty. Names of model families are in
// versioned_name_models.h.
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

// ---- Splitting names

// Splits a name by simpler rules than the functions below: the extension follows the first dot of
// the last name, and the version follows the next dot or, without one, the next ';'. The returned
// texts are valid until the thread's next call, and null for parts that are missing. Name,
// extension and version have at most 31 bytes. Returns a btkNameStatus.
int32_t parse_filename_a(const char* name, const char** folder, const char** file, const char** ext,
                         const char** version);

// Splits off the version of "a.prt;2" or "a.prt.2". `rest` becomes the name without it, and may be
// the same buffer as `name`. If there is no version, `version` becomes 0.
void split_version_suffix_w(const char16_t* name, int32_t* version, char16_t* rest);
int32_t split_last_dot_w(const char16_t* name, char16_t* before, char16_t* after);

// Splits \\HOST\share\dir\a.prt.3, C:\dir\a.prt or $DEVICE\dir\a.prt. A part whose pointer is null
// isn't split off, but remains in the next part.
void split_path_w(const char16_t* path, char16_t* host, char16_t* device, char16_t* folder,
                  char16_t* name, char16_t* ext, int32_t* version);
// Splits a path into folder, name and extension. Here the extension is everything from the first
// dot on, with that dot. Always returns 0.
int32_t split_name_ext_w(const char16_t* path, char16_t* folder, char16_t* name, char16_t* ext);
// Takes the name in brackets, which is that of the generic model, out of the path of a variant:
// C:\d\bolt<base>.prt becomes C:\d\bolt.prt in `rest` and "base" in `generic`. Returns a
// btkNameStatus.
int32_t split_generic_name(const char16_t* path, char16_t* rest, char16_t* generic);
// Only for use within the toolkit: takes the name in brackets, which is that of the generic model,
// out of the path of a variant: bolt<base>.prt becomes bolt.prt in `rest` and "base" in `generic`.
// The '<' is searched from position `from` on. Returns a btkNameStatus.
int32_t btkCutGeneric(const char16_t* path, size_t from, char16_t* rest, char16_t* generic);

// ---- Joining names

// Joins the parts of a path to a text such as \\srv\c$\data\x.prt.2. A null or empty host or device
// means the current one (path_text.h). Returns false if the result is too long.
bool build_file_name_w(const char16_t* host, const char16_t* device, const char16_t* folder,
                       const char16_t* name, const char16_t* ext, int32_t version, char16_t* path);
// Joins the parts of a path. Here `device` is the name of the network share: \\srv\c\data\x.prt.2.
// Returns 0 on success, BTK_NAME_PART_TOO_LONG if the result is too long, and 3 for a null path.
int32_t build_full_path_a(const char* host, const char* device, const char* folder,
                          const char* name, const char* ext, int32_t version, char* path);

// ---- Characters

// Returns true for the characters .@;/[]\$<>~!():, which ordinary names don't contain.
bool is_name_special_char(char16_t unit);
bool name_has_special_char(const char16_t* name);
// Searches for the character `unit` between the addresses `start` and `end`, of which neither is
// included. `end` may lie before `start`; then the search goes backwards, and the result is
// negative. Returns the distance from `start`, or 0 when the character isn't found.
int32_t wfind_char_between(const char16_t* start, const char16_t* end, char16_t unit);
