#include "platform/plat/letters.h"

#include <locale.h>
#include <unicode/unorm2.h>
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
  const std::u16string apart = ToUtf16(utf8);
  UErrorCode status = U_ZERO_ERROR;
  const UNormalizer2* composer = unorm2_getNFCInstance(&status);
  std::u16string joined(apart.size(), u'\0');
  const auto convert = [&] {
    return unorm2_normalize(composer, apart.data(), static_cast<int32_t>(apart.size()),
                            joined.data(), static_cast<int32_t>(joined.size()), &status);
  };
  int32_t length = convert();
  if (status == U_BUFFER_OVERFLOW_ERROR) {  // a few Indic and Hebrew letters only exist apart
    status = U_ZERO_ERROR;
    joined.resize(length);
    length = convert();
  }
  if (U_FAILURE(status)) return std::string(utf8);
  joined.resize(length);
  return ToUtf8(joined);
}

std::string_view TakeCharacter(std::string_view* text) {
  uint32_t c = 0;
  const std::string_view character = text->substr(0, std::max<size_t>(1, Sequence(*text, &c)));
  text->remove_prefix(character.size());
  return character;
}

}  // namespace plat
