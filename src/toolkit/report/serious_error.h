// Ending the process after an error that makes it impossible to continue.
#pragma once

#include <cstdint>

// Raises a failure for the guard of the current work (platform/win/except.h). Without a guard, ends
// the process with status 2 (exit_sequence.h). Returns 0 if the process is already ending.
int btk_serious_internal_error();

// With a mode other than 0, SIGSEGV is raised instead of ending the process in the normal way, for
// debuggers and the host's signal handler.
void btk_set_serious_error_signal(int32_t mode);

// ---- Whether tests may crash: 2 no, 3 yes
//
// If nobody has set this before, the environment variable ALLOW_CRASH decides: ALWAYS or an unset
// variable mean yes, any other value no.

int32_t btk_get_allow_crash();

// Returns the old mode. After a call with `lock` 1, only another such call can change the mode.
int32_t btk_set_allow_crash(int32_t mode, int32_t lock);
int32_t btk_set_allow_crash_unlocked(int32_t mode);
