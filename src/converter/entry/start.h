// The adapter's own start inside the host: its commands, its menu button, and the first job.
//
// A run with an argument file (KSTELTARNBATCHFILE) leaves a macro that calls the command "TARN2KS"
// as soon as the host is idle; the job loop (job.h) runs inside that command.
#pragma once

#include "host/interface/zem.h"

int dtarnAdapterInit();  // 0 always

// Starts the conversion driver and the libraries that every conversion needs.
void dtarnBannerInit(const char* programName);

// ---- Macros, run by the host when it is idle. False when it refuses (reported).

bool dtarnMacroReenter();  // the next jobs
// First closes the windows and erases the models. One macro does it all: hosts differ in the order in
// which they run several.
bool dtarnMacroEraseAndReenter();
