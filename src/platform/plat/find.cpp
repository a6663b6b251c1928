/*
 * Lists a single folder and returns the entries whose names match the last part of the pattern.
 * Only that part may hold wildcards; the folder before it goes through ExistingPath. ForEachEntry
 * drives the loop and sets errno, and the matches are sorted at the end.
 */
#include "platform/plat/find.h"

#include <sys/stat.h>

#include <algorithm>

#include "platform/plat/folder_entries.h"
#include "platform/plat/letters.h"
#include "platform/plat/path.h"
#include "platform/plat/wildcards.h"

namespace plat {

bool MatchName(std::string_view pattern, std::string_view name) {
  // Taken literally, "*.*" would leave out names without a dot, such as "Makefile".
  return MatchWildcards<char>(Folded(pattern == "*.*" ? "*" : pattern), Folded(name));
}

std::vector<FoundFile> Find(std::string_view pattern, std::vector<std::string>* unusable) {
  std::vector<FoundFile> files;
  const std::string path = LinuxPath(pattern);
  const size_t slash = path.rfind('/');
  const std::string folder =
      slash == std::string::npos ? "./" : ExistingPath(path.substr(0, slash)) + "/";
  const std::string last = slash == std::string::npos ? path : path.substr(slash + 1);

  const bool isWhole = ForEachEntry(opendir(folder.c_str()), [&](const dirent& entry) {
    const std::string name = entry.d_name;
    if (name == "." || name == ".." || !MatchName(last, name)) return;
    if (name.find('\\') != std::string::npos) {
      if (unusable) unusable->push_back(name);
      return;
    }
    struct stat info;
    struct stat own;
    // An entry may vanish between the listing and this call; it is then left out.
    if (lstat((folder + name).c_str(), &own) != 0) return;
    const bool link = S_ISLNK(own.st_mode);
    if (stat((folder + name).c_str(), &info) != 0) info = own;  // a link whose target is missing
    // For a link, size, time and kind are those of its target. A file counts as read-only when
    // nobody has a write bit: 0444 does, 0464 doesn't.
    files.push_back({name, static_cast<uint64_t>(info.st_size), info.st_mtime,
                     S_ISDIR(info.st_mode), link,
                     (info.st_mode & (S_IWUSR | S_IWGRP | S_IWOTH)) == 0});
  });
  if (!isWhole) return {};
  std::sort(files.begin(), files.end(), [](const FoundFile& a, const FoundFile& b) {
    const int order = CompareInAnyCase(a.name, b.name);
    // Names such as "A" and "a" can stand side by side, so their bytes decide and the order stays
    // the same on each call.
    return order != 0 ? order < 0 : a.name < b.name;
  });
  return files;
}

}  // namespace plat
