// What the user may run, by the rules that an administrator keeps in the registry, and single texts there.
#pragma once

#include <cstdint>

#include "platform/win/registry.h"

// Whether he may start the command interpreter. A list of what is allowed goes before one of what isn't.
int32_t cmd_exe_allowed();

// An array of texts (memory/array.h), null without any, and their number.
int32_t disallow_run_list(char*** programs);
int32_t restrict_run_list(char*** programs);
int32_t policy_values_read(const char* key, char*** texts);
void policy_list_free(char*** texts);

// 1 when it was read: cut to the room. Without the key the text stays as it was.
int32_t reg_query_string_value(win::RegistryKey root, const char* key, const char* name, char* text,
                               int32_t room);
int32_t reg_set_string_value(win::RegistryKey root, const char* key, const char* name,
                             const char* text);  // 1 or 0

// Whether the desktop shows hidden files, as it was at the first call: 1 unless it says no.
int32_t ctreg_get_display_hidden();
