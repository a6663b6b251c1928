// Tracebacks: files that describe a crashed or hanging process, with the reason, the place and all
// threads.
//
// These functions don't catch crashes. The code that does so (platform/win/except.h) calls
// btk_traceback_exception, even from a signal handler. A copy of the process writes the file and
// gets only a few seconds, so that a lock that was held during the crash can't keep the process
// from ending. To find the source line of a frame, subtract the module's address from the frame's,
// and run `addr2line -e MODULE`.
#pragma once

#include <cstdarg>
#include <cstdint>
#include <cstdio>

#include "platform/win/except.h"

// Writes a traceback for a crash, but only the first one of a process; for later ones it prints a
// note on standard output. Returns 1 when the file was written. All arguments except `file` may be
// null; the last four are texts for the header.
int32_t btk_traceback_exception(const win::Failure* failure, const char* file, uint32_t thread,
                                const char* release, const char* productVersion,
                                const char* productTitle, const char* trail);

// Writes a traceback for an error that a routine reports. The arguments of the format are listed,
// too.
int32_t btk_traceback_report(const char* routine, const char* format, va_list arguments,
                             const char* file, uint32_t thread);

// Writes what each thread of a process is doing, usually because the process hangs. 0 means this
// process, and gives whole call stacks. For other processes only the innermost call of waiting
// threads is known. Can be called repeatedly.
int32_t btk_traceback_process(const char* file, uint32_t id, const char* datecode);

void btk_print_exception(FILE* stream, const win::Failure* failure, uint32_t thread);
void btk_print_report_args(FILE* stream, const char* routine, const char* format,
                           va_list arguments);

// Returns the call stack of the calling thread, one line per call. The caller frees it with
// btk_dealloc.
char* btk_stack_to_string();
