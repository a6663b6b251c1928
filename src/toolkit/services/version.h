// Name and version of this build, and the names of releases, builds and machine types.
//
// A date code such as 2019010 orders builds by time. It consists of the year, the week and one
// digit. With a release number in front it is a build number (release.h).
#pragma once

#include <cstdint>

// ---- This build

// Returns the version of this build: "P-60-31". If the host application provides the function
// "IsAccuracyStore" (named_functions.h) and this returns 0, the text also has the word "Version" in
// front: "Version P-60-31".
const char* version_text();
const char* version_text_full();  // "Version P-60-31"
const char* build_id();
const char* build_datecode();         // "2019010"
const char* version_datecode_text();  // "3702019010" for release 37.0
int32_t machine_type_code();

struct btkVersionInfo {
  int32_t isFilled;
  int32_t parts[4];
  char tag[260];  // the part of the release after the first "_"
  char text[260];
};
int32_t get_version_info(btkVersionInfo* info);  // returns 1; `info` may be null

// A date code tells when a build was made: year, week and a digit. Returns it in its usual form:
// for "19010", the result is "2019010". Returns "INVALID" if `code` isn't a date code. The text is
// valid until the thread's next call.
const char* btk_normal_datecode(const char* code);
int32_t datecode_week_valid(int32_t week);

// ---- Names

// Returns the name of the build with this date code, such as "6.0.0.0" for 2019000. A date code
// consists of the year, the week and a digit. If there is no such build, returns the name of the
// next newer one.
const char* datecode_release_name(int32_t dateCode);
// Returns the name of the build with this date code, such as "6.0.0.0" for "2019000". A date code
// consists of the year, the week and a digit. If `dateCode` is null or empty, returns the name of
// this build.
const char* datecode_release_text(const char* dateCode);

const char* release_name_of_number(int32_t release);  // null for an unknown number
int32_t release_number_of_name(const char* name);     // 0 for an unknown name
const char* newest_release_number_text();             // "36"
// Returns the name of a machine type, such as "x64_linux" for 37, or "" for an unknown number. If
// the environment variable ALT_ZMT is set, returns its value instead.
const char* machine_type_name(int32_t machineType);

// ---- Values that a program can store here. It keeps ownership of the texts

void vstamp_set(int32_t first, int32_t second, const char* text);
void vstamp_set_extra(const char* text);
int32_t vstamp_get_first();
int32_t vstamp_get_second();
const char* vstamp_get_text();
const char* vstamp_get_extra();
