// Warnings and numbered errors, and how they decide whether a job fails.
//
// Each library has its own range of codes, so a code leads to the folder that reports it:
//
//   1000 dpg    2000 dfu    3000 dreg   4000 dapp   6000 images   7000 mesh   8000 dnrb
//   9000 dgl   10000 drcp  11000 dvf, readers, writers   12000 ddpl  13000 dvcon  14000 dso
//   56000 converter
//
// dpgError always returns -1, so a function can fail with
// `return dpgError(11090, 1, "Failed to open [%s] for writing\n", name);`.
#pragma once

#include <cstdint>

enum dpgAbortAction : uint8_t { DPG_ABORT_NONE = 0, DPG_ABORT_EXIT = 1, DPG_ABORT_RESTART = 2 };

// Says what the errors of a job lead to. It is set from the job's settings when a job starts. The
// driver reads and resets it between jobs.
struct dpgErrorPolicy {
  dpgAbortAction configuredAction = DPG_ABORT_NONE;  // what happens after a code of the abort list
  dpgAbortAction pendingAction = DPG_ABORT_NONE;     // what must happen after this job
  bool jobFailed = false;  // a code of the fail list was reported, or a step threw an exception
};
extern dpgErrorPolicy dpgErrors;

// Reports an error and always returns -1. `severity` is usually 1; errors with greater numbers are
// less important.
int dpgError(int32_t code, int32_t severity, const char* format, ...)
    __attribute__((format(printf, 3, 4)));

// Prints a warning. Returns 1, or 0 when the warning isn't shown because its level is above the
// current warning level.
int dpgWarning(int32_t level, const char* format, ...) __attribute__((format(printf, 2, 3)));

// Reports error 1000 for a null pointer. Returns -1.
int dpgErrorNullPointer(const char* function, int line);

// Return the code and text of the last error, even if it wasn't shown. The text is "" before the
// first error.
int32_t dpgErrorGetLastCode();
const char* dpgErrorGetLastText();
void dpgErrorClearLast();

// Returns the text of the error that has made the job fail (dpgErrors.jobFailed), whatever was
// reported after it. Returns the text of the last error while the job hasn't failed.
const char* dpgErrorGetReason();

// Return how many errors and warnings were shown since dpgErrorCountsReset.
int32_t dpgErrorGetCount();
int32_t dpgWarningGetCount();
void dpgErrorCountsReset();

// Adds a code to the list of errors that make the job fail, or (dpgErrorAbortListAdd) to those that
// end or restart the process after the job. A negative code empties the list.
void dpgErrorFailListAdd(int32_t code);
void dpgErrorAbortListAdd(int32_t code);
