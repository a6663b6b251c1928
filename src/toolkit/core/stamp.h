// A btkRecordStamp is a part that was added to an existing record. Older code neither writes nor
// reads it, so a magic number says whether its value is valid.
#pragma once

#include <cstdint>

constexpr uint32_t kBtkStamp = 1234567890;

struct btkRecordStamp {
  uint32_t magic;  // kBtkStamp if the stamp is set; otherwise `value` isn't valid
  uint32_t reserved[2];
  int32_t value;
};

// A stamp is a value that was added to an existing kind of record. Records that older code has
// written don't have one. Returns true if this record has it, false for a null pointer. Without it,
// btk_stamp_get_value returns 0 and btk_stamp_set_value fails.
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
