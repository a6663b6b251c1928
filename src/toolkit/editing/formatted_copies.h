// Formatted texts of any length in new blocks, which the caller frees with freemem. The formats are
// those of runtime/print.h. Only programs outside the repository use this header.
#pragma once

#include <cstdint>

char* str_printf_dup(const char* format, ...);  // returns null on failure
char16_t* wstr_printf_dup(const char* format, ...);
// Formats a text like printf and appends it to the text in `destination`, which must have enough
// room. Returns `destination`.
char* str_printf_cat(char* destination, const char* format, ...);

char* wstr_to_str_dup_nonempty(const char16_t* text);  // returns null for an empty text
