// Starts the converter inside the host: registers its commands and its menu button, and runs the
// first job.
//
// If there is an argument file (KSTELTARNBATCHFILE), a macro is queued that calls the command
// "TARN2KS" as soon as the host is idle. The job loop (job.h) runs inside that command.
#pragma once

#include "host/interface/zem.h"

int dtarnAdapterInit();  // always returns 0

// Starts the driver, which supplies the jobs, and the libraries that every conversion needs.
// `programName` is the name that messages show.
void dtarnBannerInit(const char* programName);

// ---- Macros, which the host runs when it is idle. False after the report that it refuses them.

bool dtarnMacroReenter();  // continues with the next jobs
// Queues a macro that makes the host close its windows, erase all models and continue with the next
// jobs. A single macro does all this, because the host may run several macros in another order than
// that in which they were queued. Returns false after it has reported that the host refuses the
// macro.
bool dtarnMacroEraseAndReenter();
