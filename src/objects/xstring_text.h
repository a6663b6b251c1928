// Inside the library: the text that strings share, and its parts.
#pragma once

#include <atomic>
#include <string>
#include <string_view>

#include "objects/xstring.h"
#include "platform/plat/text.h"

// Always: the form that the text was made from is there. The other one is once `hasBoth` is set.
struct xtext {
  explicit xtext(std::string text) : narrow(std::move(text)), isWide(false) {}
  explicit xtext(std::u16string text) : wide(std::move(text)), isWide(true) {}

  const std::string& getNarrow();
  const std::u16string& getWide();
  void complete();

  template <class Char>
  bool is() const {
    return isWide == std::is_same_v<Char, char16_t>;
  }
  template <class Char>
  std::basic_string<Char>& form() {
    if constexpr (std::is_same_v<Char, char>)
      return narrow;
    else
      return wide;
  }
  template <class Char>
  const std::basic_string<Char>& get() {
    if constexpr (std::is_same_v<Char, char>)
      return getNarrow();
    else
      return getWide();
  }
  // For the only holder, after a change.
  void dropOther() {
    if (isWide)
      narrow.clear();
    else
      wide.clear();
    hasBoth.store(false, std::memory_order_relaxed);
  }

  std::atomic<int32_t> count = 1;
  std::atomic<bool> hasBoth = false;
  std::string narrow;
  std::u16string wide;
  const bool isWide;
};

// ---- Characters: 16-bit units, or one to four bytes

inline size_t xtextStep(std::u16string_view) { return 1; }
inline size_t xtextStep(std::string_view text) {
  size_t size = 1;
  while (size < text.size() && (text[size] & 0xC0) == 0x80 && size < 4) size++;
  return size;
}

// The place of character number `index`, or the end.
template <class Char>
size_t xtextOffset(std::basic_string_view<Char> text, int index) {
  size_t offset = 0;
  for (; index > 0 && offset < text.size(); index--) offset += xtextStep(text.substr(offset));
  return offset;
}

// The characters from `start` up to `end`, or up to the last one when `end` lies before `start`.
template <class Char>
std::basic_string_view<Char> xtextPart(std::basic_string_view<Char> text, int start, int end) {
  if (start < 0) return {};
  text.remove_prefix(xtextOffset(text, start));
  return end < start ? text : text.substr(0, xtextOffset(text, end - start));
}
