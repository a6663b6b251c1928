// Printing to standard output and standard error.
//
// A format must be written in the program: pass a message from elsewhere as an argument for "%s".
// Formats are described in runtime/print.h. Each call writes its text immediately.
//
// Under a debugger, standard output is written to standard error.
#pragma once

#include <cstdarg>
#include <cstdint>
#include <cstdio>

struct pfa;

// ---- Formatted text
//
// The following two functions print a text and return its length. They return -1 when output is
// redirected and the file can't be opened.

int stdout_printf(const char* format, ...);
int stderr_printf(FILE* stream, const char* format, ...);  // only btk_stderr() can be redirected

int msg_printf(const char* format, ...);  // to standard output; returns 0 for an invalid format

// Prints at most 1023 bytes of a text to a stream, or to standard error if `stream` is null.
// Returns the number of bytes, or -1 on failure.
int msg_fprintf(FILE* stream, const char* format, ...);

// Prints at most 1023 bytes of a text to a stream of portable file access (files/pfa.h), or to its
// standard error if `stream` is null. Returns a status of portable file access. Text for that
// standard error isn't redirected to a file.
int msg_pfa_printf(pfa* stream, const char* format, ...);

// Prints "name:  message" as a line on standard output.
void print_routine_error(const char* routine, const char* message);

// ---- Lists of numbers, as "ids[1, 2, 3]"

int print_int_list(pfa* stream, const char* label, const int32_t* values, int32_t count);
// Prints the numbers of a growing array (memory/array.h) as "ids[1, 2, 3]", where `label` is "ids".
// For null, prints "ids<NULL>"; for anything that isn't an array of 32-bit numbers, "ids<INVALID>".
void print_int_xarray(pfa* stream, const char* label, const int32_t* array);
int format_int_list(char* text, const char* label, const int32_t* values, int32_t count);

// ---- Redirecting both outputs to files
//
// Redirected output goes to the files std.out and std.err. The functions below can only change
// these names before the first output. Both outputs may go to the same file.

void set_output_redirection(int32_t on);
void redirect_stdout(const char* name);  // also switches redirection on; null keeps the name
void redirect_stderr(const char* name);
