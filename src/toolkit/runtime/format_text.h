// Formatted text for everyday use: output without a buffer of one's own, and input from texts and lines. The
// formats are those of print.h and scan.h.
#pragma once

#include <cstdarg>
#include <cstdint>
#include <cstdio>

// ---- Output. msg_printf, for standard output, is in report/console.h.

// The whole text goes to `to`, which has room for it. With null it stays until this thread has formatted ten
// more.
char* str_printf_alloc(char* to, const char* format, ...);
char* str_vprintf_alloc(char* to, const char* format, va_list arguments);

int str_fprintf(FILE* stream, const char* format,
                ...);                               // the text's length, 0 when it isn't written
int str_fputs_len(const char* text, FILE* stream);  // the same, or -1

int wstr_sprintf(char16_t* to, const char* format, ...);
const char16_t* int_to_wstr_static(int number);  // until this thread's next call

// Into an array of 16-bit units, which is made when `*to` is null. Knows only %ws, %wc, %s, %c and %d, without
// width or flags, and no %%: others are reported and leave nothing. The length.
int zem_wprintf_xar(char16_t** to, const char16_t* format, ...);

// ---- Input: the values stored, -1 when the text ends before the first

int str_sscanf(const char* text, const char* format, ...);
int str_vsscanf(const char* text, const char* format, va_list arguments);
int str_vsscanf_ex(const char* text, uint32_t* consumed, const char* format, va_list arguments);
int wstr_sscanf(const char16_t* text, const char* format, ...);

// One line; of a longer one its first 511 bytes, and the rest is the next line.
int str_fscanf_line(FILE* stream, const char* format, ...);
int str_scanf_line(const char* format, ...);
