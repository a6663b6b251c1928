// Checks whether this library is compatible with the host that loads it. The check uses build
// numbers, and marker functions that a library exports for each build that it needs.
//
// A build number is release * 10,000,000 + date code (year, week, one digit): 362019010.
#pragma once

// Sets the release and the build of the host application, as texts such as "36" and "2019010". Only
// 15 bytes of each are stored. Always returns 1.
int set_host_release(const char* release, const char* build);
int get_host_release(char release[16], char build[16]);  // always returns 1
// Calculates the build number of the host application, which host_build_number returns, from its
// release and build. Unlike set_host_release, doesn't store these two texts. Always returns 0.
int parse_host_release(const char* release, const char* build);
int host_build_number();

constexpr int two_or_zero(int number) { return number == 2 ? 0 : 2; }

int own_build_number();  // build number of this library
int own_build_number2();
int set_own_build_number(int number);  // returns the previous number

// Checks whether this library may run in the host application. Returns 0 if it may, and -98 if it
// belongs to a newer release than the host. Returns -96 if the library `path` can't be opened, or
// if it exports a marker function "i_am_<build>_<suffix>" whose build is newer than the host.
//
// On failure `message` gets two texts, each with a terminating zero: "<release>|<name of the
// build>" and the date code of the build.
int tk_uinit_VersionSkewCheck(const char* path, const char16_t* widePath, char16_t* message);
