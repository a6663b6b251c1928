// The name of a setting. A name that isn't listed in settings.inc is a compile error.
//
//   drcpFileGetInteger(recipe->adapter, "outputAssembly", 0);
//   drcpFileGetDouble(profile, drcpKey("lodDist#").numbered(level), 0);
//
// Functions that take the name of a setting have a parameter `const drcpKey&`.
#pragma once

#include <cstddef>
#include <string_view>

class drcpKey {
 public:
  consteval drcpKey(const char* name) {
    if (!isListed(name)) thisSettingNeedsALineInSettingsInc();
    for (size_t i = 0; name[i]; i++) text_[i] = name[i];
  }

  drcpKey numbered(int number) const;  // returns the name with `number` instead of '#'

  const char* text() const { return text_; }

 private:
  static constexpr size_t kBytes = 40;

  static consteval bool isListed(std::string_view name) {
#define GROUP(...)
#define SETTING(listed, ...) \
  if (name == listed) return sizeof listed < kBytes;
#define UNUSED SETTING
#include "foundation/drcp/settings.inc"
#undef UNUSED
#undef SETTING
#undef GROUP
    return false;
  }
  static void thisSettingNeedsALineInSettingsInc();  // not defined; serves as error message

  char text_[kBytes] = {};
};
