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

// Writes a file that describes a crash. This is only done for the first crash of a process; for
// later ones a note is printed on standard output. Returns 1 when the file was written. All
// arguments except `file` may be null; the last four are texts for the head of the file.
int32_t btk_traceback_exception(const win::Failure* failure, const char* file, uint32_t thread,
                                const char* release, const char* productVersion,
                                const char* productTitle, const char* trail);

// Writes a file that describes the process when a function reports an error. `routine` is the name
// of that function; `format` and `arguments` are its error message, which is written to the file.
// Returns 1 when the file was written, else 0.
int32_t btk_traceback_report(const char* routine, const char* format, va_list arguments,
                             const char* file, uint32_t thread);

// Writes a file that tells what each thread of a process is doing, usually because the process
// hangs. Returns 1 when the file was written, else 0. An `id` of 0 means this process, for which
// the file contains whole call stacks. For other processes, only the innermost call of waiting
// threads is known. Can be called repeatedly.
int32_t btk_traceback_process(const char* file, uint32_t id, const char* datecode);

void btk_print_exception(FILE* stream, const win::Failure* failure, uint32_t thread);
void btk_print_report_args(FILE* stream, const char* routine, const char* format,
                           va_list arguments);

// Returns the call stack of the calling thread, one line per call. The caller frees it with
// btk_dealloc.
char* btk_stack_to_string();
