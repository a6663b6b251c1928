// The version of the system that is reported to programs written for Windows: 10.0.
#pragma once

#include <cstddef>
#include <cstdint>

template <class Character>
struct btkSystemVersion {
  uint32_t size;  // size of the caller's record in bytes
  uint32_t major, minor, build, platform;
  Character servicePack[128];
  uint16_t servicePackMajor, servicePackMinor, suites;
  uint8_t product, reserved;
};
static_assert(sizeof(btkSystemVersion<char>) == 156 && sizeof(btkSystemVersion<char16_t>) == 284);

int32_t os_version_init();  // returns 1; the other functions call it, too

// Fills the record with the version of the system and returns 1. The caller sets version->size to
// the size of its record, and only that many bytes are written. `size` then becomes the size of the
// whole record.
int32_t GetVersionEx_cached(btkSystemVersion<char>* version);
int32_t GetVersionExW_cached(btkSystemVersion<char16_t>* version);

int32_t os_version_is(uint32_t major, uint32_t minor);
int32_t os_version_at_least(uint32_t major, uint32_t minor);
