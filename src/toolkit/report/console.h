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
// These functions return the length, or -1 when the file for redirected output can't be opened.

int stdout_printf(const char* format, ...);
int stderr_printf(FILE* stream, const char* format, ...);  // only btk_stderr() can be redirected

int msg_printf(const char* format, ...);  // to standard output; returns 0 for an invalid format

// Prints at most 1023 bytes. A null `stream` is standard error.
int msg_fprintf(FILE* stream, const char* format, ...);

// Like msg_fprintf, for portable file access, whose standard error isn't redirected. Returns a
// status of portable file access.
int msg_pfa_printf(pfa* stream, const char* format, ...);

// Prints "name:  message" as a line on standard output.
void print_routine_error(const char* routine, const char* message);

// ---- Lists of numbers, as "ids[1, 2, 3]"

int print_int_list(pfa* stream, const char* label, const int32_t* values, int32_t count);
// Prints a growing array like print_int_list. Null gives "ids<NULL>", and anything that isn't an
// array of 32-bit numbers "ids<INVALID>".
void print_int_xarray(pfa* stream, const char* label, const int32_t* array);
int format_int_list(char* text, const char* label, const int32_t* values, int32_t count);

// ---- Redirecting both outputs to files
//
// The names of the files, std.out and std.err, can only be changed before the first output.

void set_output_redirection(int32_t on);
void redirect_stdout(const char* name);  // also switches redirection on; null keeps the name
void redirect_stderr(const char* name);
