#pragma once

#include <cstdint>
#include <string>
#include <string_view>
#include <vector>

namespace plat {

struct FoundFile {
  std::string name;  // without the folder
  uint64_t size;
  int64_t modified;  // seconds since 1970
  bool directory;
  bool link;
  bool readOnly;
};

// Returns the files and folders that match `pattern`: a folder, and a last name that may contain
// '*' and '?' and is compared without regard to case. "*.*" means every name. "." and ".." are left
// out, and so are names with a backslash, since nobody could open them; `unusable`, unless it is
// null, receives these. The result is sorted by name without regard to case.
// When the folder can't be read completely, returns nothing and sets errno; otherwise errno is 0.
std::vector<FoundFile> Find(std::string_view pattern, std::vector<std::string>* unusable = nullptr);

// Returns true when a name matches a pattern with the wildcards '*' and '?'. Case doesn't matter.
bool MatchName(std::string_view pattern, std::string_view name);

}  // namespace plat
