// The end of the process, and the C library's clock.
#pragma once

#include <cstdint>

// Runs what is registered for the end, then the host's exit hook (hooks.h), and ends the process. Where
// ZEM_EXPECTED_EXIT_STATUS says `status`, it ends with 0. It comes back when something fails on the way. While
// one thread does it, others wait, and end when that takes long: they may be waited for.
void btk_exit(int32_t status);

int64_t btk_time64(int64_t* now);  // seconds since 1970, also stored unless null

// "Thu Dec 24 09:30:00 2026\n", local time, until this thread's next call. Null with EINVAL without a time from
// 1970 on.
const char* btk_ctime64(const int64_t* time);

// Inside the library: the last step, with the host's exit hook.
[[noreturn]] void btkEndProcess(int32_t status);
