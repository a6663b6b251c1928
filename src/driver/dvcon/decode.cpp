// Decodes the '@' escapes in requests: "@_" is a blank and "@@" an '@'. '@' and two letters from H
// to W are a character up to 255, '@' and four hexadecimal digits any other character.

#include <cassert>
#include <cstring>

#include "driver/dvcon/state.h"
#include "foundation/dpg/charset.h"
#include "foundation/dpg/convert.h"
#include "foundation/dpg/error.h"
#include "foundation/dpg/system.h"
#include "platform/plat/text.h"

namespace {

int hexDigit(char digit) {
  if (digit >= '0' && digit <= '9') return digit - '0';
  return digit >= 'A' && digit <= 'F' ? digit - 'A' + 10 : -1;
}

int letterDigit(char digit) { return digit >= 'H' && digit <= 'W' ? digit - 'H' : -1; }

// Reads a character that is written as an escape ("@HJ" or "@00E9"). `position` is that of the '@'.
// Returns the length of the escape, or 0 if it isn't one.
size_t readEscape(const std::string& text, size_t position, char16_t* character) {
  const auto digits = [&](size_t count, int (*value)(char)) {
    int code = 0;
    for (size_t i = 1; i <= count; i++) {
      const int digit = position + i < text.size() ? value(text[position + i]) : -1;
      if (digit < 0) return false;
      code = code * 16 + digit;
    }
    *character = static_cast<char16_t>(code);
    return true;
  };
  if (digits(2, letterDigit)) return 3;
  return digits(4, hexDigit) ? 5 : 0;
}

// Returns the text for an escaped character in the system's character set, or "" if that lacks the
// character. Large characters are written as two escapes (a surrogate pair). For the first one, the
// second one is read too, and its length is added to `length`.
std::string encodeEscape(const std::string& text, size_t position, char16_t character,
                         size_t* length) {
  char16_t second = 0;
  if (character >= 0xD800 && character < 0xDC00 && dpgUtf8IsEnabled() &&
      text.compare(position + *length, 1, "@") == 0) {
    const size_t more = readEscape(text, position + *length, &second);
    if (more == 0 || second < 0xDC00 || second >= 0xE000) return "";
    *length += more;
    return plat::ToUtf8(std::u16string{character, second});
  }
  char bytes[4];
  const int count = character == 0 || (character >= 0xD800 && character < 0xE000)
                        ? -1
                        : dpgCharToCharSet(dpgCharSetGetSystem(), character, bytes);
  return count > 0 ? std::string(bytes, static_cast<size_t>(count)) : "";
}

}  // namespace

std::string dvconDecoded(const std::string& text, bool report) {
  std::string decoded;
  for (size_t i = 0; i < text.size();) {
    const char next = text[i] == '@' && i + 1 < text.size() ? text[i + 1] : 0;
    if (next == '@' || next == '_') {
      decoded += next == '@' ? '@' : ' ';
      i += 2;
      continue;
    }
    char16_t character = 0;
    size_t length = next ? readEscape(text, i, &character) : 0;
    if (length > 0) {
      const std::string encoded = encodeEscape(text, i, character, &length);
      if (!encoded.empty()) {
        decoded += encoded;
        i += length;
        continue;
      }
      if (report) {
        dpgError(13033, 1, "Cannot decode '%s' to System character set\n",
                 text.substr(i, length).c_str());
      }
    }
    decoded += text[i++];
  }
  return decoded;
}

void dvconStringDecode(char* text) {
  const std::string decoded = dvconDecoded(text);
  // Every escape is at least as long as the character that it stands for, so the text fits.
  assert(decoded.size() <= strlen(text));
  strcpy(text, decoded.c_str());
}
