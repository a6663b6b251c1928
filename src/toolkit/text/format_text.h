// Formatted output into texts that the caller needn't allocate, and formatted input from texts and
// lines. The formats are described in runtime/print.h and runtime/scan.h.
#pragma once

#include <cstdarg>
#include <cstdint>
#include <cstdio>

// ---- Output. msg_printf, which prints to standard output, is in report/console.h

// Formats a text and returns its address. If `to` isn't null, the text is written there, and `to`
// must be large enough. Otherwise the text is in a buffer that is valid until this thread has
// formatted ten more texts.
char* str_printf_alloc(char* to, const char* format, ...);
char* str_vprintf_alloc(char* to, const char* format, va_list arguments);

// Prints to a stream. Returns the length of the text, or 0 on failure.
int str_fprintf(FILE* stream, const char* format, ...);
int str_fputs_len(const char* text, FILE* stream);  // returns the text's length, or -1 on failure

int wstr_sprintf(char16_t* to, const char* format, ...);
const char16_t* int_to_wstr_static(int number);  // valid until this thread's next call

// Formats a text into an array of 16-bit units (memory/array.h), which is created if `*to` is null.
// Returns the length. Only %ws, %wc, %s, %c and %d are known, without width, flags or %%. Anything
// else is reported and left out.
int zem_wprintf_xar(char16_t** to, const char16_t* format, ...);

// ---- Input
//
// The functions below read values from a text or a line, as sscanf does. They return the number of
// stored values, or -1 when the text ends before the first one.

int str_sscanf(const char* text, const char* format, ...);
int str_vsscanf(const char* text, const char* format, va_list arguments);
int str_vsscanf_ex(const char* text, uint32_t* consumed, const char* format, va_list arguments);
int wstr_sscanf(const char16_t* text, const char* format, ...);

// Reads values from one line of a stream. Returns the number of stored values, or -1 at the end of
// the stream. If the line is longer than 511 bytes, the rest is read by the next call.
int str_fscanf_line(FILE* stream, const char* format, ...);
int str_scanf_line(const char* format, ...);
