/*
 * Converts one character by way of its code point: convert() reads it with the source converter
 * and writes it with the target converter. The functions for 16-bit units add a second step
 * through the narrow encoding, with a small local buffer in between. Positions are advanced in
 * local copies and stored only after success, so the caller can try again from the same place.
 * Each converter is reset before it is used, so no state is carried over from an earlier call.
 */
#include "toolkit/unicode/character_step.h"

#include <unicode/utf16.h>

#include <algorithm>

#include "toolkit/unicode/characters.h"
#include "toolkit/unicode/converters.h"

namespace {

constexpr size_t kLongest = 8;  // longest character in bytes
constexpr size_t kShort = 4;

bool isAscii(UChar32 character) { return character >= 0 && character < 0x80; }

// Returns true for converters that use a table. With them, ASCII characters must be copied instead
// of converted, because some of ICU's tables exchange control characters.
bool hasTable(const UConverter* converter) {
  const UConverterType type = ucnv_getType(converter);
  return type == UCNV_SBCS || type == UCNV_MBCS;
}

bool convert(char** to, size_t room, UConverter* target, const char** from, size_t length,
             UConverter* source, btkStatus* status) {
  const char* next = *from;
  char* end = *to;
  UErrorCode error = U_ZERO_ERROR;
  ucnv_resetToUnicode(source);
  UChar32 character = ucnv_getNextUChar(source, &next, next + length, &error);
  // With empty input `next` hasn't moved, so `**from` isn't read. Where char is signed, bytes from
  // 0x80 up are negative and don't count as ASCII.
  if (next - *from == 1 && isAscii(**from) && hasTable(source)) character = **from;
  if (U_SUCCESS(error) && isAscii(character) && hasTable(target)) {
    // The target converter, which would otherwise notice a full buffer, isn't called for copied
    // characters.
    if (room == 0) {
      error = U_BUFFER_OVERFLOW_ERROR;
    } else {
      *end++ = static_cast<char>(character);
    }
  } else if (U_SUCCESS(error)) {
    char16_t units[U16_MAX_LENGTH];
    int32_t count = 0;
    U16_APPEND_UNSAFE(units, count, character);
    const char16_t* unit = units;
    ucnv_resetFromUnicode(target);
    // Flushes, because the character is complete. A character that the target lacks is an error
    // only if the converter's callback stops there; ICU's default callback writes a substitute.
    ucnv_fromUnicode(target, &end, end + room, &unit, units + count, nullptr, true, &error);
  }
  *status = btk_status_from_uerror(error);
  // Some bytes may already be in the buffer after an overflow, but `*to` doesn't move past them.
  if (U_FAILURE(error)) return false;
  *from = next;
  *to = end;
  return true;
}

}  // namespace

bool btk_mbc_convert_step(char** to, size_t room, UConverter* target, const char** from,
                          size_t length, UConverter* source, btkStatus* status) {
  return convert(to, room, target, from, std::min(length, kLongest), source, status);
}

bool btk_mbc_convert_step4(char** to, size_t room, UConverter* target, const char** from,
                           size_t length, UConverter* source, btkStatus* status) {
  // A longer character is cut off here and fails. In ISO-2022-JP, for instance, an escape sequence
  // of 3 bytes and a character of 2 need 5.
  return convert(to, room, target, from, std::min(length, kShort), source, status);
}

bool btk_mbc_to_wchar(char16_t* character, UConverter* target, const char** from, size_t length,
                      UConverter* source, btkStatus* status) {
  char narrow[kLongest];
  char* end = narrow;
  const char* next = *from;
  if (!btk_mbc_convert_step4(&end, sizeof narrow, target, &next, length, source, status)) {
    return false;
  }
  // The first step has moved only `next`, so a failure here still leaves `*from` unchanged.
  if (native_to_wchar_char(character, narrow, static_cast<size_t>(end - narrow)) < 0) {
    *status = BTK_E_INVALID_CHAR_SEQUENCE;
    return false;
  }
  *from = next;
  return true;
}

bool btk_wchar_to_mbc(char** to, size_t room, UConverter* target, char16_t character,
                      UConverter* source, btkStatus* status) {
  char narrow[kLongest];
  const int length = utf8_wctomb(narrow, character);
  if (length < 0) {
    *status = BTK_E_INVALID_CHAR_SEQUENCE;
    return false;
  }
  const char* from = narrow;
  return btk_mbc_convert_step(to, room, target, &from, static_cast<size_t>(length), source, status);
}
