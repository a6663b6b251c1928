// Model files by name, each in its versions: a.prt.1, a.prt.2. With records: versions.h and stream.h.
//
//   FILE* file = zem_spg_fopen(u"C:\\work\\a.prt", 0, "w");  // a new version, whoever else saves at the same time
//
// Files are found in any case. What is written gets a name in lower case, in the folder as it is spelt. A name that is
// too long is refused, never cut.
#pragma once

#include <cstdint>
#include <cstdio>

#include "toolkit/files/pfa.h"

// ---- Which versions there are

bool name_has_version(const char16_t* name);

// Their number; `versions` becomes a new array in rising order, for xar_free, or null without any. A file without a
// number counts as 1. The last two arguments are for traces.
int32_t zem_get_all_versions(const char16_t* name, uint16_t** versions, int32_t, int32_t);

// 0 without any. With `takesUnversioned` a file without a number is version 1, as long as unversioned_as_one() says so.
// `dir` may be null; then the name has its folder.
int32_t zem_get_highest_version_low(const char16_t* name, pfa* dir, int32_t objectType,
                                    bool takesUnversioned);
int32_t zem_get_highest_version(const char16_t* name);
int32_t zem_highest_version_a(const char* name);

// ---- Opening. Null or -1: not opened

enum btkVersionWanted : int32_t {
  BTK_VERSION_AS_NAMED = -1,
  BTK_VERSION_BY_MODE = 0,  // "w" the next one, "r" the newest, others the newest or 1
};
// Other numbers are that version of a name without one.
FILE* zem_spg_fopen(const char16_t* name, int32_t version, const char* mode);
FILE* zem_spg_fopen_a(const char* name, int32_t version, const char* mode);

// The newest version, for reading. `opened` gets its name, `version`, which may be null, its number.
FILE* zem_spg_try_rol_fopen(const char16_t* name, char16_t* opened, int32_t* version);

// The name as it stands.
FILE* versioned_fopen_w(const char16_t* name, const char* mode);
pfa* pfa_fopen_versioned_name(const char16_t* name, const char* mode);  // a new record
int32_t zem_versioned_open(const char16_t* name, int32_t flags, int32_t permission);

// ---- Spelling

// Where names differ in case: the record becomes the one of its variants that is there.
bool find_file_case_variant(pfa* file);
// `found`, which may be the name, gets the whole name, also when nothing is there.
bool find_existing_file_name(const char16_t* name, char16_t* found);
