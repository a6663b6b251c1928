// Switches of the host's session that file names depend on.
#pragma once

#include <cstdint>

// ---- Names of models in the session

enum btkSessionNames : int32_t {
  BTK_SESSION_NAMES_OFF = 0,
  BTK_SESSION_NAMES_ALL = 1,  // names may hold punctuation
  BTK_SESSION_NAMES_USUAL = 2,
};
// What USE_UNIQUE_SESSION_NAME says at the first call (no, all, true), else the default, or the usual mode.
int32_t unique_session_name_mode();
int32_t set_unique_session_name_mode(int32_t mode);  // 0 to 3; the mode before
int32_t unique_session_name_default();
// A change decides the mode anew. The default before.
int32_t set_unique_session_name_default(int32_t mode);

// ---- Whether this process is the host itself

int32_t tarn_host_flag(int32_t sets, int32_t value);  // the value before

// Files that aren't the host's may have any name from now on. 1, or 0 (reported) in the host.
int32_t relax_non_tarn_filename_restrictions();

// ---- A level that programs set: -1 to 9

int32_t level_setting();
// The level before. A null text changes nothing.
int32_t set_level_setting_from_text(int32_t, const char16_t* text);

// ---- The host's storage manager: report/switches.h

int64_t stored_version_of(intptr_t a, intptr_t b, intptr_t c, intptr_t d);
int64_t dex_is_allowed(intptr_t a);
int64_t is_stored_in_dex(intptr_t a, intptr_t b);
