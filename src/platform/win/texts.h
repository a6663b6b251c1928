// Inside the library: conversion of names and texts between callers, with 8-bit or 16-bit
// characters, and Linux.
#pragma once

#include <algorithm>
#include <cstdint>
#include <string>
#include <string_view>

#include "platform/plat/text.h"

namespace win {

// Converts a caller's text to UTF-8. A null pointer becomes an empty text.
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

// Converts a Linux name to the form that callers know: "/home/x" becomes "C:\home\x".
inline std::string windowsName(const std::string& path) {
  std::string name = "C:" + path;
  std::replace(name.begin(), name.end(), '/', '\\');
  return name;
}

// Copies a text into the buffer `result` of `room` characters and returns the text's length. When
// the buffer is null or too small, copies nothing and returns the size that is needed, with the
// terminating zero.
template <class Character>
uint32_t answerText(const std::string& narrow, uint32_t room, Character* result) {
  const std::basic_string<Character> text = textOf<Character>(narrow);
  const auto length = static_cast<uint32_t>(text.size());
  if (!result || length >= room) return length + 1;
  std::copy_n(text.c_str(), length + 1, result);
  return length;
}

}  // namespace win
