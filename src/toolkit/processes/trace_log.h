// The file that describes a crash of the toolkit: its name and header, and functions that cause a
// crash for testing.
//
//   SetTraceName("run7", 0);  // a crash then writes "traceback_run7.log" to the current folder
//
// The first module that is loaded installs the hook for crashes at its start (core/hooks.h).
// ZOK_TRACELOG_OPT=1 adds the time to the name.
#pragma once

#include <cstdint>
#include <cstdio>

#include "toolkit/strings/string.h"

// ---- The file

// Sets the name of the file that is written after a crash to traceback_NAME.log; null keeps the old
// name. If `hasTime` is 1, the file's name also contains the time; 0 doesn't change that setting.
void SetTraceName(const char* name, int32_t hasTime);
btkString TracePath();         // determined once and then remembered
btkString RefreshTracePath();  // determines the path again

// After a crash, a function writes a file that describes it. Installs that function, in case
// another one has replaced it, and determines the path of the file. Only the first library in the
// process that contains the toolkit (core/root.h) can install it.
void InstallTraceHook();
void TraceThread(void* exception);  // the hook: writes the calling thread's traceback to the file

// ---- The file's header
//
// WriteTraceHeader writes the first lines of the file that describes a crash. Each of its texts
// gives a line, such as "The datecode is: ...". For a null text it uses the one that
// SetTraceHeaderDefaults has set. If there is none, it leaves the line out.

void WriteTraceHeader(FILE* stream, const char* buildTime, const char* kind, const char* datecode,
                      const char* machineType, const char* processId, const char* release,
                      const char* productVersion, const char* productTitle, const char* trail);

// WriteTraceHeader writes the first lines of the file that describes a crash. Sets the texts that
// it uses when these arguments are null. Only the first 31 bytes of each are stored.
void SetTraceHeaderDefaults(const char* datecode, const char* machineType, const char* processId);
void SetLoggerExitStatus(const char* status);
void SetTraceHeaderHook(void (*hook)());  // the hook is called while the header is written

// ---- Causing a crash on purpose

enum btkTestFault : int32_t {
  BTK_FAULT_NULL = 0,  // writes to a null pointer
  BTK_FAULT_EXCEPTION = 1,
  BTK_FAULT_ABORT = 2,  // aborts through the toolkit
  BTK_FAULT_HANG = 3,
  BTK_FAULT_MEMORY = 4,  // allocates 256 MB and then fails as if out of memory
  BTK_FAULT_C_ABORT = 5,
  BTK_FAULT_STACK = 6,
};
void btk_dbg_test_exceptions_this_thread(int32_t fault);

enum btkTestPlace : int32_t { BTK_FAULT_HERE = 0, BTK_FAULT_IN_A_THREAD = 1 };
void btkDbgTestExceptions(int32_t place, int32_t fault);
