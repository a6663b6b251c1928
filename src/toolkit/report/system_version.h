// The version of the system as programs for Windows ask for it: 10.0.
#pragma once

#include <cstddef>
#include <cstdint>

template <class Character>
struct btkSystemVersion {
  uint32_t size;  // bytes that the caller has room for
  uint32_t major, minor, build, platform;
  Character servicePack[128];
  uint16_t servicePackMajor, servicePackMinor, suites;
  uint8_t product, reserved;
};
static_assert(sizeof(btkSystemVersion<char>) == 156 && sizeof(btkSystemVersion<char16_t>) == 284);

int32_t os_version_init();  // 1. The others do it, too

// 1. They fill as much as the caller's `size` says, and leave the whole record's size in it.
int32_t GetVersionEx_cached(btkSystemVersion<char>* version);
int32_t GetVersionExW_cached(btkSystemVersion<char16_t>* version);

int32_t os_version_is(uint32_t major, uint32_t minor);
int32_t os_version_at_least(uint32_t major, uint32_t minor);
