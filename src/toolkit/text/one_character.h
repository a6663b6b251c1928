// Converts single characters between encodings. For whole texts see unicode/encodings.h, for
// characters within Unicode unicode/characters.h.
#pragma once

#include <cstddef>
#include <cstdint>

#include "toolkit/core/status.h"

// ---- Between narrow encodings
//
// Converting a character between narrow encodings gives BTK_E_BUFFER_OVERFLOW if it doesn't fit,
// and BTK_E_INVALID_CHAR_SEQUENCE if it is invalid or missing in the target encoding. Both lengths
// are 0 after a failure.

btkStatus btk_mbc_convert(char* to, size_t room, size_t* written, int32_t targetEncoding,
                          const char* from, size_t length, size_t* consumed,
                          int32_t sourceEncoding);
// Does the same as btk_mbc_convert, but reads at most 4 bytes.
btkStatus btk_mbc_convert_short(char* to, size_t room, size_t* written, int32_t targetEncoding,
                                const char* from, size_t length, size_t* consumed,
                                int32_t sourceEncoding);

// Convert between the toolkit's narrow text, the system's encoding and the language's encoding
// before Unicode. If both are the same, the character is copied. If it then doesn't fit, the result
// is BTK_E_OVERFLOW and `consumed` its length.
using btkCharacterConversion = btkStatus(char* to, size_t room, size_t* written, const char* from,
                                         size_t length, size_t* consumed);
btkCharacterConversion btk_mbc_default_to_narrow, btk_mbc_native_to_narrow;
btkCharacterConversion btk_mbc_narrow_to_default, btk_mbc_narrow_to_native;

// ---- Between the system's encoding and Unicode
//
// Conversions between the system's encoding and Unicode return the number of units written, 0 for
// an empty text, -1 on failure.

int btk_native_char_to_u16(char16_t* to, size_t room, const char* from, size_t length);
int btk_native_char_to_u32(char32_t* to, size_t room, const char* from, size_t length);
int btk_u16_char_to_native(char* to, size_t room, const char16_t* from, size_t length);
int btk_u32_char_to_native(char* to, size_t room, const char32_t* from, size_t length);

// ---- Between a 16-bit unit, which can't hold every character, and the forms of Unicode

int btk_wchar_to_u16(char16_t* to, size_t room, char16_t unit);
int btk_wchar_to_u32(char32_t* to, size_t room, char16_t unit);
int btk_wchar_to_u8(char* to, size_t room, char16_t unit);
// The following functions return the number of units that were read.
int btk_u16_char_to_wchar(char16_t* unit, const char16_t* from, size_t length);
int btk_u32_char_to_wchar(char16_t* unit, const char32_t* from, size_t length);
int btk_u8_char_to_wchar(char16_t* unit, const char* from, size_t length);

// Finds the code of a character in the encoding that a language used before Unicode. Languages are
// numbers from 1 to 18 (text/languages.h). The result is BTK_E_NOT_FOUND or
// BTK_E_INVALID_CHAR_SEQUENCE if the character has no code. The Euro sign always has the code
// 0xFF80.
btkStatus btk_u16_to_legacy_code(uint16_t* code, char16_t character, int32_t language);

// ---- Records with a text

struct btkTextRecord {
  int64_t key;
  char* text;
  int64_t values[3];
};
// Frees the texts of the records and the array itself with btk_dealloc.
void btk_free_record_list(btkTextRecord* records, int32_t count);
