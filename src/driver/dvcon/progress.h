// Reports during a job: to the parent process when there is one, and to the console and the log.
//
// Long loops call dvconProgressUpdate, which costs next to nothing until a report is due. A parent
// that hears nothing for its time-out takes the job for dead.
#pragma once

#include <cstdint>

void dvconProgressUpdate();
void dvconProgressPercent(int32_t done, int32_t total);

// Opens a progress line, "Loading top.asm : ", and chooses the time-out: DVF_STAGE_SHORT or
// DVF_STAGE_LONG (structure/dvf/driver_hooks.h), anything else switches the reports off.
void dvconStageReport(int32_t kind, const char* text);
void dvconProgressComplete();  // ends it with "COMPLETE"

void dvconMessageSend(const char* format, ...) __attribute__((format(printf, 1, 2)));

// The file that the job answers with, and that the log names once it is there: the first one that is
// given counts. Null forgets it.
void dvconOutputFileSet(const char* name);
