#include "toolkit/text/code_page.h"

#include <algorithm>
#include <cstdio>

#include "toolkit/text/language.h"
#include "toolkit/text/legacy.h"
#include "toolkit/unicode/characters.h"

namespace {

constexpr int32_t kJapanese = 932, kHebrew = 28598;
constexpr char kKatakana = '\x8E';  // precedes half-width katakana in EUC

bool isKatakana(char byte) { return byte >= '\xA1' && byte <= '\xDF'; }
bool isEucByte(char byte) { return byte >= '\xA1' && byte <= '\xFE'; }

bool isLead(int32_t page, char byte) {
  if (page == kJapanese)
    return (byte >= '\x81' && byte <= '\x9F') || (byte >= '\xE0' && byte <= '\xFC');
  return page >= 936 && page <= 950 && byte >= '\x81' && byte <= '\xFE';
}
// Returns true if a byte can be the second one of a character. It returns false for blanks, line
// ends and quotes, so these are kept if the byte before them is invalid.
bool isTrail(char byte) { return static_cast<uint8_t>(byte) >= 0x40 && byte != '\x7F'; }

btkPageCharacter sjisOfEuc(const char* bytes, int32_t count) {
  if (count == 1 && static_cast<uint8_t>(*bytes) < 0x80) return {{*bytes}, 1};
  if (count != 2) return {};
  if (*bytes == kKatakana && isKatakana(bytes[1])) return {{bytes[1]}, 1};
  if (!isEucByte(*bytes) || !isEucByte(bytes[1])) return {};
  btkPageCharacter pair = {{static_cast<char>(*bytes & 0x7F), static_cast<char>(bytes[1] & 0x7F)},
                           2};
  jis_to_sjis_pair(pair.bytes);
  return pair;
}

btkPageCharacter eucOfSjis(btkPageCharacter character) {
  char* const bytes = character.bytes;
  if (character.count == 1 && isKatakana(*bytes)) return {{kKatakana, *bytes}, 2};
  if (character.count != 2) return character;
  sjis_to_jis_pair(bytes);
  if (static_cast<uint8_t>(*bytes) > 0x7E) return {};  // the page has more rows than JIS
  return {{static_cast<char>(*bytes | 0x80), static_cast<char>(bytes[1] | 0x80)}, 2};
}

// Unicode has some signs of the Japanese standard JIS twice. Returns the one of the two that code
// page 932 contains.
char16_t signOfPage(char16_t unit) {
  constexpr char16_t kSigns[][2] = {{0x2014, 0x2015}, {0x2016, 0x2225}, {0x2212, 0xFF0D},
                                    {0x301C, 0xFF5E}, {0xA2, 0xFFE0},   {0xA3, 0xFFE1},
                                    {0xAC, 0xFFE2}};
  for (const auto& [sign, known] : kSigns) {
    if (unit == sign) return known;
  }
  return unit;
}

// Finds the EUC code of a character that code page 932 contains twice. EUC lacks the code that ICU
// uses for it, but has the other one, whose first byte is between 0xF9 and 0xFC.
btkPageCharacter findInLastRows(const btkCodePage& euc, char16_t unit) {
  for (int row = 0xF9; row <= 0xFC; row++) {
    for (int cell = 0xA1; cell <= 0xFE; cell++) {
      const btkPageCharacter pair = {{static_cast<char>(row), static_cast<char>(cell)}, 2};
      char16_t found;
      if (euc.read(&found, pair.bytes, 2) && found == unit) return pair;
    }
  }
  return {};
}

}  // namespace

btkCodePage::btkCodePage(int32_t number, bool isEuc) : number_(number), isEuc_(isEuc) {
  char name[24] = "UTF-8";
  if (number != 0) snprintf(name, sizeof(name), "windows-%d", number);
  UErrorCode error = U_ZERO_ERROR;
  converter_.reset(ucnv_open(number == kHebrew ? "ISO-8859-8" : name, &error));
  if (!converter_) return;
  ucnv_setToUCallBack(converter_.get(), UCNV_TO_U_CALLBACK_STOP, nullptr, nullptr, nullptr, &error);
  ucnv_setFromUCallBack(converter_.get(), UCNV_FROM_U_CALLBACK_STOP, nullptr, nullptr, nullptr,
                        &error);
}
btkCodePage btkCodePage::ofSession() {
  const int32_t language = lang_get_current();
  return btkCodePage(lang_code_page(language), language == BTK_JAPANESE);
}

int32_t btkCodePage::length(const char* at) const {
  if (number_ == 0) return utf8_char_bytes(at);
  if (!isEuc_) return isLead(number_, *at) && isTrail(at[1]) ? 2 : 1;
  int32_t length = 1;
  while (length < euc_char_len(*at) && isEucByte(at[length])) length++;
  return length;
}

// Reads one character. ASCII characters are copied without ICU, because some of its tables convert
// a few control characters, such as 0x1A, to others.
bool btkCodePage::read(char16_t* unit, const char* bytes, int32_t count) const {
  btkPageCharacter character = {{}, count};
  if (isEuc_) {
    character = sjisOfEuc(bytes, count);
  } else {
    std::copy_n(bytes, count, character.bytes);
  }
  *unit = static_cast<uint8_t>(*character.bytes);
  if (character.count == 1 && *unit < 0x80) return true;
  if (character.count == 0 || !converter_) return false;
  char16_t units[3];
  UErrorCode error = U_ZERO_ERROR;
  const int32_t length =
      ucnv_toUChars(converter_.get(), units, 3, character.bytes, character.count, &error);
  *unit = *units;
  return U_SUCCESS(error) && length == 1;
}
btkPageCharacter btkCodePage::write(char16_t unit) const {
  if (unit < 0x80) return {{static_cast<char>(unit)}, 1};
  if (number_ == kJapanese) unit = signOfPage(unit);
  btkPageCharacter character;
  UErrorCode error = U_ZERO_ERROR;
  if (converter_) {
    character.count = ucnv_fromUChars(converter_.get(), character.bytes, 4, &unit, 1, &error);
  }
  if (U_FAILURE(error)) return {};
  if (!isEuc_ || character.count == 0) return character;
  const btkPageCharacter euc = eucOfSjis(character);
  return euc.count > 0 ? euc : findInLastRows(*this, unit);
}
