// Formatted output and input. A `w` in the name stands for a 16-bit format, and text where there is one.
// They answer the length of the whole text, and the number of values read.
//
// A format that the C library would read otherwise (16-bit text, paths, own sizes) is refused with -1
// and a line on standard error.
#pragma once

#include <cstdarg>
#include <cstddef>
#include <cstdio>

int btk_vprintf(const char* format, va_list arguments);
int btk_vwprintf(const char16_t* format, va_list arguments);
int btk_vfprintf(FILE* stream, const char* format, va_list arguments);
int btk_vfwprintf(FILE* stream, const char16_t* format, va_list arguments);
int btk_vsprintf(char* text, const char* format, va_list arguments);
int btk_vsnprintf(char* text, size_t room, const char* format, va_list arguments);
int btk_vswprintf(char16_t* text, size_t room, const char16_t* format, va_list arguments);

int btk_vscanf(const char* format, va_list arguments);
int btk_vwscanf(const char16_t* format, va_list arguments);
int btk_vfscanf(FILE* stream, const char* format, va_list arguments);
int btk_vfwscanf(FILE* stream, const char16_t* format, va_list arguments);
int btk_vsscanf(const char* text, const char* format, va_list arguments);
int btk_vswscanf(const char16_t* text, const char16_t* format, va_list arguments);
