// The end after an error that leaves no way on.
#pragma once

#include <cstdint>

// To whoever guards the work (platform/win/except.h), else through exit_sequence.h with status 2. It comes back, with
// 0, when the process is ending already: the end goes on.
int btk_serious_internal_error();

// With a mode other than 0, SIGSEGV takes the place of the orderly end, for debuggers and the host's own handler.
void btk_set_serious_error_signal(int32_t mode);

// ---- Whether tests may crash: 2 no, 3 yes. ALLOW_CRASH says so, unless somebody has set it before: anything but
// ALWAYS is 2

int32_t btk_get_allow_crash();

// The mode before. What was set with `lock` 1 changes only by another such call.
int32_t btk_set_allow_crash(int32_t mode, int32_t lock);
int32_t btk_set_allow_crash_unlocked(int32_t mode);
