// Reports the progress of a job: to the parent process if there is one, and to the console and the
// log.
//
// Long loops call dvconProgressUpdate, which is very fast until the next report is due. If a parent
// process hears nothing within its time-out, it assumes that the job is dead.
#pragma once

#include <cstdint>

void dvconProgressUpdate();
void dvconProgressPercent(int32_t done, int32_t total);

// Starts a progress line, such as "Loading top.asm : ", and selects the time-out. `kind` is
// DVF_STAGE_SHORT or DVF_STAGE_LONG (structure/dvf/driver_hooks.h); any other value switches the
// reports off.
void dvconStageReport(int32_t kind, const char* text);
void dvconProgressComplete();  // ends the line with "COMPLETE"

void dvconMessageSend(const char* format, ...) __attribute__((format(printf, 1, 2)));

// Sets the main output file, which is the job's answer to the parent process and is printed in the
// log when it is complete. Only the first name counts, until null clears it.
void dvconOutputFileSet(const char* name);
