/*
 * Answers questions about single characters and changes their letter case, mostly through ICU,
 * with exceptions for ASCII and for the Turkish letters U+0130 and U+0131. The functions for
 * 16-bit units change case by calling those for whole characters. Whole texts go through mapCase,
 * which decides how much fits and leaves the conversion to a function it is given. Only
 * btk_wcs_capitalize walks through the text itself, because the case of a letter there depends on
 * the unit before it.
 */
#include "toolkit/unicode/classes.h"

#include <unicode/uchar.h>
#include <unicode/utf16.h>

#include <cctype>
#include <cstddef>
#include <iterator>

#include "toolkit/text/languages.h"
#include "toolkit/unicode/case_map.h"
#include "toolkit/unicode/characters.h"

namespace {
// Negative values are excluded, because the C library's functions are undefined for most of them;
// ICU's accept any number.
bool inAscii(int32_t character) { return character >= 0 && character < 0x80; }
}  // namespace

// Defines the functions that tell whether a character belongs to a class. ASCII characters have the
// same classes as in the C library. For instance, '$' is punctuation, which Unicode's own classes
// don't say.
#define CLASS(name)                                                                 \
  int btk_u_is##name(char16_t unit) { return u_is##name(unit) != 0; }               \
  int btk_is##name##_u(int32_t character) {                                         \
    return (inAscii(character) ? is##name(character) : u_is##name(character)) != 0; \
  }
// Only the functions ending in _u treat ASCII separately; those for 16-bit units always ask ICU.
// So btk_ispunct_u('$') is 1, but btk_u_ispunct('$') is 0, because Unicode counts '$' as a
// currency symbol.
CLASS(alnum)
CLASS(alpha)
CLASS(blank)
CLASS(cntrl)
CLASS(digit)
CLASS(graph)
CLASS(lower)
CLASS(print)
CLASS(punct)
CLASS(space)
CLASS(upper)
CLASS(xdigit)

int btk_iswascii_impl(char16_t unit) { return unit < 0x80; }
int btk_false_wchar(char16_t) { return 0; }
// Covers the Hebrew letters and the whole Arabic block, including its digits and marks. The
// presentation forms from U+FB1D on give 0.
int btk_u_isrtl(char16_t unit) {
  return (unit >= 0x5D0 && unit <= 0x5EA) || (unit >= 0x600 && unit <= 0x6FF);
}
int btk_u_isrtl_in_hebrew(char16_t unit) {
  return btk_get_language_id() == btk_language_id_by_iso("he") && btk_u_isrtl(unit);
}

int btk_u_isctype(char16_t unit, uint64_t characterClass) {
  static constexpr int (*classes[])(char16_t) = {
      btk_u_isalnum, btk_u_isalpha, btk_u_isblank, btk_u_iscntrl, btk_u_isdigit, btk_u_isgraph,
      btk_u_islower, btk_u_isprint, btk_u_ispunct, btk_u_isspace, btk_u_isupper, btk_u_isxdigit};
  // The subtraction is unsigned, so class 0 wraps to a huge number and gives 0, as does 13. Class
  // 5 uses entry 4, btk_u_isdigit. The order of the table is part of the interface.
  return characterClass - 1 < std::size(classes) ? classes[characterClass - 1](unit) : 0;
}

int32_t btk_toupper_u(int32_t character) {
  if (inAscii(character))
    return character >= 'a' && character <= 'z' ? character - 0x20 : character;
  // ICU would turn U+0131 into the ASCII letter 'I', and lower case would then make it 'i'. Here
  // U+0130 and U+0131 map only to each other and to themselves.
  return character == 0x130 || character == 0x131 ? 0x130 : u_toupper(character);
}
int32_t btk_tolower_u(int32_t character) {
  if (inAscii(character))
    return character >= 'A' && character <= 'Z' ? character + 0x20 : character;
  return character == 0x130 || character == 0x131 ? 0x131 : u_tolower(character);
}
char16_t btk_towupper(char16_t unit) { return static_cast<char16_t>(btk_toupper_u(unit)); }
char16_t btk_towlower(char16_t unit) { return static_cast<char16_t>(btk_tolower_u(unit)); }
char16_t btk_towupper_unicode(char16_t unit) { return btk_towupper(unit); }
char16_t btk_towlower_unicode(char16_t unit) { return btk_towlower(unit); }
char16_t btk_towctrans_unicode(char16_t unit, uint64_t mapping) {
  return mapping == 1 ? btk_towupper(unit) : mapping == 2 ? btk_towlower(unit) : unit;
}

// ---- Whole texts

namespace {

// Converts the letter case of a text with the function `map`. Always returns 1. Writes at most
// `room` - 1 code units and a terminating zero, without cutting a character in half. Escape runs,
// which contain characters that the encoding lacks (unicode/escape_run.h), are left unchanged.
int mapCase(const char16_t* source, char16_t* destination, size_t room,
            btkCaseToBuffer<char16_t>* map) {
  // Without this check, `room - 1` would wrap around and the text would be written without a
  // limit.
  if (room == 0) return 1;
  size_t count = 0;
  while (count < room - 1 && source[count]) count++;
  // Drops the first half of a pair whose second half doesn't fit. For {'A', 0xD801, 0xDC00} and a
  // room of 3, `count` goes from 2 to 1, and btk_wcsnlwr writes "a".
  if (count > 0 && U16_IS_LEAD(source[count - 1]) && U16_IS_TRAIL(source[count])) count--;
  if (count > 0) {
    map(destination, count + 1, nullptr, source, static_cast<int64_t>(count), 1);
  } else {
    *destination = 0;
  }
  return 1;
}

}  // namespace

// Nothing limits the output here, so `destination` needs room for the whole source and its
// terminating zero.
int btk_wcsupr(const char16_t* source, char16_t* destination) {
  return mapCase(source, destination, SIZE_MAX, ustr_upper_u16_buf_opt);
}
int btk_wcslwr(const char16_t* source, char16_t* destination) {
  return mapCase(source, destination, SIZE_MAX, ustr_lower_u16_buf_opt);
}
int btk_wcsnupr(const char16_t* source, char16_t* destination, size_t room) {
  return mapCase(source, destination, room, ustr_upper_u16_buf_opt);
}
int btk_wcsnlwr(const char16_t* source, char16_t* destination, size_t room) {
  return mapCase(source, destination, room, ustr_lower_u16_buf_opt);
}

int btk_wcs_capitalize(const char16_t* source, char16_t* destination) {
  bool isInWord = false;
  for (;; source++, destination++) {
    // Whatever isn't a letter ends a word, even a digit: "2x" becomes "2X". The terminating zero
    // isn't a letter either, so it is copied before the loop returns.
    const bool isLetter = btk_u_isalpha(*source);
    *destination = !isLetter ? *source : isInWord ? btk_towlower(*source) : btk_towupper(*source);
    if (*source == 0) return 1;
    isInWord = isLetter;
  }
}
