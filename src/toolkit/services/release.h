// Whether this library and the host that loads it fit: build numbers, and the marker functions that
// a library exports for each build it needs.
//
// A build number is release * 10,000,000 + date code (year, week, one digit): 362019010.
#pragma once

// The host's release and build texts, as in "36" and "2019010"; 15 bytes of each are kept. Returns 1.
int set_host_release(const char* release, const char* build);
int get_host_release(char release[16], char build[16]);          // 1
int parse_host_release(const char* release, const char* build);  // the number alone; 0
int host_build_number();

constexpr int two_or_zero(int number) { return number == 2 ? 0 : 2; }

int own_build_number();  // of this library
int own_build_number2();
int set_own_build_number(int number);  // returns the number before

// 0 when this library may run in the host. -98 when it belongs to a newer release. -96 when the
// library `path` exports a marker "i_am_<build>_<suffix>" newer than the host, or can't be opened.
// `message` then gets two texts, one behind the other's end: "<release>|<name of the build>" and
// its date code.
int tk_uinit_VersionSkewCheck(const char* path, const char16_t* widePath, char16_t* message);
