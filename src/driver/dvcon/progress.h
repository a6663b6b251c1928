// Reports the progress of a job: to the parent process if there is one, and to the console and the
// log.
//
// Long loops call dvconProgressUpdate, which is very fast until the next report is due. If a parent
// process hears nothing within its time-out, it assumes that the job is dead.
#pragma once

#include <cstdint>

void dvconProgressUpdate();
void dvconProgressPercent(int32_t done, int32_t total);

// Starts a progress line, such as "Loading top.asm : ". `kind` tells how long the parent process
// may have to wait for the next sign of life: DVF_STAGE_SHORT or DVF_STAGE_LONG
// (structure/dvf/driver_hooks.h). With any other value, it gets no reports.
void dvconStageReport(int32_t kind, const char* text);
void dvconProgressComplete();  // ends the line with "COMPLETE"

void dvconMessageSend(const char* format, ...) __attribute__((format(printf, 1, 2)));

// Stores the name of the job's main output file. It is the answer to the parent process, and is
// printed in the log when the job is complete. Only the first name in a job counts, unless null
// clears it in between.
void dvconOutputFileSet(const char* name);
