// Reports of internal errors. They are switched off until an application asks for them; then the
// answer is 0 and nothing is printed.
#pragma once

int dbg_err_crash(const char* routine, const char* format, ...)
    __attribute__((format(printf, 2, 3)));
