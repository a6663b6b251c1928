// A stamp tells that a record has a field more, which older code neither writes nor reads.
#pragma once

#include <cstdint>

constexpr uint32_t kBtkStamp = 1234567890;

struct btkRecordStamp {
  uint32_t magic;  // kBtkStamp, else `value` means nothing
  uint32_t reserved[2];
  int32_t value;
};

inline bool btk_stamp_is_set(const btkRecordStamp* stamp) {
  return stamp && stamp->magic == kBtkStamp;
}

inline int32_t btk_stamp_get_value(const btkRecordStamp* stamp) {
  return btk_stamp_is_set(stamp) ? stamp->value : 0;
}
