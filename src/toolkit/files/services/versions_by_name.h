// Model files by name, with their versions: a.prt.1, a.prt.2. With file records use versions.h and
// stream.h.
//
//   FILE* file = zem_spg_fopen(u"C:\\work\\a.prt", 0, "w");  // creates the next version
//
// Existing files are found in upper and lower case. A file that is written keeps its name if one
// with exactly this name exists already, otherwise its name is in lower case; the folder is used as
// written. A name that is too long is refused, never cut.
#pragma once

#include <cstdint>
#include <cstdio>

#include "toolkit/files/pfa.h"

// ---- Existing versions

bool name_has_version(const char16_t* name);

// Gets all versions of a file in rising order and returns their number. `versions` becomes a new
// array, which the caller frees with xar_free, or null if there are none. A file without a number
// counts as version 1. The last two arguments are unused.
int32_t zem_get_all_versions(const char16_t* name, uint16_t** versions, int32_t, int32_t);

// Returns the highest version of a file, or 0 if there is none. With `takesUnversioned`, a file
// without a version number counts as version 1, unless set_unversioned_as_one(0) was called. `dir`
// is the folder of `name`; if it is null, `name` contains the folder. `objectType` is unused.
int32_t zem_get_highest_version_low(const char16_t* name, pfa* dir, int32_t objectType,
                                    bool takesUnversioned);
int32_t zem_get_highest_version(const char16_t* name);
int32_t zem_highest_version_a(const char* name);

// ---- Opening files. Return null or -1 on failure

enum btkVersionWanted : int32_t {
  BTK_VERSION_AS_NAMED = -1,
  // The mode of opening decides: "w" creates the next version, "r" opens the newest, and "a" opens
  // the newest, or creates version 1.
  BTK_VERSION_BY_MODE = 0,
};
// Opens a version of a file. `mode` is that of fopen. `version` is a btkVersionWanted, or the
// number of a version; then `name` must have none.
FILE* zem_spg_fopen(const char16_t* name, int32_t version, const char* mode);
FILE* zem_spg_fopen_a(const char* name, int32_t version, const char* mode);

// Opens the newest version of a file for reading. `opened` gets the name of that version, `version`
// its number; `version` may be null.
FILE* zem_spg_try_rol_fopen(const char16_t* name, char16_t* opened, int32_t* version);

// The three functions below open a file. They use its name as it stands: if it has no version
// number, they don't search for the newest version. A missing file is created, unless `mode` begins
// with 'r'.
FILE* versioned_fopen_w(const char16_t* name, const char* mode);
pfa* pfa_fopen_versioned_name(const char16_t* name, const char* mode);  // returns a new record
int32_t zem_versioned_open(const char16_t* name, int32_t flags, int32_t permission);

// ---- Upper and lower case

// Finds a file whose name may be written in another case. If the file itself doesn't exist, its
// name and extension are tried in upper and lower case, and the file record gets the name that was
// found. Returns whether there is such a file.
bool find_file_case_variant(pfa* file);
// Gets a whole name under which an existing file can be opened. On the local disk, which finds
// names in any case, that may be the name as it was given. So it is if there is no file; the result
// is then false. `found` may be the same buffer as `name`.
bool find_existing_file_name(const char16_t* name, char16_t* found);
