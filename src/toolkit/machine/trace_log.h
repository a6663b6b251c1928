// The file that tells where the toolkit crashed: its name, its header, and faults to try it with.
//
//   SetTraceName("run7", 0);  // a crash in one of its threads leaves "traceback_run7.log" in the current folder
//
// The first module that is loaded has the hook for that from the start (core/hooks.h).
// ZOK_TRACELOG_OPT=1 puts the time into the name.
#pragma once

#include <cstdint>
#include <cstdio>

#include "toolkit/strings/string.h"

// ---- The file

void SetTraceName(const char* name, int32_t hasTime);  // null keeps the name, 0 the choice of time
btkString TracePath();                                 // found once
btkString RefreshTracePath();                          // found again

void InstallTraceHook();  // again, if it was another one, in the first module. Finds the path
void TraceThread(void* exception);

// ---- Its header. What is null isn't there, or has the default that was set

void WriteTraceHeader(FILE* stream, const char* buildTime, const char* kind, const char* datecode,
                      const char* machineType, const char* processId, const char* release,
                      const char* productVersion, const char* productTitle, const char* trail);

// Texts of at most 31 bytes: longer ones are cut.
void SetTraceHeaderDefaults(const char* datecode, const char* machineType, const char* processId);
void SetLoggerExitStatus(const char* status);
void SetTraceHeaderHook(void (*hook)());  // called in the middle of the header

// ---- Faults on request

enum btkTestFault : int32_t {
  BTK_FAULT_NULL = 0,  // writes there
  BTK_FAULT_EXCEPTION = 1,
  BTK_FAULT_ABORT = 2,  // the toolkit's
  BTK_FAULT_HANG = 3,
  BTK_FAULT_MEMORY = 4,  // takes 256 MB, and then fails as without memory
  BTK_FAULT_C_ABORT = 5,
  BTK_FAULT_STACK = 6,
};
void btk_dbg_test_exceptions_this_thread(int32_t fault);

enum btkTestPlace : int32_t { BTK_FAULT_HERE = 0, BTK_FAULT_IN_A_THREAD = 1 };
void btkDbgTestExceptions(int32_t place, int32_t fault);
