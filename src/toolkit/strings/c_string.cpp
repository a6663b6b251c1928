/*
 * Copies, measures, splits, edits and compares zero-terminated texts in bytes or 16-bit units.
 * Narrow and wide variants share the templates at the top; texts change form through btkNarrowText
 * and btkWideText. Nothing is kept between calls: tokenizing stores its place in a pointer that
 * belongs to the caller.
 */
#include "toolkit/strings/c_string.h"

#include <algorithm>
#include <string>

#include "platform/plat/wildcards.h"
#include "toolkit/strings/any_text.h"
#include "toolkit/strings/words.h"
#include "toolkit/unicode/classes.h"

namespace {

template <class Unit>
bool isText(const Unit* text) {
  return reinterpret_cast<uintptr_t>(text) >= 256;
}

template <class Unit>
Unit* copyOf(std::basic_string_view<Unit> text) {
  // The view's size doesn't count a terminating zero, so one more unit is reserved and written
  // separately.
  Unit* copy = new Unit[text.size() + 1];
  text.copy(copy, text.size());
  copy[text.size()] = 0;
  return copy;
}

template <class Unit>
Unit* tokenize(Unit* text, const Unit* separators, Unit** position) {
  if (!text) text = *position;
  if (!text) return nullptr;
  text += btkSpanIn(text, separators);
  // Both ends are found before the zero is written, since that zero may overwrite the separator at
  // which the skipping starts. In ";;a;b;;" the first call returns "a" and leaves `*position` at
  // "b".
  Unit* end = text + btkSpanNotIn(text, separators);
  *position = end + btkSpanIn(end, separators);
  *end = 0;
  // If only separators were left, `*position` is now at the terminating zero, so further calls
  // return null too.
  return end == text ? nullptr : text;
}

template <class Unit>
bool replaceUnit(Unit* text, Unit from, Unit to) {
  // A zero as `to` would end the text at the first match.
  if (!text || !from || !to) return false;
  bool isFound = false;
  for (; *text; text++) {
    if (*text != from) continue;
    *text = to;
    isFound = true;
  }
  return isFound;
}

}  // namespace

// ---- Copies

char* btk_strdup_new(const char* text) { return text ? copyOf<char>(text) : nullptr; }
char16_t* btk_wcsdup_new(const char16_t* text) {
  if (!text) return nullptr;
  // Even the empty text is a new block, so the caller can delete[] every result that isn't null.
  return copyOf<char16_t>(isText(text) ? text : u"");
}
char* btk_strdup_wcs_to_mbs(const char16_t* text) {
  return text ? copyOf(btkNarrowText(text).view()) : nullptr;
}
char16_t* btk_strdup_mbs_to_wcs(const char* text) {
  if (!text) return nullptr;
  return copyOf(btkWideText(isText(text) ? text : "").view());
}

// ---- Lengths

size_t btk_strlen_guarded(const char* text) {
  // Converts first, because the result counts 16-bit units: "é漢" has 5 bytes but length 2.
  return isText(text) ? btkWideText(text).view().size() : 0;
}
size_t btk_wcslen_guarded(const char16_t* text) {
  return isText(text) ? std::char_traits<char16_t>::length(text) : 0;
}

// ---- Parts

char* btk_str_tokenize(char* text, const char* separators, char** position) {
  return tokenize(text, separators, position);
}
char16_t* btk_wcs_tokenize(char16_t* text, const char16_t* separators, char16_t** position) {
  return tokenize(text, separators, position);
}

std::vector<const char*> btkCharSplit(const char* text) {
  std::vector<const char*> characters;
  for (; *text; text += btkCharLen(text)) characters.push_back(text);
  // With this last entry, character i reaches from entry i to entry i + 1.
  characters.push_back(text);
  return characters;
}

bool btk_str_replace_char(char* text, char from, char to) { return replaceUnit(text, from, to); }
bool btk_wcs_replace_char(char16_t* text, char16_t from, char16_t to) {
  return replaceUnit(text, from, to);
}

// ---- Comparing

bool btk_str_match(const char* text, const char* pattern) {
  return plat::MatchWildcards(std::string_view(pattern), std::string_view(text));
}
bool btk_wcs_match(const char16_t* text, const char16_t* pattern) {
  return plat::MatchWildcards(std::u16string_view(pattern), std::u16string_view(text));
}

int btk_str_icompare(const char* a, const char* b, int count) {
  const auto lower = [&](const char* text) {
    std::u16string units(btkWideText(text).view());
    // Cuts after the conversion, so that `count` means 16-bit units and not bytes. With a count of
    // 1, "Äb" and "äc" both become "ä" and are equal.
    if (count > 0) units.resize(std::min<size_t>(units.size(), count));
    btk_wcslwr(units.c_str(), units.data());
    return units;
  };
  return lower(a).compare(lower(b));
}
