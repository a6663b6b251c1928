/*
 * Writes UTF-16 units as escapes and reads them back. Both directions share one table of 64
 * letters, in which the place of a letter is its value. A unit is split into 6, 5 and 5 bits, so
 * three letters hold it.
 */
#include "toolkit/unicode/escape.h"

#include <cstring>

#include "toolkit/unicode/utf_inline.h"

namespace {

constexpr char kLetters[] = "-0123456789ABCDEFGHIJKLMNOPQRSTUVWXYZ_abcdefghijklmnopqrstuvwxyz";

int valueOf(char32_t letter) {
  // strchr would find the terminating zero too and give 64, so 0 is excluded beforehand.
  const char* found =
      letter > 0 && letter < 0x80 ? strchr(kLetters, static_cast<char>(letter)) : nullptr;
  return found ? static_cast<int>(found - kLetters) : -1;
}

bool isText(const char16_t* at, const char16_t* end) {
  char32_t character;
  for (int count = 1; at < end; at += count) {
    count = utf::read(at, end, &character);
    if (count == 0 || character == 0) return false;
  }
  return true;
}

}  // namespace

char* escape_encode(char* to, const char16_t* units, int count) {
  to = static_cast<char*>(mempcpy(to, "=%%%", 4));
  for (int i = 0; i < count; i++) {
    // 0xE9 gives 0, 7 and 9, which are the letters "-68".
    for (const int letter : {units[i] >> 10, units[i] >> 5 & 31, units[i] & 31})
      *to++ = kLetters[letter];
  }
  return static_cast<char*>(mempcpy(to, "%=", 2));
}

template <class Unit>
const Unit* escape_decode(const Unit* at, const Unit* end, char16_t units[BTK_ESCAPE_UNITS],
                          int* count, bool* isCut) {
  *isCut = false;
  for (const char c : {'=', '%', '%', '%'}) {
    if (at == end) break;
    if (*at++ != static_cast<Unit>(c)) return nullptr;
  }
  for (*count = 0; at < end && *at != '%'; ++*count) {
    if (*count == BTK_ESCAPE_UNITS) return nullptr;
    int unit = 0;
    for (int i = 0; i < 3 && at < end; i++) {
      const int value = valueOf(*at++);
      // Only the first letter carries 6 bits; a later value above 31 would spill into the bits
      // before it.
      if (value < 0 || (i > 0 && value > 31)) return nullptr;
      unit = unit << 5 | value;
    }
    units[*count] = static_cast<char16_t>(unit);
  }
  *isCut = end - at < 2;
  // The loop may have stopped at the end of the text, so at[1] exists only if isCut is false.
  const bool isEscape = !*isCut && at[1] == '=' && *count > 0 && isText(units, units + *count);
  return isEscape ? at + 2 : nullptr;
}

template const char* escape_decode(const char*, const char*, char16_t*, int*, bool*);
template const char16_t* escape_decode(const char16_t*, const char16_t*, char16_t*, int*, bool*);
