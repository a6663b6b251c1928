// Inside the library: recorded versions of the functions for processes. A replay affects no process
// except its own.
#pragma once

#include <string>

#include "toolkit/runtime/process_functions.h"

extern const btkProcessFunctions btkSbProcessFunctions;

// These functions do the same as those of platform/win, for a process that was opened with
// Process_Open or started with Process_Create.
bool btkSbTerminateProcess(win::Handle process, uint32_t code);
bool btkSbGetExitCodeProcess(win::Handle process, uint32_t* code);
// Returns what `ask` returns for the process, such as win::GetProcessImage. `call` is the name of the
// call in a recording.
std::string btkSbProcessText(const char* call, win::Handle process,
                             std::string (*ask)(win::Handle process));
