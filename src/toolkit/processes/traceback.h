// Tracebacks: a file with the reason, the place and the threads of a process that crashed or hangs.
//
// Nothing here catches a crash: whoever does (platform/win/except.h) calls btk_traceback_exception, also from within
// the signal handler. The file is written by a copy of the process that gets a few seconds, so that a lock which the
// crash left behind can't hold up its end. `addr2line -e MODULE` finds the line of a frame: take the module's address
// from that of the frame.
#pragma once

#include <cstdarg>
#include <cstdint>
#include <cstdio>

#include "platform/win/except.h"

// One traceback for each process: later ones say on standard output that they were left out. 1 when it was written.
// All but the file may be null; the last four are texts for its header.
int32_t btk_traceback_exception(const win::Failure* failure, const char* file, uint32_t thread,
                                const char* release, const char* productVersion,
                                const char* productTitle, const char* trail);

// For an error that a routine reports, with the texts among the format's arguments.
int32_t btk_traceback_report(const char* routine, const char* format, va_list arguments,
                             const char* file, uint32_t thread);

// Of a process that doesn't answer, 0 for this one: what each of its threads does, and the calls that it is in. Of
// another process only the innermost call is known, and that of threads that wait. As often as one likes.
int32_t btk_traceback_process(const char* file, uint32_t id, const char* datecode);

void btk_print_exception(FILE* stream, const win::Failure* failure, uint32_t thread);
void btk_print_report_args(FILE* stream, const char* routine, const char* format,
                           va_list arguments);

// Where the calling thread is, a line for each call; for btk_dealloc.
char* btk_stack_to_string();
