#include "platform/plat/env.h"

#include <cstdlib>
#include <cstring>

#include "platform/plat/text.h"

namespace plat {

const char* GetEnv(const char* name) {
  const char* value = getenv(name);
  return value && *value ? value : nullptr;
}

int PutEnv(const char* assignment) {
  const char* equals = strchr(assignment, '=');
  if (!equals || equals == assignment) return -1;
  const std::string name(assignment, equals);
  return equals[1] ? setenv(name.c_str(), equals + 1, 1) : unsetenv(name.c_str());
}

std::vector<std::string> PathList() {
  const char* path = GetEnv("PATH");
  return Split(path ? path : "", ':');
}

std::string TempFolder() {
  for (const char* name : {"TMPDIR", "TEMP", "TMP"}) {
    if (const char* folder = GetEnv(name)) return folder;
  }
  return "/tmp";
}

}  // namespace plat
