// Settings of the host's session that affect file names.
#pragma once

#include <cstdint>

// ---- Names of models in the session

enum btkSessionNames : int32_t {
  BTK_SESSION_NAMES_OFF = 0,
  BTK_SESSION_NAMES_ALL = 1,  // names may contain punctuation
  BTK_SESSION_NAMES_USUAL = 2,
};
// Returns the mode (btkSessionNames). The first call reads it from the environment variable
// USE_UNIQUE_SESSION_NAME (no, all or true). If that isn't set, the default applies.
int32_t unique_session_name_mode();
int32_t set_unique_session_name_mode(int32_t mode);  // accepts 0 to 3; returns the previous mode
int32_t unique_session_name_default();
// Sets the default and returns the previous one. After a change, the next call of
// unique_session_name_mode determines the mode again.
int32_t set_unique_session_name_default(int32_t mode);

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

// ---- Calls to the host's storage manager, which report/switches.h declares

int64_t stored_version_of(intptr_t a, intptr_t b, intptr_t c, intptr_t d);
int64_t dex_is_allowed(intptr_t a);
int64_t is_stored_in_dex(intptr_t a, intptr_t b);
