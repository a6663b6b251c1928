/*
 * Tries the replacement name first, then the requested one, and counts a variable as set by its
 * pointer, not its text.
 */
#include "toolkit/core/environment.h"

#include <cstring>

#include "toolkit/runtime/table.h"

bool btk_env_get(const char* name, btkString* value) {
  const char* found = nullptr;
  if (strcmp(name, "ZEM_MACHINE_TYPE") == 0) found = btk_getenv("ALT_ZMT");
  if (!found) found = btk_getenv(name);
  if (found) *value = found;
  return found;
}
