// Whether this library and the host that loads it fit: build numbers, and the marker functions that
// a library exports for each build it needs.
//
// A build number is release * 10,000,000 + date code (year, week, one digit): 362019010.
#pragma once

// The host's release and build texts, as in "36" and "2019010". Returns 1.
int set_host_release(const char* release, const char* build);
int host_build_number();

int own_build_number();
int set_own_build_number(int number);  // returns the number before

// 0 when this library may run in the host. -98 when it belongs to a newer release. -96 when the
// library `path` exports a marker "i_am_<build>_<suffix>" newer than the host, or can't be opened.
// `message` then gets two texts, one behind the other's end: "<release>|<name of the build>" and
// its date code.
int tk_uinit_VersionSkewCheck(const char* path, const char16_t* widePath, char16_t* message);
