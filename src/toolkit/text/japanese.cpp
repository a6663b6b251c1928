// Converts single Japanese characters between JIS, Shift-JIS, EUC and packed codes (see legacy.h).

#include <algorithm>
#include <cctype>
#include <cstdio>
#include <cstring>
#include <string>
#include <utility>

#include "toolkit/text/code_page.h"
#include "toolkit/text/copies.h"
#include "toolkit/text/language.h"
#include "toolkit/text/legacy.h"
#include "toolkit/unicode/ascii.h"
#include "toolkit/unicode/callbacks.h"

namespace {

constexpr int32_t kMostEuc = 520;  // size of the buffer in which a thread keeps a converted text

uint8_t number(char byte) { return static_cast<uint8_t>(byte); }

bool hasPackedCodes(int32_t language) {
  return lang_is_multibyte(language) && lang_code_page(language) != 0;
}

int32_t hexDigits(const char* digits) {
  if (!btk_is_hex_digit(digits[0]) || !btk_is_hex_digit(digits[1])) return -1;
  return btk_hex_value(digits[0]) << 4 | btk_hex_value(digits[1]);
}

}  // namespace

// ---- JIS, Shift-JIS and EUC

void jis_to_sjis_pair(char pair[2]) {
  const int row = number(pair[0]), cell = number(pair[1]);
  if (row == 0) return;
  pair[0] = static_cast<char>((row + 1) / 2 + (row < 0x5F ? 0x70 : 0xB0));
  pair[1] = static_cast<char>(cell + (row % 2 == 0 ? 0x7E : cell < 0x60 ? 0x1F : 0x20));
}
void sjis_to_jis_pair(char pair[2]) {
  const int lead = number(pair[0]), trail = number(pair[1]);
  if (lead == 0) return;
  const bool isOddRow = trail < 0x9F;
  pair[0] = static_cast<char>((lead - (lead < 0xA0 ? 0x70 : 0xB0)) * 2 - isOddRow);
  pair[1] = static_cast<char>(trail - (!isOddRow ? 0x7E : trail < 0x80 ? 0x1F : 0x20));
}
int32_t euc_char_len(char lead) { return number(lead) < 0x80 ? 1 : lead == '\x8F' ? 3 : 2; }

int32_t sjis_str_to_euc(const char* source, int32_t size, char* destination, int32_t* characters) {
  const btkCodePage sjis(lang_code_page(BTK_JAPANESE)), euc(lang_code_page(BTK_JAPANESE), true);
  *characters = 0;
  while (*source != 0) {
    const int32_t length = sjis.length(source);
    char16_t unit;
    btkPageCharacter character;
    if (sjis.read(&unit, source, length)) character = euc.write(unit);
    if (character.count == 0) character = {{' '}, 1};
    if (character.count >= size) break;
    destination = std::copy_n(character.bytes, character.count, destination);
    size -= character.count;
    source += length;
    (*characters)++;
  }
  if (size > 0) *destination = 0;
  return *source != 0;
}
int32_t sjis_text_to_euc(const char* text, const char** result, int32_t* characters,
                         int32_t* bytes) {
  static constinit thread_local char converted[kMostEuc] = {};
  int32_t isTooLong = 0;
  *result = text;
  *characters = 0;
  if (lang_get_current() == BTK_JAPANESE) {
    isTooLong = sjis_str_to_euc(text, kMostEuc, converted, characters);
    *result = converted;
  }
  *bytes = static_cast<int32_t>(strlen(*result));
  return isTooLong;
}
char* sjis_str_to_euc_dup(const char* source) {
  if (!source) return nullptr;
  std::string euc(2 * strlen(source) + 1, 0);
  int32_t characters = 0;
  sjis_str_to_euc(source, static_cast<int32_t>(euc.size()), euc.data(), &characters);
  return str_dup(euc.c_str());
}

// ---- Packed codes

int32_t wc16_to_euc(char bytes[3], uint16_t code) {
  const auto high = static_cast<char>(code >> 8), low = static_cast<char>(code);
  const bool isHigh = code & 0x8000, isLow = code & 0x80;
  const btkPageCharacter character =
      isHigh && isLow ? btkPageCharacter{{high, low}, 2}
      : isHigh        ? btkPageCharacter{{'\x8F', high, static_cast<char>(low | 0x80)}, 3}
      : isLow         ? btkPageCharacter{{'\x8E', low}, 2}
                      : btkPageCharacter{{low}, 1};
  std::copy_n(character.bytes, character.count, bytes);
  return character.count;
}
int32_t euc_to_wc16(uint16_t* code, const char* bytes, int32_t count) {
  const int32_t whole = euc_char_len(*bytes);
  if (count < whole) return 0;
  const auto length = static_cast<int32_t>(1 + strnlen(bytes + 1, whole - 1));
  *code = euc_pack_code(bytes, length);
  return length;
}

uint16_t wc16_set_euc_bits(uint16_t code) { return code < 256 ? code : code | 0x8080; }
uint16_t wc16_set_ss3_bit(uint16_t code) { return code < 256 ? code : code | 0x8000; }
uint16_t wc16_clear_euc_bits(uint16_t code) { return code < 256 ? code : code & ~0x8080; }

int32_t wc16towc32(char16_t* unit) {
  const int32_t language = lang_get_current();
  if (!hasPackedCodes(language)) return 1;
  char bytes[4] = {static_cast<char>(*unit >> 8), static_cast<char>(*unit)};
  if (language == BTK_JAPANESE) {
    bytes[wc16_to_euc(bytes, *unit)] = 0;
  } else if (*unit < 256) {
    bytes[0] = std::exchange(bytes[1], 0);
  }
  char16_t text[4];
  *unit = *euc_str_to_unicode_str(text, bytes);
  return 1;
}
int32_t wc32towc16(uint16_t* code, char16_t unit) {
  const int32_t language = lang_get_current();
  *code = unit;
  if (!hasPackedCodes(language)) return 1;
  const btkPageCharacter character = btkCodePage::ofSession().write(unit);
  if (character.count == 0) return -1;
  const char* const bytes = character.bytes;
  *code = language == BTK_JAPANESE ? euc_pack_code(bytes, character.count)
          : character.count == 1   ? number(*bytes)
                                   : number(*bytes) << 8 | number(bytes[1]);
  return 1;
}
uint16_t unicode_to_wchar(char16_t unit) {
  uint16_t code = 0;
  if (!lang_is_hebrew(lang_get_current())) return wc32towc16(&code, unit) == 1 ? code : 0;
  return number(*btkCodePage::ofSession().write(unit).bytes);
}

int32_t hex_to_wchar(char16_t* unit, const char* digits, bool alsoChinese) {
  const int32_t language = lang_get_current();
  if (language != BTK_JAPANESE && !(alsoChinese && language == BTK_CHINESE_CN)) return 0;
  const int32_t high = hexDigits(digits), low = high < 0 ? -1 : hexDigits(digits + 2);
  if (low < 0) return 0;
  *unit = static_cast<char16_t>(high > 0 ? (high + 0x80) << 8 | (low + 0x80) : low);
  return wc16towc32(unit);
}
int32_t wchar_to_hex(char digits[5], char16_t unit) {
  const uint16_t code = lang_get_current() == BTK_JAPANESE ? unicode_to_wchar(unit) : 0;
  const bool isPair = code >> 8 > 0x80;
  snprintf(digits, 5, "%04x", isPair ? code - 0x8080 : code);
  return code != 0;
}
