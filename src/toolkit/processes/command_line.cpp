/*
 * Builds UTF-16 command lines from separate words and collapses the white space in a finished
 * line. The joining functions all lead to one template, which converts words of either character
 * type and returns an allocated copy. Normalizing rewrites the caller's text in place, and its
 * _dup form does the same to a copy.
 */
#include "toolkit/processes/command_line.h"

#include <algorithm>
#include <string>

#include "platform/win/texts.h"
#include "toolkit/runtime/table.h"
#include "toolkit/unicode/utf_text.h"

namespace {

bool isSpace(char16_t unit) { return btk_iswspace(unit) != 0; }

char16_t* copyOf(const std::u16string& text) {
  char16_t* copy = nullptr;
  conv_wcs_copy_alloc(&copy, nullptr, text.c_str(), -1);
  return copy;
}

template <class Unit>
char16_t* join(const Unit* program, const Unit* const* arguments, bool quotes) {
  std::u16string line;
  const auto add = [&](const Unit* word) {
    const std::u16string text = win::textOf<char16_t>(win::narrowOf(word));
    line += quotes && btk_has_space_w(text.c_str()) ? u'"' + text + u'"' : text;
  };
  add(program);
  for (; arguments && *arguments; arguments++) {
    line += u' ';
    add(*arguments);
  }
  return copyOf(line);
}

}  // namespace

char16_t* btk_cmdline_normalize(char16_t* line) {
  // `end` is where the next kept character goes. At most one is written for each one read, so it
  // never overtakes `next` and the line can be rewritten in place.
  char16_t* end = line;
  char16_t quote = 0;
  for (const char16_t* next = line; *next; next++) {
    if (!quote && isSpace(*next)) {
      // The first blank of a run becomes a plain space, whichever kind it was, so "  a   b"
      // becomes "a b".
      if (end != line && !isSpace(end[-1])) *end++ = u' ';
      continue;
    }
    if (quote) {
      if (*next == quote) quote = 0;
    } else if (*next == u'"' || *next == u'\'') {
      quote = *next;
    }
    *end++ = *next;
  }
  // With a quote still open, a last blank belongs to the quoted text and stays.
  if (!quote && end != line && end[-1] == u' ') end--;
  *end = 0;
  return line;
}

char16_t* btk_cmdline_normalize_dup(const char16_t* line) {
  char16_t* copy = line ? copyOf(line) : nullptr;
  return copy ? btk_cmdline_normalize(copy) : nullptr;
}

char16_t* btk_cmdline_join(const char* program, const char* const* arguments) {
  return join(program, arguments, false);
}
char16_t* btk_cmdline_join_w(const char16_t* program, const char16_t* const* arguments) {
  return join(program, arguments, false);
}
char16_t* btk_cmdline_join_quoted(const char* program, const char* const* arguments) {
  return join(program, arguments, true);
}
char16_t* btk_cmdline_join_quoted_w(const char16_t* program, const char16_t* const* arguments) {
  return join(program, arguments, true);
}

bool btk_has_space(const char* text) {
  return btk_has_space_w(win::textOf<char16_t>(win::narrowOf(text)).c_str());
}
bool btk_has_space_w(const char16_t* text) {
  const std::u16string_view units = text;
  return std::any_of(units.begin(), units.end(), isSpace);
}
