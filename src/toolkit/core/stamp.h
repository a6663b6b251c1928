// A stamp tells that a record has a field more, which older code neither writes nor reads.
#pragma once

#include <cstdint>

constexpr uint32_t kBtkStamp = 1234567890;

struct btkRecordStamp {
  uint32_t magic;  // kBtkStamp, else `value` means nothing
  uint32_t reserved[2];
  int32_t value;
};

// Null is no stamp. What isn't stamped reads as 0 and takes no value.
inline bool btk_stamp_is_set(const btkRecordStamp* stamp) {
  return stamp && stamp->magic == kBtkStamp;
}

inline bool btk_stamp_set(btkRecordStamp* stamp) {
  if (stamp) stamp->magic = kBtkStamp;
  return stamp;
}

inline int32_t btk_stamp_get_value(const btkRecordStamp* stamp) {
  return btk_stamp_is_set(stamp) ? stamp->value : 0;
}

inline bool btk_stamp_set_value(btkRecordStamp* stamp, int32_t value) {
  if (!btk_stamp_is_set(stamp)) return false;
  stamp->value = value;
  return true;
}

// ---- A wide value: the fourth of another record, for which the stamp speaks

inline uint64_t btk_stamp_get_wide(const btkRecordStamp* stamp, const uint64_t* record) {
  return btk_stamp_is_set(stamp) ? record[3] : 0;
}

inline bool btk_stamp_set_wide(const btkRecordStamp* stamp, uint64_t* record, uint64_t value) {
  if (!btk_stamp_is_set(stamp)) return false;
  record[3] = value;
  return true;
}
