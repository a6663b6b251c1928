// Lines for whoever reads the process's output.
//
// A format is the caller's own text, never a message from elsewhere: that is an argument of "%s". What a format may
// hold: runtime/print.h. Each call's text is written at once.
//
// Under a debugger, standard output goes where standard error does.
#pragma once

#include <cstdarg>
#include <cstdint>
#include <cstdio>

struct pfa;

// ---- Formatted text. The number of characters, -1 when the file for redirected output can't be opened

int stdout_printf(const char* format, ...);
int stderr_printf(FILE* stream, const char* format, ...);  // only btk_stderr() is redirected

int msg_printf(const char* format, ...);  // on standard output; 0 when nothing could be formatted

// At most 1023 bytes. Null is standard error.
int msg_fprintf(FILE* stream, const char* format, ...);

// The same for portable file access, whose standard error is never redirected. Answers its status.
int msg_pfa_printf(pfa* stream, const char* format, ...);

// "name:  message", a line on standard output.
void print_routine_error(const char* routine, const char* message);

// ---- "ids[1, 2, 3]"

int print_int_list(pfa* stream, const char* label, const int32_t* values,
                   int32_t count);  // a line
// The same of a growing array: "ids<NULL>", and "ids<INVALID>" for what is no array of 32-bit numbers.
void print_int_xarray(pfa* stream, const char* label, const int32_t* array);
int format_int_list(char* text, const char* label, const int32_t* values, int32_t count);

// ---- Both outputs into files: std.out and std.err, unless they get other names before the first text

void set_output_redirection(int32_t on);
void redirect_stdout(const char* name);  // also switches it on; null keeps the name
void redirect_stderr(const char* name);
