// Tests and conversions of single ASCII characters in narrow or 16-bit text, independent of the
// locale. Functions for upper and lower case are in platform/plat/ascii.h.
#pragma once

constexpr bool btk_is_ascii(char16_t c) { return c < 128; }
constexpr bool btk_is_digit(char16_t c) { return c >= '0' && c <= '9'; }
// Returns true for blanks, tabs, line ends and form feeds.
constexpr bool btk_is_space(char16_t c) { return c == ' ' || (c >= '\t' && c <= '\r'); }

constexpr bool btk_is_hex_digit(char16_t c) {
  return btk_is_digit(c) || (c >= 'a' && c <= 'f') || (c >= 'A' && c <= 'F');
}
constexpr char btk_hex_digit(int value) { return "0123456789abcdef"[value & 15]; }
constexpr int btk_hex_value(char16_t digit) {  // `digit` must be a hexadecimal digit
  return btk_is_digit(digit) ? digit - '0' : (digit | 0x20) - 'a' + 10;
}
