// Compares, folds and divides names and texts that people write, in UTF-8.
//
// The functions below know the letters of all languages and don't depend on the locale. Keywords,
// settings and names of markup are ASCII, and have their functions in ascii.h.
#pragma once

#include <string>
#include <string_view>

namespace plat {

std::string Lowered(std::string_view utf8);  // Converts each letter to lower case, to be shown.

// Returns the same text for all texts that differ only in case. It isn't meant to be shown: Greek
// words don't end with the letter that belongs there.
std::string Folded(std::string_view utf8);

// Compares two texts without regard to case. Returns a negative number when `a` comes first, 0 when
// they are equal, else a positive number. Characters are ordered by their numbers in lower case.
int CompareInAnyCase(std::string_view a, std::string_view b);
inline bool IsSameInAnyCase(std::string_view a, std::string_view b) {
  return CompareInAnyCase(a, b) == 0;
}

// Compares the beginning of `text` with `start` like CompareInAnyCase, and removes it when they are
// equal. Its length may differ from that of `start`: some capitals have more bytes.
int TakeStartInAnyCase(std::string_view* text, std::string_view start);

// Joins letters with the marks behind them, in all languages: "e" and U+0301 become U+00E9. Older
// character sets and fonts only have the joined form.
std::string Composed(std::string_view utf8);

// Removes the first character of a text, and returns it with all its bytes.
std::string_view TakeCharacter(std::string_view* text);

}  // namespace plat
