// Tells which programs the user may run, by the rules that an administrator has set in the
// registry. Also reads and writes single texts in the registry. Only programs outside the
// repository use this header.
#pragma once

#include <cstdint>

#include "platform/win/registry.h"

// Returns 1 if the user may start the command interpreter, otherwise 0. An administrator can list
// the programs that are allowed, or those that are forbidden. If there are both lists, only the
// allowed programs count.
int32_t cmd_exe_allowed();

// Returns the number of programs that the user may not run. `programs` becomes an array of their
// names (memory/array.h), or null if there are none. restrict_run_list does the same for the
// allowed programs, and policy_values_read for any list in the registry.
int32_t disallow_run_list(char*** programs);
int32_t restrict_run_list(char*** programs);
int32_t policy_values_read(const char* key, char*** texts);
void policy_list_free(char*** texts);

// Reads a text from the registry. Returns 1 on success, else 0. A text that doesn't fit into `room`
// bytes is cut. On failure `text` becomes empty, but if the key doesn't exist, it is unchanged.
int32_t reg_query_string_value(win::RegistryKey root, const char* key, const char* name, char* text,
                               int32_t room);
int32_t reg_set_string_value(win::RegistryKey root, const char* key, const char* name,
                             const char* text);  // returns 1 on success, else 0

// Returns 1 if the desktop shows hidden files, which is the default, otherwise 0. The setting is
// read only at the first call.
int32_t ctreg_get_display_hidden();
