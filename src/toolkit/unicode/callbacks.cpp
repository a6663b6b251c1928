#include "toolkit/unicode/callbacks.h"

#include <unicode/ucnv_cb.h>
#include <unicode/utf16.h>

#include <algorithm>

#include "toolkit/unicode/converters.h"
#include "toolkit/unicode/escape.h"

namespace {

constexpr UChar32 kEuro = 0x20AC, kWaveDash = 0xFF5E;

// Writes characters in place of one that the encoding lacks. If it lacks these characters, too,
// ICU's own callback replaces them. Otherwise ICU would call this library's callback again, without
// end.
void writeUnits(UConverterFromUnicodeArgs* arguments, const char16_t* units, int count,
                UErrorCode* error) {
  UErrorCode ignored = U_ZERO_ERROR;
  UConverterFromUCallback callback;
  const void* context;
  ucnv_setFromUCallBack(arguments->converter, UCNV_FROM_U_CALLBACK_SUBSTITUTE, nullptr, &callback,
                        &context, &ignored);
  *error = U_ZERO_ERROR;
  ucnv_cbFromUWriteUChars(arguments, &units, units + count, 0, error);
  ucnv_setFromUCallBack(arguments->converter, callback, context, nullptr, nullptr, &ignored);
}

// Writes bytes to the output of a converter. They must be ASCII, or a byte that the caller of the
// conversion chose.
void write(const btkSubstContext& context, UConverterFromUnicodeArgs* arguments, const char* bytes,
           int count, UErrorCode* error) {
  if (context.row->is_stateful) {  // the converter may have to write an escape sequence first
    char16_t units[BTK_ESCAPE_LENGTH];
    std::copy_n(bytes, count, units);
    writeUnits(arguments, units, count, error);
  } else {
    *error = U_ZERO_ERROR;
    ucnv_cbFromUWriteBytes(arguments, bytes, count, 0, error);
  }
}

// Returns true if the encoding lacks a character. ISO 2022 uses some control characters itself. The
// converter reports these as illegal, but they are only missing.
bool isUnassigned(UConverterCallbackReason reason, UChar32 character) {
  return reason == UCNV_UNASSIGNED || (reason == UCNV_ILLEGAL && !U_IS_SURROGATE(character));
}

// Returns true if the encoding doesn't use the byte that has the same number as `character`, such
// as 0x80 for U+0080. In multibyte encodings, bytes from 0xA0 on may be parts of characters, so the
// result is false for them.
bool isUnusedByte(const btkEncodingRow* row, UChar32 character) {
  if (row->is_stateful || character > (row->is_multibyte ? 0x9F : 0xFF)) return false;
  const btkConverter converter(static_cast<int32_t>(row - btk_encoding_row(BTK_ENC_ROW_NATIVE)));
  const char byte = static_cast<char>(character);
  char16_t units[2];
  UErrorCode error = converter.error;
  return converter && ucnv_toUChars(converter, units, 2, &byte, 1, &error) >= 0 && U_FAILURE(error);
}

// Called for a character that ICU can't convert. If the encoding has the character nevertheless,
// writes it and returns false. Otherwise notes that a character was lost and returns true.
bool isLost(const btkSubstContext* context, UConverterFromUnicodeArgs* arguments, UChar32 character,
            UErrorCode* error) {
  if (!context) return false;
  const char euro = static_cast<char>(context->row->euro_byte);
  if (character == kEuro && euro) {
    write(*context, arguments, &euro, 1, error);
    return false;
  }
  for (const btkUnitChange* change = context->changes; change && change->icu; change++) {
    if (character != change->text) continue;
    writeUnits(arguments, &change->icu, 1, error);
    return false;
  }
  char code[2];
  if (btkIsEucJp(context->row) && eucjp_write_as_windows(character, code)) {
    write(*context, arguments, code, 2, error);
    return false;
  }
  if (context->keepsBytes && isUnusedByte(context->row, character)) {
    const char byte = static_cast<char>(character);
    write(*context, arguments, &byte, 1, error);
    return false;
  }
  if (context->isLossy) *context->isLossy = 1;
  return true;
}

void substitute(const void* context, UConverterFromUnicodeArgs* arguments, UChar32 character,
                UErrorCode* error) {
  const auto* subst = static_cast<const btkSubstContext*>(context);
  *error = U_ZERO_ERROR;
  if (!isLost(subst, arguments, character, error)) return;
  write(*subst, arguments, subst->bytes, subst->length, error);
}

// ---- Reading

// Decodes a two-byte EUC-JP character that ICU doesn't know. Uses code page 932, which has more
// characters. Returns the number of code units, or 0 if that fails.
//
// Both encodings arrange their characters in the same table with 94 columns. In EUC-JP the bytes
// are the row and the column; in the code page, two rows share the first byte.
int eucjp_decode_via_cp932(const char* bytes, int count, UConverterCallbackReason reason,
                           char16_t units[2]) {
  if (reason != UCNV_UNASSIGNED || count != 2) return 0;
  const int code = euc_pack_code(bytes, count) & 0x7F7F;
  const int row = code >> 8, cell = code & 0xFF;
  if (row < 0x21 || cell < 0x21) return 0;
  const int trail = row % 2 == 0 ? cell + 0x7E : cell < 0x60 ? cell + 0x1F : cell + 0x20;
  const char shifted[] = {static_cast<char>((row + 1) / 2 + (row < 95 ? 0x70 : 0xB0)),
                          static_cast<char>(trail)};
  const btkConverter converter(BTK_ENC_SJIS);
  UErrorCode error = converter.error;
  const int length = converter ? ucnv_toUChars(converter, units, 2, shifted, 2, &error) : 0;
  return U_SUCCESS(error) ? length : 0;
}

enum class Unreadable { STOPS, KEEPS_BYTES, IS_SUBSTITUTED };

template <Unreadable text, bool isEucJp, bool isReported>
void unreadable(const void* context, UConverterToUnicodeArgs* arguments, const char* bytes,
                int32_t count, UConverterCallbackReason reason, UErrorCode* error) {
  if (reason > UCNV_IRREGULAR) return;
  if (reason == UCNV_IRREGULAR && *error == U_ILLEGAL_ESCAPE_SEQUENCE) {
    // Two escape sequences in a row are where text was appended to a file. ICU reports the second
    // one, but has followed it.
    *error = U_ZERO_ERROR;
    return;
  }
  const auto* subst = static_cast<const btkToUSubstContext*>(context);
  char16_t units[32];
  int length = isEucJp ? eucjp_decode_via_cp932(bytes, count, reason, units) : 0;
  if (length == 0) {
    if (isReported && subst && subst->isLossy) *subst->isLossy = 1;
    if (text == Unreadable::STOPS) return;
    if (text == Unreadable::KEEPS_BYTES) {
      for (; length < std::min(count, 32); length++)
        units[length] = static_cast<uint8_t>(bytes[length]);
    } else if (subst) {
      length = std::copy_n(subst->units, subst->count, units) - units;
    }
  }
  *error = U_ZERO_ERROR;
  ucnv_cbToUWriteUChars(arguments, units, length, 0, error);
}

}  // namespace

btkSubstContext::btkSubstContext(const btkEncodingRow* row, uint32_t substitute, int32_t* isLossy)
    : row(row),
      mode(substitute),
      bytes{static_cast<char>(substitute)},
      length(1),
      isLossy(isLossy) {
  if (substitute == BTK_SUBST_RUN) length = std::copy_n("\1o\2", 3, bytes) - bytes;
}

void fromu_cb_stop(const void* context, UConverterFromUnicodeArgs* arguments, const UChar*, int32_t,
                   UChar32 character, UConverterCallbackReason reason, UErrorCode* error) {
  if (!isUnassigned(reason, character)) return;
  isLost(static_cast<const btkSubstContext*>(context), arguments, character, error);
}

void fromu_cb_escape(const void* context, UConverterFromUnicodeArgs* arguments, const UChar* units,
                     int32_t count, UChar32 character, UConverterCallbackReason reason,
                     UErrorCode* error) {
  const auto* subst = static_cast<const btkSubstContext*>(context);
  if (!isUnassigned(reason, character) || !isLost(subst, arguments, character, error)) return;
  char escape[BTK_ESCAPE_LENGTH];
  write(*subst, arguments, escape, escape_encode(escape, units, count) - escape, error);
}

void fromu_cb_subst(const void* context, UConverterFromUnicodeArgs* arguments, const UChar*,
                    int32_t, UChar32 character, UConverterCallbackReason reason,
                    UErrorCode* error) {
  if (isUnassigned(reason, character)) substitute(context, arguments, character, error);
}

void fromu_cb_subst_all(const void* context, UConverterFromUnicodeArgs* arguments, const UChar*,
                        int32_t, UChar32 character, UConverterCallbackReason reason,
                        UErrorCode* error) {
  if (reason <= UCNV_IRREGULAR) substitute(context, arguments, character, error);
}

#define TO_UNICODE(name, ...)                                                             \
  void name(const void* context, UConverterToUnicodeArgs* arguments, const char* bytes,   \
            int32_t count, UConverterCallbackReason reason, UErrorCode* error) {          \
    unreadable<Unreadable::__VA_ARGS__>(context, arguments, bytes, count, reason, error); \
  }
TO_UNICODE(tou_cb_stop, STOPS, false, true)
TO_UNICODE(tou_cb_keep_bytes, KEEPS_BYTES, false, true)
TO_UNICODE(tou_cb_subst, IS_SUBSTITUTED, false, false)
TO_UNICODE(tou_cb_subst_lossy, IS_SUBSTITUTED, false, true)
TO_UNICODE(tou_cb_eucjp_stop, STOPS, true, true)
TO_UNICODE(tou_cb_eucjp_keep, KEEPS_BYTES, true, true)
TO_UNICODE(tou_cb_eucjp_subst, IS_SUBSTITUTED, true, true)

// Uses ICU's table for BTK_ENC_EUC_JP also for BTK_ENC_EUC_JP_OLD, whose own table lacks the
// characters with the first byte 0xAD.
bool eucjp_write_as_windows(UChar32 character, char code[2]) {
  if (character > 0xFFFF) return false;
  const btkConverter converter(BTK_ENC_EUC_JP);
  const char16_t unit = static_cast<char16_t>(character);
  char bytes[4] = "";
  UErrorCode error = converter.error;
  if (!converter || ucnv_fromUChars(converter, bytes, 4, &unit, 1, &error) != 2) return false;
  std::copy_n(bytes, 2, code);
  return U_SUCCESS(error) && (code[0] == '\xAD' || character == kWaveDash);
}

uint16_t euc_pack_code(const char* bytes, int count) {
  const auto byte = [&](int i) { return static_cast<uint8_t>(bytes[i]); };
  if (byte(0) == 0x8E) return count == 2 ? byte(1) | 0x80 : byte(count - 1);
  if (byte(0) == 0x8F)
    return count == 3 ? 0x8000 | byte(1) << 8 | (byte(2) & 0x7F) : byte(count - 1);
  return count == 2 ? 0x8080 | byte(0) << 8 | byte(1) : byte(0);
}
