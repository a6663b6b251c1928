#include "foundation/drcp/settings_table.h"

#include <string>
#include <unordered_map>
#include <utility>
#include <vector>

#include "foundation/dpg/text.h"
#include "platform/plat/lasting.h"

namespace {

constexpr drcpSetting table[] = {
#define GROUP(title, node, text) {title, DRCP_GROUP, node, "", text, false},
#define SETTING(name, kind, values, byDefault, meaning) \
  {name, DRCP_##kind, values, byDefault, meaning, false},
#define UNUSED(name, kind, values, byDefault, meaning) \
  {name, DRCP_##kind, values, byDefault, meaning, true},
#include "foundation/drcp/settings.inc"
#undef UNUSED
#undef SETTING
#undef GROUP
};

bool isDigit(char c) { return c >= '0' && c <= '9'; }

bool matches(const char* pattern, const char* path) {
  for (; *pattern; pattern++, path++) {
    if (!*path) return false;
    if (*pattern == '*') {
      while (*++path) {
        if (matches(pattern + 1, path)) return true;
      }
      return !pattern[1];
    }
    if (*pattern == '#') {
      if (!isDigit(*path)) return false;
      while (isDigit(path[1])) path++;
    } else if (dpgToLower(*pattern) != dpgToLower(*path)) {
      return false;
    }
  }
  return !*path;
}

// Finds settings by their path. Each value in a settings file is looked up here, so this has to be
// fast.
class Index {
 public:
  Index() {
    std::string node;
    for (const drcpSetting& setting : table) {
      if (setting.kind == DRCP_GROUP) {
        node = *setting.values ? std::string(setting.values) + "/" : "";
        continue;
      }
      const std::string path = dpgLowered(node + setting.name);
      if (path.find_first_of("*#") == std::string::npos) {
        names_.emplace(path, &setting);
      } else {
        patterns_.emplace_back(path, &setting);
      }
    }
  }

  // Returns the setting with exactly this path. When there is none, returns the first setting whose
  // pattern (such as "lodDist#") matches, or null.
  const drcpSetting* find(const char* path) const {
    const auto name = names_.find(dpgLowered(path));
    if (name != names_.end()) return name->second;
    for (const auto& [pattern, setting] : patterns_) {
      if (matches(pattern.c_str(), path)) return setting;
    }
    return nullptr;
  }

 private:
  std::unordered_map<std::string, const drcpSetting*> names_;  // in lower case
  std::vector<std::pair<std::string, const drcpSetting*>> patterns_;
};

}  // namespace

std::span<const drcpSetting> drcpSettings() { return table; }

const drcpSetting* drcpSettingFind(const char* path) {
  static plat::Lasting<Index> index;
  return index->find(path);
}
