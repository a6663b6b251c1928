#include "platform/plat/text.h"

#include <iconv.h>

#include <algorithm>
#include <cerrno>
#include <cstdint>

#include "platform/plat/utf8.h"

namespace plat {
namespace {

// Starts the conversion of a text between UTF-8 and UTF-16: copies the ASCII characters with which
// it begins, and returns their number. Most texts contain no others, and copying them without
// looking at each one's kind is much faster.
template <class From, class To>
size_t CopyAscii(From text, To* result) {
  const auto isOther = [](auto unit) { return (unit & ~0x7F) != 0; };
  const auto end = std::find_if(text.begin(), text.end(), isOther);
  result->reserve(text.size());
  result->resize(end - text.begin());
  std::copy(text.begin(), end, result->begin());
  return result->size();
}

// Converts `in`, and appends the result to `text`. Advances `in` to the first character that the
// target doesn't have, and then returns false. With `in` null, iconv writes what it has kept back:
// in Hebrew and Vietnamese a letter waits for an accent that may follow.
bool Append(iconv_t converter, std::string_view* in, std::string* text) {
  char* at = in ? const_cast<char*>(in->data()) : nullptr;
  size_t left = in ? in->size() : 0;
  size_t status;
  int error;
  do {
    char buffer[1024];
    char* out = buffer;
    size_t room = sizeof buffer;
    status = iconv(converter, in ? &at : nullptr, &left, &out, &room);
    error = errno;
    text->append(buffer, out);
  } while (status == static_cast<size_t>(-1) && error == E2BIG);
  if (in) in->remove_prefix(in->size() - left);
  return status != static_cast<size_t>(-1);
}

bool Convert(const char* from, const char* to, std::string_view text, std::string* result) {
  result->clear();
  iconv_t converter = iconv_open(to, from);
  if (converter == reinterpret_cast<iconv_t>(-1)) return false;
  bool complete = true;
  while (!Append(converter, &text, result)) {
    complete = false;
    Append(converter, nullptr, result);
    *result += '?';
    // Skip all bytes of the character that can't be converted: each further byte would give another
    // '?'.
    do text.remove_prefix(1);
    while (!text.empty() && from == std::string_view("UTF-8") && (text[0] & 0xC0) == 0x80);
  }
  Append(converter, nullptr, result);
  iconv_close(converter);
  return complete;
}

}  // namespace

std::u16string ToUtf16(std::string_view utf8) {
  std::u16string wide;
  utf8.remove_prefix(CopyAscii(utf8, &wide));
  while (!utf8.empty()) {
    uint32_t c = 0;
    const size_t length = Sequence(utf8, &c);
    if (length == 0) {
      wide += static_cast<char16_t>(kRawByte + static_cast<uint8_t>(utf8[0]));
    } else if (c >= 0x10000) {
      wide += static_cast<char16_t>(0xD800 + ((c - 0x10000) >> 10));
      wide += static_cast<char16_t>(0xDC00 + ((c - 0x10000) & 0x3FF));
    } else {
      wide += static_cast<char16_t>(c);
    }
    utf8.remove_prefix(length == 0 ? 1 : length);
  }
  return wide;
}

std::string ToUtf8(std::u16string_view utf16) {
  std::string text;
  for (size_t i = CopyAscii(utf16, &text); i < utf16.size(); i++) {
    const uint32_t c = utf16[i];
    const uint32_t next = i + 1 < utf16.size() ? utf16[i + 1] : 0;
    if (c >= 0xD800 && c < 0xDC00 && next >= 0xDC00 && next < 0xE000) {
      AppendUtf8(0x10000 + ((c - 0xD800) << 10) + (next - 0xDC00), &text);
      i++;
    } else if (c >= kRawByte + 0x80 && c <= kRawByte + 0xFF) {
      text += static_cast<char>(c - kRawByte);
    } else {
      AppendUtf8(c, &text);
    }
  }
  return text;
}

bool IsUtf8(std::string_view text) {
  uint32_t c = 0;
  while (!text.empty()) {
    const size_t length = Sequence(text, &c);
    if (length == 0) return false;
    text.remove_prefix(length);
  }
  return true;
}

std::vector<std::string> Split(std::string_view text, char separator) {
  std::vector<std::string> parts;
  for (size_t begin = 0; begin < text.size();) {
    const size_t end = std::min(text.find(separator, begin), text.size());
    if (end > begin) parts.emplace_back(text.substr(begin, end - begin));
    begin = end + 1;
  }
  return parts;
}

bool FromCodePage(const char* codePage, std::string_view text, std::string* utf8) {
  return Convert(codePage, "UTF-8", text, utf8);
}

bool ToCodePage(const char* codePage, std::string_view utf8, std::string* text) {
  return Convert("UTF-8", codePage, utf8, text);
}

}  // namespace plat
