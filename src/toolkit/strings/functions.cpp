/*
 * Finds, replaces and extracts parts, words and numbers in zero-terminated texts. The exported
 * functions choose the unit type and pass their arguments to templates, which build on searches
 * such as btkFind and btkWordsOf. Words are handled in two ways: nextWord steps over runs of
 * separators and is the base of countWords and getWord, while findWord and getWords leave the
 * splitting to btkWordsOf and its options. Numbers of either width end up in readNumber. Where
 * misuse is reported with btk_abort, the code still sets a result, because that call can return.
 */
#include "toolkit/strings/functions.h"

#include <locale.h>

#include <cerrno>
#include <climits>
#include <cmath>
#include <cstdlib>

#include "toolkit/core/abort.h"
#include "toolkit/runtime/text.h"
#include "toolkit/strings/match.h"
#include "toolkit/strings/words.h"

namespace {

template <class Unit>
using View = std::basic_string_view<Unit>;

template <class Unit>
int findPosition(View<Unit> text, View<Unit> part) {
  // btkFind gives an offset in units, but a position counts characters. In "éc" the "c" has offset
  // 2 and position 1.
  const size_t found = btkFind(text, part, 0);
  return found == text.npos ? -1 : static_cast<int>(btkCharsIn(text, found));
}

template <class Unit>
int substitute(const char* name, Unit* to, View<Unit> text, View<Unit> part, View<Unit> other,
               int first, int count) {
  // In place, a longer replacement would overwrite text that hasn't been read yet. This is checked
  // before anything is counted, so it is refused even if `part` doesn't occur. The text stays as
  // it was.
  if (to == text.data() && part.size() < other.size()) {
    btk_abort("Cannot substitute in place", name, "functions.cpp", __LINE__);
    return 0;
  }
  // Counts first, so that the replacement gets a number of occurrences that really exist. In
  // "xabyabzab", with `first` 2 and `count` 5, this leaves 2. The std::max is needed because a
  // negative limit would mean "no limit" to btkCountOccurrences, but must replace nothing here.
  count = btkCountOccurrences(text, part, first, std::max(count, 0), nullptr);
  *btkReplaceOccurrences(to, text, part, other, first, count) = 0;
  return count;
}

// Skips characters that are separators, or with `areSeparators` false, characters that aren't.
// Returns the position behind them, but at most `limit`. Doesn't read on to the end of a word that
// is longer: a caller may process it in many pieces, and each call would read all the rest.
template <class Unit>
const Unit* spanTo(const Unit* limit, const Unit* text, const Unit* separators,
                   bool areSeparators) {
  // The comparison with `limit` comes first, so the unit at `limit` is never read.
  while (text < limit && *text && btkIsOneOf(text, separators) == areSeparators) {
    text += btkCharLen(text);
  }
  // A step covers a whole character and can pass a `limit` that lies inside one. A caller may also
  // start behind `limit`.
  return std::min(text, limit);
}

// Both ends stay unchanged if there is no word. A null `limit` means that the text ends at its
// zero, so the faster-reaching span functions can be used without a bound.
template <class Unit>
bool nextWord(const Unit* text, const Unit* limit, const Unit* separators, const Unit** start,
              const Unit** end) {
  const Unit* const begin =
      limit ? spanTo(limit, text, separators, true) : text + btkSpanIn(text, separators);
  // The order matters: at `limit` there may be nothing to read, so `begin` is only dereferenced if
  // it is elsewhere.
  if (begin == limit || !*begin) return false;
  *start = begin;
  *end = limit ? spanTo(limit, begin, separators, false) : begin + btkSpanNotIn(begin, separators);
  return true;
}

template <class Unit>
int countWords(const Unit* text, const Unit* separators) {
  int count = 0;
  // The end of each word becomes the start of the next search. `text` can be input and output at
  // once because nextWord takes its own copy of the pointer. The unit type is given since it can't
  // be deduced from the null pointer.
  for (const Unit* start; nextWord<Unit>(text, nullptr, separators, &start, &text);) count++;
  return count;
}

template <class Unit>
void getWord(const char* name, const Unit* text, int index, const Unit* separators,
             const Unit** start, const Unit** end) {
  *start = *end = text;
  // Runs index + 1 times, each time from the end of the word before. A negative index skips the
  // loop and leaves an empty range at the start of the text.
  for (; index >= 0; index--) {
    // If the words run out, both ends move to the terminating zero, so the range is empty but
    // valid even if btk_abort returns. For index 2 in "  a  bc " that is offset 8.
    if (nextWord<Unit>(*end, nullptr, separators, start, end)) continue;
    *start = *end = *end + View<Unit>(*end).size();
    btk_abort("Word index is out of range", name, "functions.cpp", __LINE__);
    return;
  }
}

template <class Unit>
const Unit* findWord(View<Unit> text, int index, View<Unit> separators, uint32_t options) {
  // The result points into `text` and isn't terminated behind the word: word 0 of "a,b" reads as
  // "a,b".
  return index < 0 ? nullptr : btkWordsOf(text, index, index, separators, options).data();
}

template <class Unit>
btkBasicString<Unit> getWords(View<Unit> text, int first, int count, View<Unit> separators,
                              uint32_t options) {
  if (first < 0 || count <= 0) return btkBasicString<Unit>(View<Unit>());
  // `last` is inclusive, and -1 stands for the end of the text. The test avoids an overflow of the
  // sum: with `first` 1 and `count` INT_MAX, first + count would be too large for an int.
  const int last = count > INT_MAX - first ? -1 : first + count - 1;
  return btkBasicString<Unit>(btkWordsOf(text, first, last, separators, options));
}

// The unnamed last parameter only selects the overload by its type, so that readNumber can call
// both in the same way.
int32_t parse(const char* text, char** end, int32_t) { return btk_strtol(text, end, 10); }
double parse(const char* text, char** end, double) {
  // Use the locale "C", because the locale of the process may have a decimal comma.
  const double number = strtod_l(text, end, newlocale(LC_ALL_MASK, "C", nullptr));
  // A number near 0 is in range, even if it isn't exact. "Information" doesn't begin with infinity.
  errno = std::isfinite(number) ? 0 : ERANGE;
  return number;
}

template <class Number>
size_t readNumber(const char* text, Number* value) {
  const int kept = errno;
  // The C library doesn't reset errno on success, so an old error would look like a failure of
  // this conversion. The caller's value is put back below.
  errno = 0;
  char* end = nullptr;
  const Number number = parse(text, &end, Number());
  // An out-of-range number such as 3000000000 for int32_t counts as nothing read, and `value`
  // keeps its content.
  const size_t size = errno == 0 ? end - text : 0;
  if (size > 0) *value = number;
  errno = kept;
  return size;
}

template <class Number>
bool isNumber(const char* text, Number* value) {
  // Reads into a local variable, because the number may be followed by other characters. For "42x"
  // the size is 2 and text[2] is 'x', so the result is false and `value` isn't touched.
  Number number;
  const size_t size = readNumber(text, &number);
  if (size == 0 || text[size]) return false;
  if (value) *value = number;
  return true;
}

}  // namespace

// ---- Occurrences

int btkStringFindOccurrences(const char* text, const char* part, int first, int limit,
                             size_t* offset) {
  return btkCountOccurrences<char>(text, part, first, limit, offset);
}
int btkWStringFindOccurrences(const char16_t* text, const char16_t* part, int first, int limit,
                              size_t* offset) {
  return btkCountOccurrences<char16_t>(text, part, first, limit, offset);
}

// The unit type must be given here, because it can't be deduced from a pointer where a view is
// expected.
int btkStringPos(const char* text, const char* part) { return findPosition<char>(text, part); }
int btkWStringPos(const char16_t* text, const char16_t* part) {
  return findPosition<char16_t>(text, part);
}

int btkStringSubstitute(char* to, const char* text, const char* part, const char* other, int first,
                        int count) {
  // The name is passed along so that btk_abort reports the function that was called, not the
  // shared template.
  return substitute<char>("btkStringSubstitute", to, text, part, other, first, count);
}
int btkWStringSubstitute(char16_t* to, const char16_t* text, const char16_t* part,
                         const char16_t* other, int first, int count) {
  return substitute<char16_t>("btkWStringSubstitute", to, text, part, other, first, count);
}

// ---- Words

int btkStringGetNWords(const char* text, const char* separators) {
  return countWords(text, separators);
}
int btkWStringGetNWords(const char16_t* text, const char16_t* separators) {
  return countWords(text, separators);
}

void btkStringGetWord(const char* text, int index, const char* separators, const char** start,
                      const char** end) {
  getWord("btkStringGetWord", text, index, separators, start, end);
}
void btkWStringGetWord(const char16_t* text, int index, const char16_t* separators,
                       const char16_t** start, const char16_t** end) {
  getWord("btkWStringGetWord", text, index, separators, start, end);
}

bool btkStringNextWord(const char* text, const char* limit, const char* separators,
                       const char** start, const char** end) {
  return nextWord<char>(text, limit, separators, start, end);
}
bool btkWStringNextWord(const char16_t* text, const char16_t* limit, const char16_t* separators,
                        const char16_t** start, const char16_t** end) {
  return nextWord<char16_t>(text, limit, separators, start, end);
}

const char* btk_word_find(const char* text, int index, const char* separators, uint32_t options) {
  return findWord<char>(text, index, separators, options);
}
const char16_t* btk_wword_find(const char16_t* text, int index, const char16_t* separators,
                               uint32_t options) {
  return findWord<char16_t>(text, index, separators, options);
}

void btk_word_get(const btkString& text, btkString& result, int index, const char* separators,
                  uint32_t options) {
  // `result` may be the same object as `text`: the new string is complete before the assignment
  // changes anything.
  result = getWords<char>(text.view(), index, 1, separators, options);
}
void btk_wword_get(const btkWString& text, btkWString& result, int index,
                   const char16_t* separators, uint32_t options) {
  result = getWords<char16_t>(text.view(), index, 1, separators, options);
}
void btk_words_get(const btkString& text, btkString& result, int first, int count,
                   const char* separators, uint32_t options) {
  result = getWords<char>(text.view(), first, count, separators, options);
}
void btk_wwords_get(const btkWString& text, btkWString& result, int first, int count,
                    const char16_t* separators, uint32_t options) {
  result = getWords<char16_t>(text.view(), first, count, separators, options);
}

// ---- Numbers

size_t btkReadNumber(const char* text, int32_t* value) { return readNumber(text, value); }
size_t btkReadNumber(const char* text, double* value) { return readNumber(text, value); }

bool btkStringToInt(const char* text, int32_t* value) { return isNumber(text, value); }
bool btkStringToDouble(const char* text, double* value) { return isNumber(text, value); }
bool btkWStringToInt(const char16_t* text, int32_t* value) {
  // The converted text is a temporary object that lives until the end of this statement, so its
  // pointer is valid during the call.
  return isNumber(btkNarrowText(text).text(), value);
}
bool btkWStringToDouble(const char16_t* text, double* value) {
  return isNumber(btkNarrowText(text).text(), value);
}

// ---- Patterns

bool btk_match_pattern(const char* text, const char* pattern) {
  return btkMatch<char>(text, pattern, false);
}
bool btk_wmatch_pattern(const char16_t* text, const char16_t* pattern) {
  return btkMatch<char16_t>(text, pattern, false);
}
// Differs from btk_match_pattern just in the last argument, which makes equal characters count
// before wildcards.
bool btkStringMatch(const char* text, const char* pattern) {
  return btkMatch<char>(text, pattern, true);
}
bool btkWStringMatch(const char16_t* text, const char16_t* pattern) {
  return btkMatch<char16_t>(text, pattern, true);
}
