// Characters of web addresses and forms, one at a time: which of them travel as "%2f", there and back.
//
// Tests take characters of narrow and of 16-bit text alike. What isn't ASCII travels as the bytes of the narrow text.
#pragma once

#include "toolkit/text/ascii.h"

inline constexpr int BTK_ESCAPE_LENGTH = 3;

bool btk_escape_is_reserved(char16_t c);   // ; / ? : @ & = + $ ,
bool btk_escape_is_delimiter(char16_t c);  // < > # % "
bool btk_escape_is_unwise(char16_t c);     // { } | \ ^ [ ] `
bool btk_escape_is_unsafe(
    char16_t c);  // these two, blanks, control characters and all that isn't ASCII
bool btk_escape_is_needed(char16_t c);  // unsafe or reserved

// "%2f" for the low eight bits, needed or not.
template <class Unit>
void btk_percent_encode(char16_t c, Unit escape[BTK_ESCAPE_LENGTH]) {
  escape[0] = '%';
  escape[1] = btk_hex_digit(c >> 4);
  escape[2] = btk_hex_digit(c);
}
// The byte of "%2f", which must be one.
template <class Unit>
char btk_percent_decode(const Unit escape[BTK_ESCAPE_LENGTH]) {
  return static_cast<char>(btk_hex_value(escape[1]) << 4 | btk_hex_value(escape[2]));
}

// Characters written: 1 or 3 for a byte, up to 9 for a 16-bit character, and 0 for half of a pair.
int btk_escape(char c, char* text);
int btk_escape(char16_t c, char* text);
int btk_escape(char16_t c, char16_t* text);

// Reads "%2f" or one character; a '%' that begins no escape is itself. Answers how many were read. `count` becomes the
// number of bytes that they mean: 1, up to 4 for a 16-bit character or a whole pair, and 0 for half of one.
int btk_unescape(const char* text, char* bytes, int* count);
int btk_unescape(const char16_t* text, char* bytes, int* count);
