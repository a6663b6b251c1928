// Inside the library: a character that an encoding lacks goes into its text as an escape: "=%%%", three letters
// for each unit of UTF-16, "%=".
//
// What merely begins like one is ordinary text.
#pragma once

inline constexpr int BTK_ESCAPE_UNITS =
    24;  // that one is read with; writers put one character into each
inline constexpr int BTK_ESCAPE_LENGTH = 3 * (BTK_ESCAPE_UNITS + 2);

// `to` has room for 3 * (count + 2) bytes. Returns behind the escape.
char* escape_encode(char* to, const char16_t* units, int count);

// Returns behind the escape that begins at `at`, or null when none does; `isCut` then says whether one might, if
// the text went on.
template <class Unit>  // char or char16_t
const Unit* escape_decode(const Unit* at, const Unit* end, char16_t units[BTK_ESCAPE_UNITS],
                          int* count, bool* isCut);
