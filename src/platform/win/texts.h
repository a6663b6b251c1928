// Inside the library: names and texts between the two widths of the callers and Linux.
#pragma once

#include <algorithm>
#include <cstdint>
#include <string>
#include <string_view>

#include "platform/plat/text.h"

namespace win {

// Null is the empty text.
inline std::string narrowOf(const char* text) { return text ? text : ""; }
inline std::string narrowOf(const char16_t* text) { return text ? plat::ToUtf8(text) : ""; }

template <class Character>
std::basic_string<Character> textOf(const std::string& narrow) {
  if constexpr (sizeof(Character) == 1) {
    return narrow;
  } else {
    return plat::ToUtf16(narrow);
  }
}

inline std::string hexOf(std::string_view bytes) {
  constexpr char kDigits[] = "0123456789abcdef";
  std::string digits;
  for (const char byte : bytes) {
    digits += {kDigits[static_cast<uint8_t>(byte) >> 4], kDigits[byte & 15]};
  }
  return digits;
}

// "/home/x" as callers know it: "C:\home\x".
inline std::string windowsName(const std::string& path) {
  std::string name = "C:" + path;
  std::replace(name.begin(), name.end(), '/', '\\');
  return name;
}

// The text's length once it is stored; the room that it needs, with its end, when it doesn't fit.
template <class Character>
uint32_t answerText(const std::string& narrow, uint32_t room, Character* result) {
  const std::basic_string<Character> text = textOf<Character>(narrow);
  const auto length = static_cast<uint32_t>(text.size());
  if (!result || length >= room) return length + 1;
  std::copy_n(text.c_str(), length + 1, result);
  return length;
}

}  // namespace win
