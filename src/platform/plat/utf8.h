// Inside the library: reads and writes single characters of UTF-8.
#pragma once

#include <cstdint>
#include <string>
#include <string_view>

namespace plat {

// An invalid byte b becomes the lone surrogate 0xDC00 + b.
inline constexpr uint32_t kRawByte = 0xDC00;

// Returns the length of the valid UTF-8 sequence at the start of `text`, and stores the character
// for which it stands. Returns 0 when the sequence isn't valid.
inline size_t Sequence(std::string_view text, uint32_t* character) {
  const auto byte = [&](size_t i) { return static_cast<uint8_t>(text[i]); };
  const uint8_t first = byte(0);
  if (first < 0x80) {
    *character = first;
    return 1;
  }
  const size_t length = first >= 0xF0 ? 4 : first >= 0xE0 ? 3 : 2;
  if (first < 0xC2 || first > 0xF4 || text.size() < length) return 0;
  uint32_t value = first & (0x7F >> length);
  for (size_t i = 1; i < length; i++) {
    if ((byte(i) & 0xC0) != 0x80) return 0;
    value = value << 6 | (byte(i) & 0x3F);
  }
  const bool shortest = length == 2 || (length == 3 ? value >= 0x800 : value >= 0x10000);
  if (!shortest || value > 0x10FFFF || (value >= 0xD800 && value < 0xE000)) return 0;
  *character = value;
  return length;
}

inline void AppendUtf8(uint32_t c, std::string* text) {
  if (c < 0x80) {
    *text += static_cast<char>(c);
    return;
  }
  const int more = c < 0x800 ? 1 : c < 0x10000 ? 2 : 3;
  static constexpr uint8_t kLead[] = {0, 0xC0, 0xE0, 0xF0};
  *text += static_cast<char>(kLead[more] | c >> (6 * more));
  for (int i = more - 1; i >= 0; i--) *text += static_cast<char>(0x80 | (c >> (6 * i) & 0x3F));
}

}  // namespace plat
