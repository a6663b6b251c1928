// Starts the converter inside the host: registers its commands and its menu button, and runs the
// first job.
//
// If there is an argument file (KSTELTARNBATCHFILE), a macro is queued that calls the command
// "TARN2KS" as soon as the host is idle. The job loop (job.h) runs inside that command.
#pragma once

#include "host/interface/zem.h"

int dtarnAdapterInit();  // always returns 0

// Starts the conversion driver and the libraries that every conversion needs.
void dtarnBannerInit(const char* programName);

// ---- Macros, which the host runs when it is idle. False after the report that it refuses them.

bool dtarnMacroReenter();  // continues with the next jobs
// Closes the windows, erases all models and continues with the next jobs. This is a single macro
// because hosts run several macros in different orders.
bool dtarnMacroEraseAndReenter();
