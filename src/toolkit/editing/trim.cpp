/*
 * These functions remove or replace characters in terminated texts, mostly in the caller's buffer.
 * Ends are cut by `cutEnd`, which moves the terminator forward, with a condition that decides
 * which characters go. Starts are handled in two ways: `wstr_trim` moves the text to the front of
 * its buffer, while others return a pointer to the first character that is kept. Such a pointer
 * may lie inside the buffer, so the caller must still keep the original address if it has to free
 * the memory.
 */
#include "toolkit/editing/trim.h"

#include <algorithm>
#include <cstring>
#include <string_view>

#include "toolkit/runtime/text_slots.h"
#include "toolkit/text/wide.h"
#include "toolkit/unicode/ascii.h"

namespace {

bool isSpace(char byte) { return btk_is_space(byte); }
bool isSpace(char16_t unit) { return btk_iswspace(unit); }

// Stops at length 0, so a text of dropped characters only becomes empty. The terminator is written
// even if nothing is cut, so the text must be writable.
template <class Unit, class IsDropped>
void cutEnd(Unit* text, IsDropped isDropped) {
  size_t length = std::char_traits<Unit>::length(text);
  while (length > 0 && isDropped(text[length - 1])) length--;
  text[length] = 0;
}

bool isAnyOf(char16_t unit, std::u16string_view set) { return set.find(unit) != set.npos; }

}  // namespace

void wstr_trim(char16_t* text) {
  const char16_t* begin = text;
  wstr_skip_space(&begin);
  // Copies the terminator too. The two ends follow different rules: the start loses all that
  // isSpace accepts, the end only blanks, tabs and newlines, so "a\r" keeps its last character.
  std::copy_n(begin, wstrlen(begin) + 1, text);
  wstr_trim_end(text);
}

void wstr_trim_end(char16_t* text) {
  cutEnd(text, [](char16_t unit) { return isAnyOf(unit, u" \t\n"); });
}

int32_t wstr_trim_cr_end(char16_t* text) {
  cutEnd(text, [](char16_t unit) { return unit == '\r'; });
  return 0;
}

int32_t wstr_trim_space_end(char16_t* text) {
  cutEnd(text, [](char16_t unit) { return isSpace(unit); });
  return 0;
}

char16_t* wstr_trim_space_both(char16_t* text) {
  if (!text) return nullptr;
  // With the end cut first, a text of white space only is already empty when the loop below
  // starts.
  wstr_trim_space_end(text);
  while (isSpace(*text)) text++;
  return text;
}

void wstr_skip_space(const char16_t** text) {
  while (isSpace(**text)) ++*text;
}

char* str_trim_line(char* text) {
  if (!text) return nullptr;
  while (isSpace(*text)) text++;
  // The newline is searched after the leading white space was skipped, and the end is trimmed
  // after the cut. So "a \n b" becomes "a", without the blank before the newline.
  cutEnd(str_cut_newline(text), [](char byte) { return isSpace(byte); });
  return text;
}

// Only blanks and tabs count as blank, so a text with a newline doesn't. Null does.
bool wstr_is_blank(const char16_t* text) {
  return !text || std::u16string_view(text).find_first_not_of(u" \t") == std::u16string_view::npos;
}

bool str_is_space_only(const char* text) {
  while (isSpace(*text)) text++;
  return !*text;
}

// `last` is inclusive. A terminator before it ends the range early, and an empty range counts as
// white space.
bool str_range_is_space(const char* first, const char* last) {
  while (first <= last && isSpace(*first)) first++;
  return first > last || !*first;
}

// `width` includes the terminator, and the buffer must have that size. "ab" with width 5 gets 2
// blanks and a terminator at index 4. Empty texts and those with no space left stay unchanged.
bool str_pad_right(char* text, int32_t width) {
  const auto length = static_cast<int64_t>(strlen(text));
  if (length == 0 || length >= width) return false;
  memset(text + length, ' ', width - 1 - length);
  text[width - 1] = 0;
  return true;
}

char* str_cut_newline(char* text) {
  if (text) text[strcspn(text, "\n")] = 0;
  return text;
}

char16_t* wstr_cut_last_newline(char16_t* text) {
  if (!text) return nullptr;
  // Everything after the last newline goes as well: "a\nb\nc" becomes "a\nb".
  const size_t last = std::u16string_view(text).rfind(u'\n');
  if (last != std::u16string_view::npos) text[last] = 0;
  return text;
}

char16_t* wstr_dot_tail(char16_t* text) {
  if (!text) return nullptr;
  const size_t length = wstrlen(text);
  const size_t dots = std::min<size_t>(length, 3);
  // The length stays the same: "abcdef" becomes "abc...", and a text of up to 3 units becomes dots
  // only.
  std::fill_n(text + length - dots, dots, u'.');
  return text;
}

void str_remove_pattern_heads(char* text, const char* pattern) {
  // strstr finds an empty pattern everywhere, even at the terminator, so the loop would run beyond
  // the text.
  if (!*pattern) return;
  char* end = text;
  while (const char* found = strstr(text, pattern)) {
    end = std::copy(text, const_cast<char*>(found), end);
    // Only the first byte of each occurrence is left out, and the search goes on right behind it.
    // With the pattern "ab", "xabab" becomes "xbb". Occurrences that overlap are found too.
    text += found - text + 1;
  }
  // The remainder can overlap its new place, so memmove is needed; the added byte is the
  // terminator.
  memmove(end, text, strlen(text) + 1);
}

char* str_keep_printable(const char* source, char* destination) {
  for (; *source; source++) {
    // Bytes above 127 belong to characters that aren't ASCII, so they are kept.
    const auto byte = static_cast<unsigned char>(*source);
    if (isSpace(*source) || (byte >= ' ' && byte != 127)) *destination++ = *source;
  }
  *destination = 0;
  // This is the address of the terminator, not the start, so a caller can append there or compute
  // the length.
  return destination;
}
