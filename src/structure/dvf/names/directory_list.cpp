#include "structure/dvf/names/directory_list.h"

#include <chrono>
#include <cstring>
#include <string>
#include <vector>

#include "foundation/dpg/file.h"
#include "foundation/dpg/memory.h"
#include "foundation/dpg/regex.h"
#include "platform/plat/time.h"

namespace {

int32_t toArray(const std::vector<std::string>& names, char*** array) {
  *array = static_cast<char**>(dpgCalloc(names.size() + 1, sizeof **array));
  for (size_t i = 0; i < names.size(); i++) (*array)[i] = dpgStrdup(names[i].c_str());
  return static_cast<int32_t>(names.size());
}

// Lists the files and folders beside `path`, so all of "a/b/" for "a/b/c". Returns true on success,
// false if that folder can't be read.
bool list(const std::string& path, std::vector<std::string>* names) {
  const std::string folder = path.substr(0, path.rfind('/') + 1);
  dpgFindData data;
  dpgFindSearch* search = dpgFindFirstFile((folder + "*.*").c_str(), &data);
  if (!search) return dpgIsDirectory(folder.c_str());  // an empty folder is no error
  do {
    const std::string name = data.name;
    if (name != "." && name != "..") names->push_back(name + (data.directory ? "/" : ""));
  } while (dpgFindNextFile(search, &data));
  dpgFindClose(search);
  return true;
}

}  // namespace

int32_t dvfFileListDirectory(const char* path, char*** names) {
  std::vector<std::string> found;
  *names = nullptr;
  if (!strchr(path, '/')) {
    // A path without a '/' asks for a list of all drives. The only drive is "c:/", but "a:/" is
    // always listed too.
    return toArray({"a:/", "c:/"}, names);
  }
  return list(path, &found) ? toArray(found, names) : -1;
}

int32_t dvfFileListDirectoryMatching(const char* path, char*** names) {
  std::vector<std::string> found;
  *names = nullptr;
  const std::string text = path;
  if (!list(text, &found)) return -1;
  meRegex* pattern = RegexFromStr(text.substr(text.rfind('/') + 1).c_str(), "", false);
  if (!pattern) return -1;
  std::erase_if(found, [&](std::string name) {
    if (name.back() == '/') name.pop_back();
    return dpgRegexMatch(pattern, name.c_str()) != 1;
  });
  dpgRegexFree(&pattern);
  return toArray(found, names);
}

void dvfFileFreeStringArray(int32_t count, char** names) {
  for (int32_t i = 0; i < count; i++) free(names[i]);
  free(names);
}

void dvfSleep(double seconds) { plat::SleepMs(static_cast<int>(seconds * 1000)); }

double dvfTimeNow() {
  const auto now = std::chrono::system_clock::now().time_since_epoch();
  return std::chrono::duration_cast<std::chrono::milliseconds>(now).count() / 1000.0;
}
