// Inside the library: recorded versions of the functions for processes. A replay affects no process
// except its own.
#pragma once

#include <string>

#include "toolkit/runtime/process_functions.h"

extern const btkProcessFunctions btkSbProcessFunctions;

// End a process and get its exit code, like the functions of platform/win without "btkSb" in their
// names, but recorded.
bool btkSbTerminateProcess(win::Handle process, uint32_t code);
bool btkSbGetExitCodeProcess(win::Handle process, uint32_t* code);
// Returns a text about a process, which it gets by calling `ask`, for example
// win::GetProcessImage. `call` is the name of this call in a recording.
std::string btkSbProcessText(const char* call, win::Handle process,
                             std::string (*ask)(win::Handle process));
