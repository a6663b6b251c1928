// What is asked of a string's text: words, patterns, places, numbers, case.
#include "objects/xstring_text.h"

#include <cerrno>
#include <climits>
#include <cstdarg>
#include <cstdio>
#include <cstdlib>
#include <vector>

#include "toolkit/text/case.h"

namespace {

// The helpers work on either form. Callers name the character type explicitly, because it can't be
// deduced from a std::string. A view doesn't own its text, so results are copied before they leave
// a member function.
template <class Char>
using View = std::basic_string_view<Char>;

template <class Char>
View<Char> firstCharacter(View<Char> text) {
  return text.substr(0, xtextStep(text));
}

// Compares whole characters. A search for single bytes would take é for ñ, since both begin with
// 0xC3 in UTF-8. Without characters to look for, the result is false.
template <class Char>
bool startsWithOneOf(View<Char> text, View<Char> characters) {
  const View<Char> first = firstCharacter(text);
  for (; !characters.empty(); characters.remove_prefix(xtextStep(characters))) {
    if (firstCharacter(characters) == first) return true;
  }
  return false;
}

// Word number `index`, and in `count` how many words there are up to it.
template <class Char>
View<Char> findWord(View<Char> text, View<Char> separators, int index, int* count) {
  const auto isSeparator = [&](size_t at) { return startsWithOneOf(text.substr(at), separators); };
  size_t end = 0;
  // Each round skips separators and then takes a word. An `index` of -1 fits no word, so the loop
  // runs to the end of the text and leaves the number of all words in *count: 3 for " a, b  c "
  // with the separators " ,".
  for (*count = 0;; ++*count) {
    size_t start = end;
    while (start < text.size() && isSeparator(start)) start += xtextStep(text.substr(start));
    // A step doesn't lead past the end of the text, so comparing for equality is enough.
    if (start == text.size()) return {};
    end = start;
    while (end < text.size() && !isSeparator(end)) end += xtextStep(text.substr(end));
    if (*count == index) return text.substr(start, end - start);
  }
}

template <class Char>
xstring takeToken(View<Char> text, View<Char> separators, int* position, xstring* separator) {
  // A position behind the end leaves an empty text. The token is then empty, the separator nil and
  // the position unchanged.
  text.remove_prefix(xtextOffset(text, *position));
  size_t size = 0;
  while (size < text.size() && !startsWithOneOf(text.substr(size), separators)) {
    size += xtextStep(text.substr(size));
    ++*position;
  }
  // The token is copied before *separator changes, as that may be the very string that `text`
  // looks into. The std::basic_string supplies the terminating zero that a view lacks.
  const xstring token = std::basic_string<Char>(text.substr(0, size)).c_str();
  if (size < text.size()) {
    *separator = std::basic_string<Char>(firstCharacter(text.substr(size))).c_str();
    ++*position;
  } else {
    *separator = {};
  }
  return token;
}

// Takes one element other than '*' from the front of `pattern`; true when `character` fits it.
template <class Char>
bool matchCharacter(View<Char>& pattern, View<Char> character) {
  const auto take = [&] {
    const View<Char> first = firstCharacter(pattern);
    pattern.remove_prefix(first.size());
    return first;
  };
  // Moves the caller's pattern on even when the character turns out not to fit; matchText sets it
  // back in that case. The pattern must not be empty here.
  const View<Char> first = take();
  if (first[0] == '?') return true;
  // A '\' at the end of the pattern has nothing to protect and is compared like other characters.
  if (first[0] == '\\' && !pattern.empty()) return take() == character;
  if (first[0] != '[') return first == character;

  // Characters of equal length compare like their bytes, longer ones have higher codes.
  const auto isBelow = [](View<Char> a, View<Char> b) {
    return a.size() != b.size() ? a.size() < b.size() : a < b;
  };
  bool found = false;
  // Reads on after a hit, so that the pattern ends up behind the ']'.
  while (!pattern.empty()) {
    const View<Char> low = take();
    if (low[0] == ']') return found;
    View<Char> high = low;
    // A '-' makes a range only with a character other than ']' behind it. Otherwise it is the next
    // member of the set.
    if (pattern.size() > 1 && pattern[0] == '-' && pattern[1] != ']') {
      take();
      high = take();
    }
    // For "[é-ó]" the bytes C3 A9, C3 B1 and C3 B3 put ñ inside. A range with its ends exchanged
    // contains nothing.
    found |= !isBelow(character, low) && !isBelow(high, character);
  }
  return false;  // not closed
}

// When a character doesn't fit, only the last '*' can take one more.
template <class Char>
bool matchText(View<Char> text, View<Char> pattern) {
  // Where to resume: the text from which the last '*' has yet to take characters, and the pattern
  // behind that '*'.
  View<Char> starText, starPattern;
  bool hasStar = false;
  while (true) {
    if (!pattern.empty() && pattern[0] == '*') {
      pattern.remove_prefix(1);
      if (pattern.empty()) return true;
      hasStar = true;
      starText = text;
      starPattern = pattern;
      continue;
    }
    // Going back would not help here: if the '*' took more, even less text would be left for the
    // same pattern.
    if (text.empty()) return pattern.empty();
    const View<Char> character = firstCharacter(text);
    if (!pattern.empty() && matchCharacter(pattern, character)) {
      text.remove_prefix(character.size());
      continue;
    }
    if (!hasStar) return false;
    // For "abcbd" and "a*bd" the '*' first takes nothing, and "bd" fails at "c". It then takes "b"
    // and "bc", after which "bd" fits. There is a character to take, because `text` is a part of
    // starText and isn't empty.
    starText.remove_prefix(xtextStep(starText));
    text = starText;
    pattern = starPattern;
  }
}

template <class Char>
int findPart(View<Char> text, View<Char> part) {
  const size_t offset = text.find(part);
  if (offset == View<Char>::npos) return -1;
  int position = 0;
  // Turns the offset in the array into a number of characters: in "añc" the offset 3 becomes
  // position 2.
  for (size_t i = 0; i < offset; i += xtextStep(text.substr(i))) position++;
  return position;
}

// False when nothing was replaced.
template <class Char>
bool substitute(View<Char> text, View<Char> from, View<Char> to, int first, int count,
                std::basic_string<Char>* result) {
  // An empty `from` would be found at the same place forever. With equal texts the string can keep
  // its shared text.
  if (from.empty() || from == to) return false;
  size_t done = 0;
  // Searches the old text, so a replacement that contains `from` isn't replaced again. A negative
  // `count` doesn't reach 0 and thus sets no limit.
  for (size_t at = 0; count != 0 && (at = text.find(from, at)) != text.npos; at += from.size()) {
    if (first > 1) {
      first--;
      continue;
    }
    *result += text.substr(done, at - done);
    *result += to;
    // Everything before `done` is already in the result. As `from` isn't empty, `done` is above 0
    // once something was replaced.
    done = at + from.size();
    if (count > 0) count--;
  }
  *result += text.substr(done);
  return done > 0;
}

// The buffer has room for as many units as the text plus the terminating zero, so `map` must not
// write more than that. The zero is removed again.
std::u16string mapCase(std::u16string text, int (*map)(const char16_t*, char16_t*)) {
  std::u16string mapped(text.size() + 1, 0);
  map(text.c_str(), mapped.data());
  mapped.pop_back();
  return mapped;
}

}  // namespace

// The separators are converted to the form of the text. Without separators, a text that isn't
// empty is one word.
int xstring::GetNWords(const xstring& separators) const {
  if (IsNull()) return 0;
  int count;
  if (text_->isWide) {
    findWord<char16_t>(text_->wide, separators.wide(), -1, &count);
  } else {
    findWord<char>(text_->narrow, separators.c_str(), -1, &count);
  }
  return count;
}

xstring xstring::GetWord(int index, const xstring& separators) const {
  if (IsNull() || index < 0) return "";
  int count;
  if (text_->isWide) {
    const auto word = findWord<char16_t>(text_->wide, separators.wide(), index, &count);
    return std::u16string(word).c_str();
  }
  return std::string(findWord<char>(text_->narrow, separators.c_str(), index, &count)).c_str();
}

// A string without text is cut like an empty one: the token is "" and the separator nil.
xstring xstring::GetToken(int* position, const xstring& separators, xstring* separator) const {
  if (!IsNull() && text_->isWide) {
    return takeToken<char16_t>(text_->wide, separators.wide(), position, separator);
  }
  return takeToken<char>(c_str(), separators.c_str(), position, separator);
}

// Without text nothing matches, not even "*", whereas an empty text does match it.
bool xstring::Match(const xstring& pattern) const {
  if (IsNull() || pattern.IsNull()) return false;
  return text_->isWide ? matchText<char16_t>(text_->wide, pattern.wide())
                       : matchText<char>(text_->narrow, pattern.c_str());
}

int xstring::Pos(const xstring& part) const {
  if (IsNull() || part.IsNull()) return -1;
  return text_->isWide ? findPart<char16_t>(text_->wide, part.wide())
                       : findPart<char>(text_->narrow, part.c_str());
}

// The string is assigned only after a replacement, and then from a finished copy, so `from` and
// `to` may be this string itself. A `to` without text removes the occurrences.
void xstring::Substitute(const xstring& from, const xstring& to, int first, int count) {
  if (IsNull()) return;
  if (text_->isWide) {
    std::u16string result;
    if (substitute<char16_t>(text_->wide, from.wide(), to.wide(), first, count, &result)) {
      *this = result.c_str();
    }
  } else {
    std::string result;
    if (substitute<char>(text_->narrow, from.c_str(), to.c_str(), first, count, &result)) {
      *this = result.c_str();
    }
  }
}

xstring xstring::Substring(int start, int end) const {
  // Keeps nil and uninit as they are; they have no buffer to read from.
  if (IsEmpty()) return *this;
  return text_->isWide ? xstring(text_->wide.c_str(), start, end)
                       : xstring(text_->narrow.c_str(), start, end);
}

// The result is made from the wide form, even for a narrow text. Its positions therefore count
// 16-bit units.
xstring xstring::ToLower() const {
  return IsEmpty() ? *this : xstring(mapCase(text_->getWide(), btk_wcslwr).c_str());
}

xstring xstring::ToUpper() const {
  return IsEmpty() ? *this : xstring(mapCase(text_->getWide(), btk_wcsupr).c_str());
}

// ---- Numbers

namespace {

template <class Number, class Parse>
bool parseWhole(const char* text, Number* value, Parse parse) {
  // A number out of range is reported through errno alone, so it must be 0 before the call. The
  // caller's value is put back afterwards.
  const int before = errno;
  errno = 0;
  char* end;
  const auto number = parse(text, &end);
  // `end` stays at the start for "" and " ", and stops at the "x" of "12x".
  const bool valid = errno == 0 && end != text && !*end;
  errno = before;
  if (valid && value) *value = number;
  return valid;
}

}  // namespace

bool xstring::ToInt(int* value) const {
  long number;
  // 3000000000 fits into a long of 64 bits and is refused by the comparison with INT_MAX. When
  // parsing fails, `number` has no value, but isn't read either.
  if (!parseWhole(c_str(), &number, [](auto* text, char** end) { return strtol(text, end, 10); }) ||
      number < INT_MIN || number > INT_MAX) {
    return false;
  }
  if (value) *value = static_cast<int>(number);
  return true;
}

bool xstring::ToDouble(double* value) const { return parseWhole(c_str(), value, strtod); }

xstring xstring::Printf(const char* format, ...) {
  va_list arguments, again;
  va_start(arguments, format);
  // The first vsnprintf uses up its arguments, so the second one needs a copy.
  va_copy(again, arguments);
  char text[2056];
  const int length = vsnprintf(text, sizeof text, format, arguments);
  xstring result;
  // The length doesn't include the terminating zero, so 2055 characters are the most that fit.
  // After a negative length, which reports an error, the result stays nil.
  if (length >= 0 && size_t(length) < sizeof text) {
    result = text;
  } else if (length >= 0) {
    std::string longer(length, 0);
    // The size includes the zero that a std::string keeps behind its characters; without the 1 the
    // last character would be cut off.
    vsnprintf(longer.data(), longer.size() + 1, format, again);
    result = longer.c_str();
  }
  va_end(again);
  va_end(arguments);
  return result;
}
