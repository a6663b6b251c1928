/*
 * Formats a text of any length with BTK_FORMATTED, which provides `text` or nothing on failure,
 * and then copies it to a new block or appends it. A failure gives null for the new blocks, while
 * appending leaves the destination as it was.
 */
#include "toolkit/editing/formatted_copies.h"

#include <cstdarg>
#include <cstring>

#include "toolkit/report/formatted.h"
#include "toolkit/text/convert.h"
#include "toolkit/text/copies.h"

char* str_printf_dup(const char* format, ...) {
  BTK_FORMATTED(text);
  return text ? str_dup(text->c_str()) : nullptr;
}

char16_t* wstr_printf_dup(const char* format, ...) {
  BTK_FORMATTED(text);
  return text ? str_to_wstr_dup(text->c_str()) : nullptr;
}

char* str_printf_cat(char* destination, const char* format, ...) {
  BTK_FORMATTED(text);
  return strcat(destination, text.value_or("").c_str());
}

char* wstr_to_str_dup_nonempty(const char16_t* text) {
  return *text ? wstr_to_str_dup(text) : nullptr;
}
