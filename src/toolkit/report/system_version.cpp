/*
 * Asks the system for its version once per character type and answers from that stored record
 * afterwards. The comparisons use the char16_t record; the two GetVersionEx functions copy the
 * record of their own character type.
 */
#include "toolkit/report/system_version.h"

#include <algorithm>
#include <cstring>

#include "platform/win/system.h"

namespace {

template <class Character>
const btkSystemVersion<Character>& cached() {
  static const btkSystemVersion<Character> version = [] {
    const win::SystemVersion system = win::GetSystemVersion();
    constexpr uint32_t kPlatform = 2;  // 2: the only family that is still developed
    constexpr uint8_t kWorkstation = 1, kServer = 3;
    btkSystemVersion<Character> all = {};
    all.size = sizeof(all);
    all.major = system.major;
    all.minor = system.minor;
    all.build = system.build;
    all.platform = kPlatform;
    all.product = system.server ? kServer : kWorkstation;
    return all;
  }();
  return version;
}

template <class Character>
int32_t fill(btkSystemVersion<Character>* version) {
  // The caller's size must be read before the copy overwrites it. A size of 20 gets just the five
  // leading numbers, while a size above that of the whole record is cut to it.
  const size_t size = std::min<size_t>(version->size, sizeof(*version));
  memcpy(static_cast<void*>(version), &cached<Character>(), size);
  return 1;
}

}  // namespace

// Both sizes are above 0, so the result is 1; the useful effect is that both records are built
// now.
int32_t os_version_init() { return cached<char16_t>().size > 0 && cached<char>().size > 0; }
int32_t GetVersionEx_cached(btkSystemVersion<char>* version) { return fill(version); }
int32_t GetVersionExW_cached(btkSystemVersion<char16_t>* version) { return fill(version); }

int32_t os_version_is(uint32_t major, uint32_t minor) {
  const auto& version = cached<char16_t>();
  return version.major == major && version.minor == minor;
}
int32_t os_version_at_least(uint32_t major, uint32_t minor) {
  const auto& version = cached<char16_t>();
  return version.major > major || (version.major == major && version.minor >= minor);
}
