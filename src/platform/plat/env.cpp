#include "platform/plat/env.h"

#include <cstdlib>
#include <cstring>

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
  std::vector<std::string> folders;
  const std::string path = getenv("PATH") ? getenv("PATH") : "";
  for (size_t begin = 0; begin < path.size();) {
    size_t end = path.find(':', begin);
    if (end == std::string::npos) end = path.size();
    if (end > begin) folders.push_back(path.substr(begin, end - begin));
    begin = end + 1;
  }
  return folders;
}

std::string TempFolder() {
  for (const char* name : {"TMPDIR", "TEMP", "TMP"}) {
    if (const char* folder = GetEnv(name)) return folder;
  }
  return "/tmp";
}

}  // namespace plat
