// Ending the process, and time functions of the C library.
#pragma once

#include <cstdint>

// Ends the process after running the registered clean-ups and the exit hook of the host application
// (hooks.h). If the environment variable ZEM_EXPECTED_EXIT_STATUS contains `status`, the process
// ends with 0. Returns only when all attempts to end the process fail.
//
// Only one thread can end the process. Other threads that call btk_exit wait for it; after a while
// they end themselves, since a clean-up may be waiting for them.
void btk_exit(int32_t status);

int64_t btk_time64(int64_t* now);  // returns seconds since 1970 and stores them unless null

// Returns local time as "Thu Dec 24 09:30:00 2026\n". The text is valid until this thread's next
// call. For null or a time before 1970, returns null and sets errno to EINVAL.
const char* btk_ctime64(const int64_t* time);

// Inside the library: the last step of btk_exit, which calls the exit hook of the host application.
[[noreturn]] void btkEndProcess(int32_t status);
