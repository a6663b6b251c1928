// Settings of the host's session that affect file names.
#pragma once

#include <cstdint>

// ---- Whether this process is the host itself

// Sets the flag if `sets` isn't 0; returns the previous value.
int32_t tarn_host_flag(int32_t sets, int32_t value);

// From now on, files of types that aren't the host's may have any name. Returns 1. In the host
// itself, reports an error and returns 0.
int32_t relax_non_tarn_filename_restrictions();

// ---- A level from -1 to 9 that programs can set

int32_t level_setting();
// Returns the previous level. A null text changes nothing.
int32_t set_level_setting_from_text(int32_t, const char16_t* text);

// ---- Functions of the storage manager
//
// They are looked up once by name (services/named_functions.h), and return 0 when there is no
// storage manager. Each has two names.

int64_t smgr_api_get_stored_version(intptr_t a, intptr_t b, intptr_t c, intptr_t d);
int64_t smgr_api_dex_is_allowed(intptr_t a);
int64_t smgr_api_is_stored_in_dex(intptr_t a, intptr_t b);

int64_t stored_version_of(intptr_t a, intptr_t b, intptr_t c, intptr_t d);
int64_t dex_is_allowed(intptr_t a);
int64_t is_stored_in_dex(intptr_t a, intptr_t b);
