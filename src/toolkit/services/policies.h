// Which programs the user may run, by the rules that an administrator has set in the registry, and
// functions for single texts there.
#pragma once

#include <cstdint>

#include "platform/win/registry.h"

// Whether the user may start the command interpreter. If there is a list of allowed programs, the
// list of forbidden ones is ignored.
int32_t cmd_exe_allowed();

// Get an array of texts (memory/array.h), or null if there are none, and return their number.
int32_t disallow_run_list(char*** programs);
int32_t restrict_run_list(char*** programs);
int32_t policy_values_read(const char* key, char*** texts);
void policy_list_free(char*** texts);

// Returns 1 when the text was read; it is cut if it doesn't fit. If the key doesn't exist, `text`
// is unchanged.
int32_t reg_query_string_value(win::RegistryKey root, const char* key, const char* name, char* text,
                               int32_t room);
int32_t reg_set_string_value(win::RegistryKey root, const char* key, const char* name,
                             const char* text);  // returns 1 on success, else 0

// Whether the desktop shows hidden files. Read only at the first call. 1 unless the setting says
// no.
int32_t ctreg_get_display_hidden();
