// File names split into separate fields, for callers that store them like that.
//
// If a field is too small, the functions fail, because a name that is cut would mean another file.
#pragma once

#include "toolkit/files/names.h"

// ---- The parts of a location: host, device and folder. Host and device have at most 31 characters

using pfaShortText = char16_t[32];

[[nodiscard]] int32_t pfa_put_host(pfa* file, const char16_t* host);
[[nodiscard]] int32_t pfa_put_host_a(pfa* file, const char* host);
[[nodiscard]] int32_t pfa_put_device(pfa* file, const char16_t* device);
[[nodiscard]] int32_t pfa_put_device_a(pfa* file, const char* device);
[[nodiscard]] int32_t pfa_set_dir_path_a(pfa* file, const char* path);

// PFA_E_NOT_VALID: the location has no host or device.
[[nodiscard]] int32_t pfa_get_host(pfa* file, pfaShortText& host);
[[nodiscard]] int32_t pfa_get_host_a(pfa* file, pfaNarrow& host);
[[nodiscard]] int32_t pfa_get_device(pfa* file, pfaShortText& device);
[[nodiscard]] int32_t pfa_get_device_a(pfa* file, pfaNarrow& device);

// ---- Splitting a record

struct pfaSplitName {
  char16_t name[80];
  char16_t ext[10];
  // The folder without the drive for the local disk; for other locations, the text of the whole
  // location.
  pfaText path;
  char16_t device[20];
  char16_t host[80];
  int32_t version;  // 0: none
};

[[nodiscard]] int32_t pfa_to_split_name(pfa* file, pfaSplitName* split);
[[nodiscard]] int32_t pfa_from_split_name(const pfaSplitName& split, pfa* file);

// ---- Splitting into narrow texts. If name or extension are too long for their fields, they are
// appended to the path

struct pfaNameTexts {
  char loc1[32], loc2[32], path[256], name[32], ext[4];
};

[[nodiscard]] int32_t pfa_split_to_strings(const pfa* file, pfaNameTexts* texts);
[[nodiscard]] int32_t pfa_put_from_strings(pfa* file, const char* loc1, const char* loc2,
                                           const char* path, const char* name, const char* ext);
