// Names in separate fields, for callers that keep them so.
//
// A field that is too small is a failure: half a name is another file's.
#pragma once

#include "toolkit/files/names.h"

// ---- The parts of a location, by what they are. 31 units at most

using pfaShortText = char16_t[32];

[[nodiscard]] int32_t pfa_put_host(pfa* file, const char16_t* host);
[[nodiscard]] int32_t pfa_put_host_a(pfa* file, const char* host);
[[nodiscard]] int32_t pfa_put_device(pfa* file, const char16_t* device);
[[nodiscard]] int32_t pfa_put_device_a(pfa* file, const char* device);
[[nodiscard]] int32_t pfa_set_dir_path_a(pfa* file, const char* path);

// PFA_E_NOT_VALID: the location has no such part.
[[nodiscard]] int32_t pfa_get_host(pfa* file, pfaShortText& host);
[[nodiscard]] int32_t pfa_get_host_a(pfa* file, pfaNarrow& host);
[[nodiscard]] int32_t pfa_get_device(pfa* file, pfaShortText& device);
[[nodiscard]] int32_t pfa_get_device_a(pfa* file, pfaNarrow& device);

// ---- A record

struct pfaSplitName {
  char16_t name[80];
  char16_t ext[10];
  pfaText path;  // of the local disk without its drive, else the text of the whole location
  char16_t device[20];
  char16_t host[80];
  int32_t version;  // 0 none
};

[[nodiscard]] int32_t pfa_to_split_name(pfa* file, pfaSplitName* split);
[[nodiscard]] int32_t pfa_from_split_name(const pfaSplitName& split, pfa* file);

// ---- Texts. A name or extension that is too long for its own stands at the end of the path

struct pfaNameTexts {
  char loc1[32], loc2[32], path[256], name[32], ext[4];
};

[[nodiscard]] int32_t pfa_split_to_strings(const pfa* file, pfaNameTexts* texts);
[[nodiscard]] int32_t pfa_put_from_strings(pfa* file, const char* loc1, const char* loc2,
                                           const char* path, const char* name, const char* ext);
