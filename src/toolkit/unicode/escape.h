// Inside the library: escapes, which stand for characters that an encoding lacks. An escape
// consists of "=%%%", three letters for each UTF-16 unit of the character, and "%=".
//
// Text that begins like an escape but isn't a valid one is ordinary text.
#pragma once

// An escape that is read may contain up to this number of UTF-16 units. This library writes a
// separate escape for each character.
inline constexpr int BTK_ESCAPE_UNITS = 24;
inline constexpr int BTK_ESCAPE_LENGTH = 3 * (BTK_ESCAPE_UNITS + 2);

// Writes `count` UTF-16 units as an escape, a text such as "=%%%...%=" that stands for characters
// which an encoding lacks. Returns the end of the escape. `to` must have room for 3 * (count + 2)
// bytes.
char* escape_encode(char* to, const char16_t* units, int count);

// Reads an escape, a text such as "=%%%...%=" that stands for characters which an encoding lacks.
// Stores the UTF-16 units of these characters and returns the end of the escape. Returns null if
// there is no escape at `at`. In that case `isCut` tells whether the text might become one if it
// were longer.
template <class Unit>  // char or char16_t
const Unit* escape_decode(const Unit* at, const Unit* end, char16_t units[BTK_ESCAPE_UNITS],
                          int* count, bool* isCut);
