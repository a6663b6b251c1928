#include "toolkit/network/escape.h"

#include <algorithm>
#include <string_view>

#include "platform/plat/text.h"
#include "toolkit/runtime/table.h"

namespace {

constexpr int kMostBytes = 4;

bool isOneOf(char16_t c, std::u16string_view set) { return set.find(c) != set.npos; }

int toBytes(char16_t c, char bytes[kMostBytes]) { return std::max(btk_wctomb(bytes, c), 0); }

template <class Unit>
int escape(char16_t c, Unit* text) {
  if (!btk_escape_is_needed(c)) {
    *text = static_cast<Unit>(c);
    return 1;
  }
  char bytes[kMostBytes] = {static_cast<char>(c)};
  const int count = btk_is_ascii(c) ? 1 : toBytes(c, bytes);
  for (int i = 0; i < count; i++) btk_percent_encode(bytes[i], text + i * BTK_ESCAPE_LENGTH);
  return count * BTK_ESCAPE_LENGTH;
}

bool isPair(const char16_t* text) {
  return (text[0] & 0xFC00) == 0xD800 && (text[1] & 0xFC00) == 0xDC00;
}

template <class Unit>
bool isEscape(const Unit* text) {
  return text[0] == '%' && btk_is_hex_digit(text[1]) && btk_is_hex_digit(text[2]);
}

}  // namespace

bool btk_escape_is_reserved(char16_t c) { return isOneOf(c, u";/?:@&=+$,"); }
bool btk_escape_is_delimiter(char16_t c) { return isOneOf(c, u"<>#%\""); }
bool btk_escape_is_unwise(char16_t c) { return isOneOf(c, u"{}|\\^[]`"); }
bool btk_escape_is_unsafe(char16_t c) {
  return c < 33 || c > 126 || btk_escape_is_delimiter(c) || btk_escape_is_unwise(c);
}
bool btk_escape_is_needed(char16_t c) {
  return btk_escape_is_unsafe(c) || btk_escape_is_reserved(c);
}

int btk_escape(char c, char* text) {
  if (btk_escape_is_needed(c)) {
    btk_percent_encode(c, text);
    return BTK_ESCAPE_LENGTH;
  }
  *text = c;
  return 1;
}
int btk_escape(char16_t c, char* text) { return escape(c, text); }
int btk_escape(char16_t c, char16_t* text) { return escape(c, text); }

int btk_unescape(const char* text, char* bytes, int* count) {
  *count = 1;
  const bool isOne = isEscape(text);
  *bytes = isOne ? btk_percent_decode(text) : *text;
  return isOne ? BTK_ESCAPE_LENGTH : 1;
}

int btk_unescape(const char16_t* text, char* bytes, int* count) {
  *count = 1;
  const bool isOne = isEscape(text);
  if (isOne) {
    *bytes = btk_percent_decode(text);
  } else if (btk_is_ascii(*text)) {
    *bytes = static_cast<char>(*text);
  } else if (isPair(text)) {
    *count = static_cast<int>(plat::ToUtf8({text, 2}).copy(bytes, kMostBytes));
    return 2;
  } else {
    char all[kMostBytes];
    *count = toBytes(*text, all);
    std::copy_n(all, *count, bytes);
  }
  return isOne ? BTK_ESCAPE_LENGTH : 1;
}
