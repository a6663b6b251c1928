#include "platform/plat/letters.h"

#include <locale.h>
#include <wctype.h>

#include <algorithm>
#include <cstdint>

#include "platform/plat/ascii.h"
#include "platform/plat/text.h"
#include "platform/plat/utf8.h"

namespace plat {
namespace {

// Converts a letter to lower case, or to upper case.
uint32_t MapCase(uint32_t c, bool toUpper) {
  if (c < 0x80) return toUpper ? ToUpper(static_cast<char>(c)) : ToLower(static_cast<char>(c));
  // U+0130 (I with a dot) and U+0131 (i without one) are a pair, as in the toolkit: if they became
  // "i" and "I", names with different letters would be the same.
  if (c == 0x130 || c == 0x131) return toUpper ? 0x130 : 0x131;
  static const locale_t neutral = newlocale(LC_CTYPE_MASK, "C.UTF-8", nullptr);
  if (!neutral) return c;
  const uint32_t mapped = toUpper ? towupper_l(c, neutral) : towlower_l(c, neutral);
  return mapped < 0x80 ? c : mapped;
}

// Converts a letter so that all its forms give the same result. Lower case isn't enough for this:
// a small sigma has another form at the end of a word.
uint32_t Fold(uint32_t c) { return MapCase(c < 0x80 ? c : MapCase(c, true), false); }

// Removes the first character from `text` and returns it. A byte that isn't valid UTF-8 is returned
// as a lone surrogate.
uint32_t Take(std::string_view* text) {
  uint32_t c = 0;
  const size_t length = Sequence(*text, &c);
  if (length == 0) c = kRawByte + static_cast<uint8_t>((*text)[0]);
  text->remove_prefix(length == 0 ? 1 : length);
  return c;
}

uint32_t TakeFolded(std::string_view* text) {
  const char first = (*text)[0];
  if ((first & 0x80) != 0) return Fold(Take(text));
  text->remove_prefix(1);
  return static_cast<uint32_t>(ToLower(first));
}

template <class Map>
std::string Mapped(std::string_view text, const Map& map) {
  std::string mapped;
  mapped.reserve(text.size());
  while (!text.empty()) {
    const uint32_t c = Take(&text);
    if ((c & ~0xFFu) == kRawByte) {
      mapped += static_cast<char>(c - kRawByte);
    } else {
      AppendUtf8(map(c), &mapped);
    }
  }
  return mapped;
}

// The letters of western languages that have an accent, by this accent.
constexpr struct {
  char16_t accent;
  std::u16string_view letters;
  std::u16string_view composed;
} kAccents[] = {
    {0x300, u"AEIOUaeiou", u"\u00C0\u00C8\u00CC\u00D2\u00D9\u00E0\u00E8\u00EC\u00F2\u00F9"},
    {0x301, u"AEIOUYaeiouy",
     u"\u00C1\u00C9\u00CD\u00D3\u00DA\u00DD\u00E1\u00E9\u00ED\u00F3\u00FA\u00FD"},
    {0x302, u"AEIOUaeiou", u"\u00C2\u00CA\u00CE\u00D4\u00DB\u00E2\u00EA\u00EE\u00F4\u00FB"},
    {0x303, u"ANOano", u"\u00C3\u00D1\u00D5\u00E3\u00F1\u00F5"},
    {0x308, u"AEIOUaeiouy", u"\u00C4\u00CB\u00CF\u00D6\u00DC\u00E4\u00EB\u00EF\u00F6\u00FC\u00FF"},
    {0x30A, u"Aa", u"\u00C5\u00E5"},
    {0x327, u"Cc", u"\u00C7\u00E7"},
};

// Returns the letter with the accent, or 0 if western languages have no such letter.
char16_t Compose(char16_t letter, char16_t accent) {
  for (const auto& row : kAccents) {
    const size_t place = row.accent == accent ? row.letters.find(letter) : row.letters.npos;
    if (place != row.letters.npos) return row.composed[place];
  }
  return 0;
}

}  // namespace

std::string Lowered(std::string_view utf8) {
  return Mapped(utf8, [](uint32_t c) { return MapCase(c, false); });
}

std::string Folded(std::string_view utf8) { return Mapped(utf8, Fold); }

int TakeStartInAnyCase(std::string_view* text, std::string_view start) {
  std::string_view rest = *text;
  while (!start.empty()) {
    if (rest.empty()) return -1;
    const uint32_t a = TakeFolded(&rest), b = TakeFolded(&start);
    if (a != b) return a < b ? -1 : 1;
  }
  *text = rest;
  return 0;
}

int CompareInAnyCase(std::string_view a, std::string_view b) {
  const int order = TakeStartInAnyCase(&a, b);
  return order != 0 ? order : !a.empty();
}

std::string Composed(std::string_view utf8) {
  std::u16string wide;
  for (const char16_t unit : ToUtf16(utf8)) {
    const char16_t letter = wide.empty() ? u'\0' : Compose(wide.back(), unit);
    if (letter) {
      wide.back() = letter;
    } else {
      wide += unit;
    }
  }
  return ToUtf8(wide);
}

std::string_view TakeCharacter(std::string_view* text) {
  uint32_t c = 0;
  const std::string_view character = text->substr(0, std::max<size_t>(1, Sequence(*text, &c)));
  text->remove_prefix(character.size());
  return character;
}

}  // namespace plat
