// What this build is called, and how releases, builds and types of machines are named.
//
// A date code orders builds in time: year, week and one digit, as 2019010. With a release in front it is a build
// number (release.h).
#pragma once

#include <cstdint>

// ---- This build

const char* version_text();  // "P-60-31", behind "Version " where stored accuracies aren't exact
const char* version_text_full();  // "Version P-60-31"
const char* build_id();
const char* build_datecode();         // "2019010"
const char* version_datecode_text();  // "3702019010", of release 37.0
int32_t machine_type_code();

struct btkVersionInfo {
  int32_t isFilled;
  int32_t parts[4];
  char tag[260];  // of the release, behind its first "_"
  char text[260];
};
int32_t get_version_info(btkVersionInfo* info);  // 1; the record may be null

// A code as people write it, in the usual form: "19010" is 2019010. "INVALID" for no date code. Valid until
// the thread's next call.
const char* btk_normal_datecode(const char* code);
int32_t datecode_week_valid(int32_t week);

// ---- Names

// Of the first build that isn't older than the date.
const char* datecode_release_name(int32_t dateCode);
const char* datecode_release_text(const char* dateCode);  // of this build without a code

const char* release_name_of_number(int32_t release);  // null for no release
int32_t release_number_of_name(const char* name);     // 0 for an unknown one
const char* newest_release_number_text();             // "36"
const char* machine_type_name(int32_t machineType);   // "" for an unknown one; or ALT_ZMT

// ---- Kept for a program: the texts stay its own

void vstamp_set(int32_t first, int32_t second, const char* text);
void vstamp_set_extra(const char* text);
int32_t vstamp_get_first();
int32_t vstamp_get_second();
const char* vstamp_get_text();
const char* vstamp_get_extra();
