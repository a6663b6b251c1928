// Inside the library: finds the characters of a text. A character is a 16-bit unit of a wide text,
// and one to four bytes of a narrow one.
#pragma once

#include <string_view>

#include "objects/xstring.h"
#include "toolkit/strings/strbuf.h"

inline size_t xtextStep(std::u16string_view) { return 1; }
inline size_t xtextStep(std::string_view text) {
  size_t size = 1;
  while (size < text.size() && (text[size] & 0xC0) == 0x80 && size < 4) size++;
  return size;
}

// Returns the position in the array at which character number `index` begins, or the array's size
// when the text has fewer characters.
template <class Char>
size_t xtextOffset(std::basic_string_view<Char> text, int index) {
  size_t offset = 0;
  for (; index > 0 && offset < text.size(); index--) offset += xtextStep(text.substr(offset));
  return offset;
}

// Returns the characters from number `start` up to, but not including, `end`. Returns all from
// `start` on when `end` is less than `start`.
template <class Char>
std::basic_string_view<Char> xtextPart(std::basic_string_view<Char> text, int start, int end) {
  if (start < 0) return {};
  text.remove_prefix(xtextOffset(text, start));
  return end < start ? text : text.substr(0, xtextOffset(text, end - start));
}
