// Formatted text of any length in a block of its own, for freemem. Formats: runtime/print.h.
#pragma once

#include <cstdint>

char* str_printf_dup(const char* format, ...);  // null when it can't be printed
char16_t* wstr_printf_dup(const char* format, ...);
char* str_printf_cat(char* destination, const char* format, ...);  // behind a text with room for it

char* wstr_to_str_dup_nonempty(const char16_t* text);  // null for an empty text
