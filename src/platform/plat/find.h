// Folder listings.
#pragma once

#include <cstdint>
#include <string>
#include <string_view>
#include <vector>

namespace plat {

struct FoundFile {
  std::string name;  // within its folder
  uint64_t size;
  int64_t modified;  // seconds since 1970
  bool directory;
  bool link;
  bool readOnly;
};

// What matches `pattern`: a folder and a last name with '*' and '?', compared without regard to
// case; "*.*" means every name. "." and ".." are left out. Sorted by name without regard to case.
// Names with a backslash are left out, since nobody could open them. Nothing, with errno, when the folder can't be
// read to its end; else errno is 0.
std::vector<FoundFile> Find(std::string_view pattern);

// '*' and '?' against one name, without regard to case.
bool MatchName(std::string_view pattern, std::string_view name);

}  // namespace plat
