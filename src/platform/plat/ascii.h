// Comparing and converting ASCII letters, independent of the locale.
//
// The functions of the C library follow the locale. In a Turkish one "i" isn't the small letter of
// "I", so strcasecmp doesn't find names that were written in another case.
#pragma once

#include <algorithm>
#include <string_view>

namespace plat {

constexpr bool IsDigit(char c) { return c >= '0' && c <= '9'; }
constexpr bool IsLetter(char c) { return (c >= 'a' && c <= 'z') || (c >= 'A' && c <= 'Z'); }
constexpr char ToUpper(char c) { return c >= 'a' && c <= 'z' ? static_cast<char>(c - 0x20) : c; }
constexpr char ToLower(char c) { return c >= 'A' && c <= 'Z' ? static_cast<char>(c + 0x20) : c; }

// Compares two texts without regard to case. Returns a negative number when `a` comes first, 0 when
// they are equal, else a positive number. Letters are compared as small letters, all other
// characters by their byte value.
constexpr int CompareIgnoringCase(std::string_view a, std::string_view b) {
  const size_t length = std::min(a.size(), b.size());
  for (size_t i = 0; i < length; i++) {
    if (a[i] == b[i]) continue;
    const int order =
        static_cast<unsigned char>(ToLower(a[i])) - static_cast<unsigned char>(ToLower(b[i]));
    if (order != 0) return order;
  }
  return a.size() < b.size() ? -1 : a.size() > b.size();
}
constexpr bool IsSameIgnoringCase(std::string_view a, std::string_view b) {
  return a.size() == b.size() && CompareIgnoringCase(a, b) == 0;
}
constexpr bool StartsIgnoringCase(std::string_view text, std::string_view start) {
  return IsSameIgnoringCase(text.substr(0, start.size()), start);
}

}  // namespace plat
