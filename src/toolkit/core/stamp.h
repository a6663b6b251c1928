// A stamp marks a record that has an additional field, which older code neither writes nor reads.
#pragma once

#include <cstdint>

constexpr uint32_t kBtkStamp = 1234567890;

struct btkRecordStamp {
  uint32_t magic;  // kBtkStamp if the stamp is set; otherwise `value` isn't valid
  uint32_t reserved[2];
  int32_t value;
};

// A null pointer counts as a stamp that isn't set. Without a set stamp, values are read as 0 and
// can't be written.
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

// ---- A 64-bit value: the fourth one of another record, valid if the stamp is set

inline uint64_t btk_stamp_get_wide(const btkRecordStamp* stamp, const uint64_t* record) {
  return btk_stamp_is_set(stamp) ? record[3] : 0;
}

inline bool btk_stamp_set_wide(const btkRecordStamp* stamp, uint64_t* record, uint64_t value) {
  if (!btk_stamp_is_set(stamp)) return false;
  record[3] = value;
  return true;
}
