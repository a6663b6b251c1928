#include "platform/plat/path.h"

#include <dirent.h>
#include <fcntl.h>
#include <strings.h>
#include <unistd.h>

#include <algorithm>

namespace plat {
namespace {

bool IsDriveLetter(char c) { return (c >= 'a' && c <= 'z') || (c >= 'A' && c <= 'Z'); }

bool IsThere(const std::string& path) {
  return faccessat(AT_FDCWD, path.c_str(), F_OK, AT_SYMLINK_NOFOLLOW) == 0;
}

// The first entry of `folder`, in sorted order, that equals `name` but for case; "" when none.
std::string EntryIgnoringCase(const std::string& folder, const std::string& name) {
  DIR* listing = opendir(folder.empty() ? "." : folder.c_str());
  if (!listing) return "";
  std::string found;
  while (const dirent* entry = readdir(listing)) {
    if (strcasecmp(entry->d_name, name.c_str()) == 0 && (found.empty() || entry->d_name < found)) {
      found = entry->d_name;
    }
  }
  closedir(listing);
  return found;
}

}  // namespace

std::string LinuxPath(std::string_view name) {
  const bool longForm = name.starts_with("\\\\?\\");
  if (longForm) name.remove_prefix(4);
  if (name.size() >= 2 && name[1] == ':' && IsDriveLetter(name[0])) {
    if (name[0] != 'c' && name[0] != 'C') return "";
    name.remove_prefix(2);
  } else if (longForm || name.starts_with("\\\\")) {
    return "";
  }
  if (name.size() == 3 && strncasecmp(name.data(), "NUL", 3) == 0) return "/dev/null";
  std::string path(name);
  std::replace(path.begin(), path.end(), '\\', '/');
  return path;
}

std::string ExistingPath(std::string_view name) {
  const std::string path = LinuxPath(name);
  if (path.empty() || IsThere(path)) return path;

  std::string found;
  size_t begin = 0;
  while (begin < path.size()) {
    const size_t slash = path.find('/', begin);
    const size_t end = slash == std::string::npos ? path.size() : slash;
    std::string part = path.substr(begin, end - begin);
    if (!part.empty() && !IsThere(found + part)) {
      part = EntryIgnoringCase(found, part);
      if (part.empty()) return path;
    }
    found += part;
    if (slash == std::string::npos) break;
    found += '/';
    begin = slash + 1;
  }
  return found;
}

std::string NewPath(std::string_view name) {
  const std::string path = LinuxPath(name);
  const size_t slash = path.find_last_not_of('/') == std::string::npos
                           ? std::string::npos
                           : path.rfind('/', path.find_last_not_of('/'));
  if (slash == std::string::npos || slash == 0) return path;
  return ExistingPath(path.substr(0, slash)) + path.substr(slash);
}

}  // namespace plat
