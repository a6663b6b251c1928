// Model files by name, with their versions: a.prt.1, a.prt.2. With file records use versions.h and
// stream.h.
//
//   FILE* file = zem_spg_fopen(u"C:\\work\\a.prt", 0, "w");  // creates the next version
//
// Existing files are found in upper and lower case. New files get a name in lower case; the folder
// is used as written. A name that is too long is refused, never cut.
#pragma once

#include <cstdint>
#include <cstdio>

#include "toolkit/files/pfa.h"

// ---- Existing versions

bool name_has_version(const char16_t* name);

// Gets all versions in rising order and returns their number. `versions` becomes a new array, which
// the caller frees with xar_free, or null if there are none. A file without a number counts as
// version 1. The last two arguments are unused.
int32_t zem_get_all_versions(const char16_t* name, uint16_t** versions, int32_t, int32_t);

// Returns the highest version, or 0 if there is none. With `takesUnversioned`, a file without a
// number counts as version 1 while unversioned_as_one() is set. `dir` is the folder of `name`; if
// it is null, `name` contains the folder.
int32_t zem_get_highest_version_low(const char16_t* name, pfa* dir, int32_t objectType,
                                    bool takesUnversioned);
int32_t zem_get_highest_version(const char16_t* name);
int32_t zem_highest_version_a(const char* name);

// ---- Opening files. Return null or -1 on failure

enum btkVersionWanted : int32_t {
  BTK_VERSION_AS_NAMED = -1,
  // Mode "w": the next version; "r": the newest; "a": the newest, or version 1.
  BTK_VERSION_BY_MODE = 0,
};
// `version` is a btkVersionWanted, or the number of a version; then `name` must have none.
FILE* zem_spg_fopen(const char16_t* name, int32_t version, const char* mode);
FILE* zem_spg_fopen_a(const char* name, int32_t version, const char* mode);

// Opens the newest version for reading. `opened` gets its name, `version` its number; `version` may
// be null.
FILE* zem_spg_try_rol_fopen(const char16_t* name, char16_t* opened, int32_t* version);

// These functions use the name as it stands, without looking for versions.
FILE* versioned_fopen_w(const char16_t* name, const char* mode);
pfa* pfa_fopen_versioned_name(const char16_t* name, const char* mode);  // returns a new record
int32_t zem_versioned_open(const char16_t* name, int32_t flags, int32_t permission);

// ---- Upper and lower case

// If the file doesn't exist, tries its name and extension in upper and lower case. The record gets
// the name that was found. Only for locations that distinguish case.
bool find_file_case_variant(pfa* file);
// Gets the whole name of the existing file. `found` is set even when there is no file, and may be
// the same buffer as `name`.
bool find_existing_file_name(const char16_t* name, char16_t* found);
