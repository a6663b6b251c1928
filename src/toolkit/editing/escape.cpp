/*
 * Replaces characters by way of templates that serve both narrow and 16-bit text. Escaping and
 * unescaping build a new string and hand it out as a block that the caller frees. Undoing an
 * escape takes the same escape character, with `from` and `to` swapped. The marker function
 * differs from the rest in that it changes its argument in place.
 */
#include "toolkit/editing/escape.h"

#include <string>

#include "toolkit/text/copies.h"

namespace {

// Overloads, so that the templates below get the copy function for their character type.
char* newText(const std::string& text) { return str_dup(text.c_str()); }
char16_t* newText(const std::u16string& text) { return wstr_dup(text.c_str()); }

template <class Unit>
Unit* escaped(const Unit* text, Unit from, Unit to, Unit escape) {
  std::basic_string<Unit> result;
  for (; *text; text++) {
    // The escape character must be escaped too, or it would be taken for a prefix when the text is
    // read back. A character equal to `from` is replaced, not escaped.
    if (*text != from && (*text == to || *text == escape)) result += escape;
    result += *text == from ? to : *text;
  }
  return newText(result);
}

template <class Unit>
Unit* unescaped(const Unit* text, Unit from, Unit to, Unit escape) {
  std::basic_string<Unit> result;
  for (; *text; text++) {
    if (*text == from) {
      result += to;
    } else if (*text != escape) {
      result += *text;
    } else if (!*++text) {
      // The text ends right after an escape character. Going on would step beyond the zero.
      break;
    } else {
      // An escaped character is copied as it is, even if it equals `from`.
      result += *text;
    }
  }
  return newText(result);
}

}  // namespace

char* str_escape_char(const char* text, char from, char to, char escape) {
  return escaped(text, from, to, escape);
}
char16_t* wstr_escape_char(const char16_t* text, char16_t from, char16_t to, char16_t escape) {
  return escaped(text, from, to, escape);
}
char* str_unescape_char(const char* text, char from, char to, char escape) {
  return unescaped(text, from, to, escape);
}
char16_t* wstr_unescape_char(const char16_t* text, char16_t from, char16_t to, char16_t escape) {
  return unescaped(text, from, to, escape);
}

char16_t* wstr_replace_char(const char16_t* text, char16_t from, char16_t to) {
  char16_t* copy = wstr_dup(text);
  // Tolerates a null copy, which is then returned.
  for (char16_t* unit = copy; unit && *unit; unit++) {
    if (*unit == from) *unit = to;
  }
  return copy;
}

int32_t wstr_escape_markers(char16_t* text) {
  constexpr char16_t kBegin = 1, kEnd = 2;
  constexpr std::u16string_view kFrom = u"tu b", kTo = u"\"!~l";
  bool isInRun = false;
  for (; *text; text++) {
    if (*text == kBegin) isInRun = true;
    if (*text == kEnd) isInRun = false;
    // The same position in kFrom and kTo makes a pair: "u" is at 1 and becomes "!".
    const size_t marker = kFrom.find(*text);
    if (isInRun && marker != kFrom.npos) *text = kTo[marker];
  }
  return 0;
}
