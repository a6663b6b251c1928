// Classes and letter case of characters by the rules of Unicode, in every locale. Functions for
// 16-bit units begin with btk_u_, those for whole characters end in _u.
#pragma once

#include <cstddef>
#include <cstdint>

#define BTK_CLASS(name)              \
  int btk_u_is##name(char16_t unit); \
  int btk_is##name##_u(int32_t character);
BTK_CLASS(alnum)
BTK_CLASS(alpha)
BTK_CLASS(blank)
BTK_CLASS(cntrl)
BTK_CLASS(digit)
BTK_CLASS(graph)
BTK_CLASS(lower)
BTK_CLASS(print)
BTK_CLASS(punct)
BTK_CLASS(space)
BTK_CLASS(upper)
BTK_CLASS(xdigit)
#undef BTK_CLASS

int btk_iswascii_impl(char16_t unit);
int btk_u_isrtl(char16_t unit);            // true for letters that are written from right to left
int btk_u_isrtl_in_hebrew(char16_t unit);  // like btk_u_isrtl, but 0 unless the language is Hebrew
int btk_false_wchar(char16_t unit);
int btk_u_isctype(char16_t unit, uint64_t characterClass);  // 1 to 12: classes in the order above

// Converts a letter to upper case. Here and in the functions below, U+0130 (I with a dot) is the
// upper case of U+0131 (i without a dot).
char16_t btk_towupper_unicode(char16_t unit);
char16_t btk_towlower_unicode(char16_t unit);
char16_t btk_towupper(char16_t unit);
char16_t btk_towlower(char16_t unit);
int32_t btk_toupper_u(int32_t character);
int32_t btk_tolower_u(int32_t character);
char16_t btk_towctrans_unicode(char16_t unit, uint64_t mapping);  // mapping: 1 upper, 2 lower case

// Converts a whole text to upper case. This function and the next four convert each character by
// itself, so the text never gets longer. `destination` may be `source`. The result is always 1.
int btk_wcsupr(const char16_t* source, char16_t* destination);
int btk_wcslwr(const char16_t* source, char16_t* destination);
int btk_wcsnupr(const char16_t* source, char16_t* destination, size_t room);
int btk_wcsnlwr(const char16_t* source, char16_t* destination, size_t room);
int btk_wcs_capitalize(const char16_t* source, char16_t* destination);
