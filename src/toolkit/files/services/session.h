// Settings of the running program that affect file names. Only programs outside the repository use
// this header.
#pragma once

#include <cstdint>

// ---- Whether this process is the host itself

// Says whether this process is the host program, and not another program that uses the toolkit. If
// `sets` isn't 0, `value` becomes the new answer. Returns the previous one.
int32_t tarn_host_flag(int32_t sets, int32_t value);

// Some types of files may only have short names in lower case. From now on, this no longer applies
// to files of other programs than the host program. Returns 1. If this process is the host program
// itself, reports an error and returns 0.
int32_t relax_non_tarn_filename_restrictions();

// ---- A level from -1 to 9 that programs can set

int32_t level_setting();
// Changes a number from -1 to 9 that programs can read with level_setting(); the toolkit doesn't
// use it. `text` contains the new number; null changes nothing. Returns the previous number. The
// first parameter is unused.
int32_t set_level_setting_from_text(int32_t, const char16_t* text);

// ---- Functions of the storage manager
//
// The functions below are provided by another part of the program, the storage manager. They are
// looked up once by name (services/named_functions.h), and return 0 when there is no storage
// manager.

int64_t smgr_api_get_stored_version(intptr_t a, intptr_t b, intptr_t c, intptr_t d);
int64_t smgr_api_dex_is_allowed(intptr_t a);
int64_t smgr_api_is_stored_in_dex(intptr_t a, intptr_t b);

int64_t stored_version_of(intptr_t a, intptr_t b, intptr_t c, intptr_t d);
int64_t dex_is_allowed(intptr_t a);
int64_t is_stored_in_dex(intptr_t a, intptr_t b);
