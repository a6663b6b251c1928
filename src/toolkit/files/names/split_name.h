// File names split into separate fields, for callers that store them like that. Only programs
// outside the repository use this header.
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

// The four functions below get the names of the file's computer and drive. They return
// PFA_E_NOT_VALID if the location has no such part.
[[nodiscard]] int32_t pfa_get_host(pfa* file, pfaShortText& host);
[[nodiscard]] int32_t pfa_get_host_a(pfa* file, pfaNarrow& host);
[[nodiscard]] int32_t pfa_get_device(pfa* file, pfaShortText& device);
[[nodiscard]] int32_t pfa_get_device_a(pfa* file, pfaNarrow& device);

// ---- Splitting a record

struct pfaSplitName {
  char16_t name[80];  // for a folder, name and extension are empty
  char16_t ext[10];
  // For a file on the local disk, its folder without the drive. For other locations, everything
  // that says where the file is.
  pfaText path;
  char16_t device[20];
  char16_t host[80];
  int32_t version;  // 0: none
};

// Fails for a name with a version that is a text, such as bolt.prt|B.2, which has no field.
[[nodiscard]] int32_t pfa_to_split_name(pfa* file, pfaSplitName* split);
[[nodiscard]] int32_t pfa_from_split_name(const pfaSplitName& split, pfa* file);

// ---- Splitting into narrow texts

// The parts of a name as texts of type char. If the name or the extension is too long for its
// field, it is appended to the path.
struct pfaNameTexts {
  char loc1[32], loc2[32], path[256], name[32], ext[4];
};

[[nodiscard]] int32_t pfa_split_to_strings(const pfa* file, pfaNameTexts* texts);
[[nodiscard]] int32_t pfa_put_from_strings(pfa* file, const char* loc1, const char* loc2,
                                           const char* path, const char* name, const char* ext);
