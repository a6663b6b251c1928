// Warnings and numbered errors, and what a job's configuration makes of them.
//
// Each library has its own block of codes. dpgError returns -1 always, so a caller can fail with
// `return dpgError(11090, 1, "Failed to open [%s] for writing\n", name);`.
#pragma once

#include <cstdint>

enum dpgAbortAction : uint8_t { DPG_ABORT_NONE = 0, DPG_ABORT_EXIT = 1, DPG_ABORT_RESTART = 2 };

// Written by the structure model when a job starts, read and cleared by the driver between jobs.
struct dpgErrorPolicy {
  dpgAbortAction configuredAction = DPG_ABORT_NONE;  // what a code of the abort list asks for
  dpgAbortAction pendingAction = DPG_ABORT_NONE;     // what has been asked for in this job
  bool jobFailed = false;                            // a code of the fail list was reported
};
extern dpgErrorPolicy dpgErrors;

// Severity 1 is the usual one, greater numbers matter less. Returns -1.
int dpgError(int32_t code, int32_t severity, const char* format, ...)
    __attribute__((format(printf, 3, 4)));

// 0 when the warning level suppresses it, else 1.
int dpgWarning(int32_t level, const char* format, ...) __attribute__((format(printf, 2, 3)));

// Error 1000; returns -1.
int dpgErrorNullPointer(const char* function, int line);

// The last error, shown or not. The text is "" until the first one.
int32_t dpgErrorGetLastCode();
const char* dpgErrorGetLastText();
void dpgErrorClearLast();

// Shown since the last reset.
int32_t dpgErrorGetCount();
int32_t dpgWarningGetCount();
void dpgErrorCountsReset();

// Codes that fail the job, and codes that end or restart the process after it. A negative code
// empties the list.
void dpgErrorFailListAdd(int32_t code);
void dpgErrorAbortListAdd(int32_t code);
