// Compares texts with simple patterns. File names in any case: MatchName in find.h.
#pragma once

#include <cstddef>
#include <functional>
#include <string_view>

namespace plat {

// Returns true for the second and later units of a character in UTF-8 or UTF-16.
constexpr bool IsInsideCharacter(char unit) { return (unit & 0xC0) == 0x80; }
constexpr bool IsInsideCharacter(char16_t unit) { return (unit & 0xFC00) == 0xDC00; }

// Returns true if the whole text matches the pattern: '*' stands for any number of characters, even
// none, and `one` for one character; if `one` is '*', only stars are special. `isSame` compares an
// element of the pattern (a byte of UTF-8 or a char16_t of UTF-16) with one of the text.
template <class Unit, class IsSame = std::equal_to<Unit>>
bool MatchWildcards(std::basic_string_view<Unit> pattern, std::basic_string_view<Unit> text,
                    IsSame isSame = {}, char one = '?') {
  constexpr size_t kNone = std::basic_string_view<Unit>::npos;
  // After a mismatch, the last '*' stands for one more element of the text, and the comparison goes
  // on behind it. Earlier '*' never need to be tried again.
  size_t p = 0, t = 0;
  size_t behindStar = kNone, taken = 0;
  while (t < text.size()) {
    if (p < pattern.size() && pattern[p] == '*') {
      behindStar = ++p;
      taken = t;
    } else if (p < pattern.size() && pattern[p] == one) {
      p++;
      do t++;
      while (t < text.size() && IsInsideCharacter(text[t]));
    } else if (p < pattern.size() && isSame(pattern[p], text[t])) {
      p++;
      t++;
    } else if (behindStar != kNone) {
      p = behindStar;
      t = ++taken;
    } else {
      return false;
    }
  }
  return pattern.find_first_not_of('*', p) == kNone;
}

}  // namespace plat
