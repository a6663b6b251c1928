#include "toolkit/text/one_character.h"

#include <algorithm>
#include <cstring>

#include "toolkit/memory/alloc.h"
#include "toolkit/runtime/text_mode.h"
#include "toolkit/text/languages.h"
#include "toolkit/unicode/callbacks.h"
#include "toolkit/unicode/character_step.h"
#include "toolkit/unicode/characters.h"
#include "toolkit/unicode/converters.h"
#include "toolkit/unicode/encodings.h"

namespace {

// ---- Narrow to narrow

btkStatus convert(decltype(btk_mbc_convert_step) step, char* to, size_t room, size_t* written,
                  int32_t targetEncoding, const char* from, size_t length, size_t* consumed,
                  int32_t sourceEncoding) {
  if (written) *written = 0;
  if (consumed) *consumed = 0;
  const size_t zeros = btk_encoding_row(sourceEncoding)->unit_size;
  if (!from || std::all_of(from, from + std::min(length, zeros), [](char c) { return c == 0; })) {
    return BTK_E_OK;
  }
  const btkConverter target(targetEncoding), source(sourceEncoding);
  if (!target) return btk_status_from_uerror(target.error);
  if (!source) return btk_status_from_uerror(source.error);
  btkStatus status;
  char* end = to;
  const char* next = from;
  if (!step(&end, room, target, &next, length, source, &status)) return status;
  if (written) *written = end - to;
  if (consumed) *consumed = next - from;
  return BTK_E_OK;
}

btkStatus copy(char* to, size_t room, size_t* written, const char* from, size_t length,
               size_t* consumed, int32_t encoding) {
  char character[8];
  size_t bytes;
  if (written) *written = 0;
  const btkStatus status = btk_mbc_convert(character, sizeof(character), nullptr, encoding, from,
                                           length, &bytes, encoding);
  if (consumed) *consumed = bytes;
  if (status != BTK_E_OK || bytes == 0) return status;
  if (!to || room < bytes) return BTK_E_OVERFLOW;
  memcpy(to, from, bytes);
  if (written) *written = bytes;
  return BTK_E_OK;
}

// Converts a character from the encoding `source` to `target`. If both numbers stand for the same
// encoding, and Unicode mode is off (so that narrow text isn't always UTF-8), a valid character is
// copied unchanged.
btkStatus convertNarrow(char* to, size_t room, size_t* written, int32_t target, const char* from,
                        size_t length, size_t* consumed, int32_t source) {
  if (!btk_unicode_mode() && strcmp(btk_encoding_name(source), btk_encoding_name(target)) == 0) {
    return copy(to, room, written, from, length, consumed, source);
  }
  return btk_mbc_convert(to, room, written, target, from, length, consumed, source);
}

// ---- Unicode

template <class Unit>
constexpr int32_t kEncoding = sizeof(Unit) == 1   ? BTK_ENC_UTF8
                              : sizeof(Unit) == 2 ? BTK_ENC_UTF16LE
                                                  : BTK_ENC_UTF32LE;

template <class To, class From>
int convertOne(To* to, size_t room, int32_t targetEncoding, const From* from, size_t length,
               int32_t sourceEncoding) {
  const btkConverter target(targetEncoding), source(sourceEncoding);
  if (!target || !source) return -1;
  auto* const start = reinterpret_cast<char*>(to);
  char* end = start;
  auto* next = reinterpret_cast<const char*>(from);
  btkStatus status;
  if (!btk_mbc_convert_step(&end, room * sizeof(To), target, &next, length * sizeof(From), source,
                            &status)) {
    return -1;
  }
  return static_cast<int>((end - start) / sizeof(To));
}

template <class To>
int fromNative(To* to, size_t room, const char* from, size_t length) {
  if (!from || length == 0 || *from == 0) return 0;
  return convertOne(to, room, kEncoding<To>, from, length, BTK_ENC_NATIVE);
}

// Converts the first character of a text to the system's encoding and returns the number of bytes
// written, or -1 on failure. `units` is the number of the character's code units. If that is 0 or
// -1, there was no valid character, and the same number is returned.
template <class From>
int toNative(char* to, size_t room, const From* from, int units) {
  return units > 0 ? convertOne(to, room, BTK_ENC_NATIVE, from, units, kEncoding<From>) : units;
}

template <class To>
int fromWide(To* to, size_t room, char16_t unit) {
  if (!to) return 0;
  const btkConverter target(kEncoding<To>), native(BTK_ENC_NATIVE);
  if (!target || !native) return -1;
  auto* const start = reinterpret_cast<char*>(to);
  char* end = start;
  btkStatus status;
  if (!btk_wchar_to_mbc(&end, room * sizeof(To), target, unit, native, &status)) return -1;
  return static_cast<int>((end - start) / sizeof(To));
}

template <class From>
int toWide(char16_t* unit, const From* from, int units) {
  if (units <= 0) return units;
  const btkConverter native(BTK_ENC_NATIVE), source(kEncoding<From>);
  if (!native || !source) return -1;
  auto* next = reinterpret_cast<const char*>(from);
  btkStatus status;
  return btk_mbc_to_wchar(unit, native, &next, units * sizeof(From), source, &status) ? units : -1;
}

// ---- Old codes

constexpr int32_t kLastWithCodes = 18;
constexpr int32_t kJapanese = 2, kTaiwan = 9, kChina = 10;  // numbers of text/languages.h

// Returns the character that a language's encoding before Unicode uses for a sign. Some signs, such
// as dashes, have several similar characters in Unicode, but only one in the old encoding.
char16_t knownSign(char16_t character, int32_t language) {
  static constexpr char16_t kSigns[][2] = {
      {0x2015, 0x2014}, {0x2225, 0x2016}, {0xFF0D, 0x2212}, {0xFF5E, 0x301C}, {0xFFE4, 0x00A6}};
  if (language == kChina && character == 0x2015) return 0x2014;
  if (language == kJapanese) {
    for (const auto& sign : kSigns) {
      if (character == sign[0]) return sign[1];
    }
  }
  return character;
}

}  // namespace

btkStatus btk_mbc_convert(char* to, size_t room, size_t* written, int32_t targetEncoding,
                          const char* from, size_t length, size_t* consumed,
                          int32_t sourceEncoding) {
  return convert(btk_mbc_convert_step, to, room, written, targetEncoding, from, length, consumed,
                 sourceEncoding);
}
btkStatus btk_mbc_convert_short(char* to, size_t room, size_t* written, int32_t targetEncoding,
                                const char* from, size_t length, size_t* consumed,
                                int32_t sourceEncoding) {
  return convert(btk_mbc_convert_step4, to, room, written, targetEncoding, from, length, consumed,
                 sourceEncoding);
}

#define BETWEEN(name, source, target)                                                \
  btkStatus btk_mbc_##name(char* to, size_t room, size_t* written, const char* from, \
                           size_t length, size_t* consumed) {                        \
    return convertNarrow(to, room, written, target, from, length, consumed, source); \
  }
BETWEEN(default_to_narrow, BTK_ENC_DEFAULT, BTK_ENC_NARROW)
BETWEEN(native_to_narrow, BTK_ENC_NATIVE, BTK_ENC_NARROW)
BETWEEN(narrow_to_default, BTK_ENC_NARROW, BTK_ENC_DEFAULT)
BETWEEN(narrow_to_native, BTK_ENC_NARROW, BTK_ENC_NATIVE)

int btk_native_char_to_u16(char16_t* to, size_t room, const char* from, size_t length) {
  return fromNative(to, room, from, length);
}
int btk_native_char_to_u32(char32_t* to, size_t room, const char* from, size_t length) {
  return fromNative(to, room, from, length);
}
int btk_u16_char_to_native(char* to, size_t room, const char16_t* from, size_t length) {
  return toNative(to, room, from, u16_char_len(from, length));
}
int btk_u32_char_to_native(char* to, size_t room, const char32_t* from, size_t length) {
  return toNative(to, room, from, u32_char_len(from, length));
}

int btk_wchar_to_u16(char16_t* to, size_t room, char16_t unit) { return fromWide(to, room, unit); }
int btk_wchar_to_u32(char32_t* to, size_t room, char16_t unit) { return fromWide(to, room, unit); }
int btk_wchar_to_u8(char* to, size_t room, char16_t unit) { return fromWide(to, room, unit); }
int btk_u16_char_to_wchar(char16_t* unit, const char16_t* from, size_t length) {
  return toWide(unit, from, u16_char_len(from, length));
}
int btk_u32_char_to_wchar(char16_t* unit, const char32_t* from, size_t length) {
  return toWide(unit, from, u32_char_len(from, length));
}
int btk_u8_char_to_wchar(char16_t* unit, const char* from, size_t length) {
  return toWide(unit, from, utf8_mblen(from, length));
}

btkStatus btk_u16_to_legacy_code(uint16_t* code, char16_t character, int32_t language) {
  if (!code) return BTK_E_INVALID_ARG;
  *code = 0;
  if (language < 1 || language > kLastWithCodes) return BTK_E_UNSUPPORTED;
  const int32_t encoding = btk_language_legacy_encoding(language);
  if (character == 0x20AC) {
    *code = 0xFF80;
    return BTK_E_OK;
  }
  if (encoding == BTK_ENC_LATIN1) {
    if (character > 0xFF) return BTK_E_NOT_FOUND;
    *code = character;
    return BTK_E_OK;
  }
  const btkConverter converter(encoding);
  if (!converter) return btk_status_from_uerror(converter.error);
  const char16_t known = knownSign(character, language);
  char bytes[8];
  UErrorCode error = U_ZERO_ERROR;
  const int32_t count = ucnv_fromUChars(converter, bytes, sizeof(bytes), &known, 1, &error);
  if (U_FAILURE(error)) return btk_status_from_uerror(error);
  const auto first = static_cast<uint8_t>(bytes[0]), second = static_cast<uint8_t>(bytes[1]);
  const bool isMultibyte = btk_encoding_row(encoding)->is_multibyte;
  // Windows' larger table has further characters. In the encoding itself, both bytes are at least
  // 0xA1.
  const bool isExtended = isMultibyte && btk_encoding_row(encoding)->table && count == 2 &&
                          (first < 0xA1 || second < 0xA1);
  if (isExtended) return btk_status_from_uerror(U_INVALID_CHAR_FOUND);
  if (isMultibyte && language != kTaiwan) {
    *code = euc_pack_code(bytes, count);
  } else if (count == 1) {
    *code = first;
  } else if (isMultibyte && count == 2) {
    *code = static_cast<uint16_t>(first << 8 | second);
  } else {
    return BTK_E_INTERNAL_ERROR;
  }
  return BTK_E_OK;
}

void btk_free_record_list(btkTextRecord* records, int32_t count) {
  if (!records || count < 1) return;
  for (int32_t i = 0; i < count; i++) btk_dealloc(records[i].text);
  btk_dealloc(records);
}
