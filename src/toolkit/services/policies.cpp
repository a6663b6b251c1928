/*
 * Reads lists of programs and single texts from the registry. policy_values_read collects the
 * texts of one key in a growing array, two short functions call it for the policy keys, and
 * cmd_exe_allowed decides from both lists. The arrays and their texts belong to the caller, who
 * returns them with policy_list_free. The setting for hidden files is read once and then kept for
 * the life of the process.
 */
#include "toolkit/services/policies.h"

#include <algorithm>
#include <cstdio>
#include <cstdlib>
#include <cstring>
#include <string>

#include "platform/win/error.h"
#include "toolkit/memory/array.h"
#include "toolkit/report/console.h"
#include "toolkit/report/errors.h"
#include "toolkit/services/file_types.h"
#include "toolkit/services/open_key.h"
#include "toolkit/services/settings.h"

namespace {

const char kDisallowed[] =
    "Software\\Microsoft\\Windows\\CurrentVersion\\Policies\\Explorer\\DisallowRun";
const char kAllowed[] =
    "Software\\Microsoft\\Windows\\CurrentVersion\\Policies\\Explorer\\RestrictRun";
const char kDesktop[] = "Software\\Microsoft\\Windows\\CurrentVersion\\Explorer\\Advanced";

// The list may be null, as policy_values_read leaves it when there are no texts; then nothing is
// found.
bool holds(char** programs, const char* name) {
  return std::ranges::any_of(xar_elements(programs),
                             [&](const char* program) { return strcmp(program, name) == 0; });
}

int32_t readDisplayHidden() {
  const char routine[] = "ctreg_get_display_hidden";
  const btkOpenKey key = btkOpenKey::open(win::CURRENT_USER, kDesktop, kAllAccess);
  if (!key) {
    dbg_err_info(routine, "RegOpenKeyEx failed");
    return 1;
  }
  uint32_t setting = 0;
  // The value is read by its path again. `key` only serves to report a missing key differently
  // from a missing value.
  if (!reg_read_dword(win::CURRENT_USER, kDesktop, "Hidden", &setting)) {
    dbg_err_info(routine, "RegQueryValueEx failed");
    return 1;
  }
  if (setting != 1 && setting != 2) dbg_err_crash(routine, "unexpected %d", setting);
  return setting != 2;
}

}  // namespace

int32_t cmd_exe_allowed() {
  const char program[] = "cmd.exe";
  char** disallowed;
  char** allowed;
  // A count of 0 means that the key is missing or has no texts. Such a list restricts nothing, and
  // the disallowed programs decide.
  const bool isRestricted = restrict_run_list(&allowed) > 0;
  disallow_run_list(&disallowed);
  const bool isAllowed = isRestricted ? holds(allowed, program) : !holds(disallowed, program);
  policy_list_free(&disallowed);
  policy_list_free(&allowed);
  return isAllowed;
}

int32_t disallow_run_list(char*** programs) { return policy_values_read(kDisallowed, programs); }
int32_t restrict_run_list(char*** programs) { return policy_values_read(kAllowed, programs); }

int32_t policy_values_read(const char* path, char*** texts) {
  *texts = nullptr;
  const btkOpenKey key = btkOpenKey::open(win::CURRENT_USER, path, kAllAccess);
  if (!key) return 0;
  std::string name(256, 0), text(256, 0);
  for (uint32_t i = 0;;) {
    // Both sizes are set anew in each round, because the call replaces them with the lengths it
    // has found.
    uint32_t nameSize = static_cast<uint32_t>(name.size()), type = 0;
    uint32_t size = static_cast<uint32_t>(text.size());
    const uint32_t error =
        btk_RegEnumValueA(key.get(), i, name.data(), &nameSize, &type, text.data(), &size);
    if (error == win::ERROR_MORE_DATA) {  // reads the same value again, with enough room
      // nameSize leaves out the final zero, so a name of 300 characters needs 301. The maximum
      // keeps a buffer from shrinking when only the other one was too small.
      name.resize(std::max<size_t>(name.size(), nameSize + 1));
      text.resize(std::max<size_t>(text.size(), size));
      continue;
    }
    // The end of the list arrives here as an error as well. The texts read until then are kept.
    if (error != win::ERROR_NONE) break;
    // Values of other types are skipped, but still advance the index. policy_list_free releases
    // the copy.
    if (type == win::REGISTRY_TEXT) xar_append(texts, strdup(text.c_str()));
    i++;
  }
  return xar_count(texts);
}

void policy_list_free(char*** texts) {
  for (char* text : xar_elements(*texts)) {
    stdout_printf("free (%s)\n", text);
    free(text);
  }
  xar_free(texts);
}

int32_t reg_query_string_value(win::RegistryKey root, const char* path, const char* name,
                               char* text, int32_t room) {
  const btkOpenKey key = btkOpenKey::open(root, path, kAllAccess);
  if (!key) return 0;
  // The array is filled with zeros and is one byte longer than the call is told, so a text that
  // was stored without a final zero still ends.
  char value[kSettingRoom + 1] = "";
  uint32_t size = kSettingRoom;
  const bool isRead = btk_RegQueryValueExA(key.get(), name, nullptr, value, &size) == 0;
  snprintf(text, room, "%s", isRead ? value : "");
  return isRead;
}

int32_t reg_set_string_value(win::RegistryKey root, const char* key, const char* name,
                             const char* text) {
  return reg_write_string(root, key, name, static_cast<uint32_t>(strlen(text) + 1), text);
}

int32_t ctreg_get_display_hidden() {
  // Runs at the first call only; threads that arrive meanwhile wait for the result.
  static const int32_t isShown = readDisplayHidden();
  return isShown;
}
