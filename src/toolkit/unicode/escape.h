// Inside the library: escapes, which stand for characters that an encoding lacks. An escape is
// "=%%%", three letters for each UTF-16 unit, and "%=".
//
// Text that begins like an escape but isn't a valid one is ordinary text.
#pragma once

// The most UTF-16 units in an escape that can be read. This library writes one character into each
// escape.
inline constexpr int BTK_ESCAPE_UNITS = 24;
inline constexpr int BTK_ESCAPE_LENGTH = 3 * (BTK_ESCAPE_UNITS + 2);

// Writes an escape to `to`, which must have room for 3 * (count + 2) bytes, and returns its end.
char* escape_encode(char* to, const char16_t* units, int count);

// Returns the end of the escape that begins at `at`, or null if there is none. `isCut` is then true
// if it might become one with more text.
template <class Unit>  // char or char16_t
const Unit* escape_decode(const Unit* at, const Unit* end, char16_t units[BTK_ESCAPE_UNITS],
                          int* count, bool* isCut);
