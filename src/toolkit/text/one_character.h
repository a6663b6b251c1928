// Converts single characters between encodings. For whole texts see unicode/encodings.h, for
// characters within Unicode unicode/characters.h. Only programs outside the repository use this
// header.
#pragma once

#include <cstddef>
#include <cstdint>

#include "toolkit/core/status.h"

// ---- Between narrow encodings
//
// The functions below return BTK_E_BUFFER_OVERFLOW if the character doesn't fit, and
// BTK_E_INVALID_CHAR_SEQUENCE if it is invalid or the target encoding lacks it. `written` and
// `consumed` are numbers of bytes; both are 0 after a failure.

btkStatus btk_mbc_convert(char* to, size_t room, size_t* written, int32_t targetEncoding,
                          const char* from, size_t length, size_t* consumed,
                          int32_t sourceEncoding);
// Converts the first character of a text from one narrow encoding to another. Does the same as
// btk_mbc_convert, but a character of more than 4 bytes counts as invalid.
btkStatus btk_mbc_convert_short(char* to, size_t room, size_t* written, int32_t targetEncoding,
                                const char* from, size_t length, size_t* consumed,
                                int32_t sourceEncoding);

// Converts a character from one encoding to another. The name of each function below contains both:
// "narrow" is the encoding of the toolkit's own texts, "native" that of the system, and "default"
// is BTK_ENC_DEFAULT. If both are the same, the character is copied. If it doesn't fit then, the
// result is BTK_E_OVERFLOW, and `consumed` is the length of the character.
using btkCharacterConversion = btkStatus(char* to, size_t room, size_t* written, const char* from,
                                         size_t length, size_t* consumed);
btkCharacterConversion btk_mbc_default_to_narrow, btk_mbc_native_to_narrow;
btkCharacterConversion btk_mbc_narrow_to_default, btk_mbc_narrow_to_native;

// ---- Between the system's encoding and Unicode
//
// The functions below convert the first character of a text from the system's encoding ("native")
// to UTF-16 or UTF-32, or back. They return the number of code units written, 0 for an empty text,
// and -1 on failure.

int btk_native_char_to_u16(char16_t* to, size_t room, const char* from, size_t length);
int btk_native_char_to_u32(char32_t* to, size_t room, const char* from, size_t length);
int btk_u16_char_to_native(char* to, size_t room, const char16_t* from, size_t length);
int btk_u32_char_to_native(char* to, size_t room, const char32_t* from, size_t length);

// ---- Between a 16-bit unit, which can't hold every character, and the forms of Unicode

int btk_wchar_to_u16(char16_t* to, size_t room, char16_t unit);
int btk_wchar_to_u32(char32_t* to, size_t room, char16_t unit);
int btk_wchar_to_u8(char* to, size_t room, char16_t unit);
// Reads a character from UTF-16 text and stores it as a 16-bit unit. This function and the next two
// return the number of code units that were read.
int btk_u16_char_to_wchar(char16_t* unit, const char16_t* from, size_t length);
int btk_u32_char_to_wchar(char16_t* unit, const char32_t* from, size_t length);
int btk_u8_char_to_wchar(char16_t* unit, const char* from, size_t length);

// Finds the code of a character in the encoding that was used for a language before Unicode.
// `language` is a number from 1 to 18 (text/languages.h). If the character has no code, the result
// is BTK_E_NOT_FOUND or BTK_E_INVALID_CHAR_SEQUENCE. The Euro sign always has the code 0xFF80.
btkStatus btk_u16_to_legacy_code(uint16_t* code, char16_t character, int32_t language);

// ---- Records with a text

struct btkTextRecord {
  int64_t key;
  char* text;
  int64_t values[3];
};
// Frees an array of `count` records, and the member `text` of each. The array and the texts must
// come from btk_alloc.
void btk_free_record_list(btkTextRecord* records, int32_t count);
