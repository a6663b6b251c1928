#include "foundation/drcp/settings_table.h"

#include <string>

#include "foundation/dpg/text.h"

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

}  // namespace

std::span<const drcpSetting> drcpSettings() { return table; }

const drcpSetting* drcpSettingFind(const char* path) {
  std::string node;
  for (const drcpSetting& setting : table) {
    if (setting.kind == DRCP_GROUP) {
      node = *setting.values ? std::string(setting.values) + "/" : "";
    } else if (matches((node + setting.name).c_str(), path)) {
      return &setting;
    }
  }
  return nullptr;
}
