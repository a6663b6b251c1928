/*
 * Answers questions about the machine: its type starts as the built-in one and is replaced only if
 * btk_env_get finds a variable, while the host name comes from the system.
 */
#include "toolkit/services/environment.h"

#include <cstring>

#include "toolkit/core/machine.h"
#include "toolkit/runtime/table.h"

bool btk_env_get(const char* name, btkString* value) {
  const char* found = nullptr;
  if (strcmp(name, "ZEM_MACHINE_TYPE") == 0) found = btk_getenv("ALT_ZMT");
  if (!found) found = btk_getenv(name);
  if (found) *value = found;
  return found;
}

std::string btk_current_machine_type() {
  btkString type = btk_builtin_machine_type();
  btk_env_get("ZEM_MACHINE_TYPE", &type);
  return type.c_str();
}

std::string btk_own_host() {
  char name[1025];
  return btk_gethostname(name, sizeof(name)) == 0 ? name : "";
}
