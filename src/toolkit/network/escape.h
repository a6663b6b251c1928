// Escapes of single characters in web addresses and forms: '/' is sent as "%2f".
//
// The functions that test a character take 8-bit and 16-bit characters. Characters that aren't
// ASCII are sent as the bytes that they have in 8-bit text.
#pragma once

#include "toolkit/unicode/ascii.h"

inline constexpr int BTK_ESCAPE_LENGTH = 3;

bool btk_escape_is_reserved(char16_t c);   // ; / ? : @ & = + $ ,
bool btk_escape_is_delimiter(char16_t c);  // < > # % "
bool btk_escape_is_unwise(char16_t c);     // { } | \ ^ [ ] `
// Returns true for characters that must not stand in an address as they are: blanks, control
// characters, all that aren't ASCII, and the punctuation < > # % " { } | \ ^ [ ] `.
bool btk_escape_is_unsafe(char16_t c);
bool btk_escape_is_needed(char16_t c);  // unsafe or reserved

// Writes an escape such as "%2f" for the low eight bits of `c`, whether `c` needs one or not.
template <class Unit>
void btk_percent_encode(char16_t c, Unit escape[BTK_ESCAPE_LENGTH]) {
  escape[0] = '%';
  escape[1] = btk_hex_digit(c >> 4);
  escape[2] = btk_hex_digit(c);
}
// Returns the byte of an escape such as "%2f", which the caller must have checked.
template <class Unit>
char btk_percent_decode(const Unit escape[BTK_ESCAPE_LENGTH]) {
  return static_cast<char>(btk_hex_value(escape[1]) << 4 | btk_hex_value(escape[2]));
}

// The three functions below write a character, as an escape if necessary, and return the number of
// characters written. That is 1 or 3 for a byte, up to 9 for a 16-bit character, and 0 for half of
// a surrogate pair.
int btk_escape(char c, char* text);
int btk_escape(char16_t c, char* text);
int btk_escape(char16_t c, char16_t* text);

// Both functions read an escape such as "%2f", or else a single character, and return how many
// characters they read. A '%' that doesn't begin an escape stands for itself. `count` becomes the
// number of bytes written: 1, up to 4 for a 16-bit character or a surrogate pair, 0 for half of a
// pair.
int btk_unescape(const char* text, char* bytes, int* count);
int btk_unescape(const char16_t* text, char* bytes, int* count);
