// Ending the process after an error that makes it impossible to continue.
#pragma once

#include <cstdint>

// Ends the current work after an error. If a caller has set a guard for failures
// (platform/win/except.h), execution continues there. Otherwise the process ends with status 2.
// Returns 0 if the process is already ending.
int btk_serious_internal_error();

// Sets how btk_serious_internal_error ends the process if no caller has set a guard for failures
// (platform/win/except.h). With a mode other than 0 it raises the signal SIGSEGV, which debuggers
// and the signal handler of the host application notice. With 0 it ends the process in the normal
// way.
void btk_set_serious_error_signal(int32_t mode);

// ---- Whether tests may crash: 2 no, 3 yes
//
// A setting for test programs, which can ask whether a test may crash; the toolkit itself doesn't
// use it. Until btk_set_allow_crash is called, the environment variable ALLOW_CRASH decides: ALWAYS
// means yes, any other value no. If it isn't set, tests may crash.

int32_t btk_get_allow_crash();

// Sets whether tests may crash (`mode` 3) or not (2), and returns the old setting. `lock` tells who
// may change it later: 0 means every call, 1 only calls that also have the `lock` 1.
int32_t btk_set_allow_crash(int32_t mode, int32_t lock);
int32_t btk_set_allow_crash_unlocked(int32_t mode);
