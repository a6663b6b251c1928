// Converts texts in the encodings that languages used before Unicode, for old files and old
// callers. The toolkit's own narrow text is UTF-8 (convert.h).
//
// The encoding depends on the current language (language.h): Japanese text is EUC, English text has
// one byte for each unit, and languages without a code page use UTF-8. Characters that can't be
// converted become blanks, in English question marks.
//
// A character of an East Asian encoding can also be stored as a single 16-bit number, its packed
// code. It consists of the character's bytes, the first one on top. Packed Japanese codes consist
// of the EUC bytes, with two exceptions. Half-width katakana are 0xA1 to 0xDF. Characters of JIS X
// 0212 have three bytes; their code consists of the last two, with the top bit of the last one
// cleared.
#pragma once

#include <cstdint>

// ---- Whole texts
//
// In the functions below, the destination needs room for the longest possible result and a
// terminating zero. That is one 16-bit unit for each byte of a narrow source, or four bytes for
// each unit of a 16-bit source.

char16_t* strtows(char16_t* destination, const char* source);
// Converts a text to the encoding that the current language used before Unicode. Returns
// `destination`. With `mode` 1, Japanese text becomes Shift-JIS, otherwise EUC.
char* wstostr(char* destination, const char16_t* source, int32_t mode);
char* wstr_to_str_legacy(char* destination, const char16_t* source);

char16_t* euc_str_to_unicode_str(char16_t* destination, const char* source);
char* unicode_str_to_euc_str(char* destination, const char16_t* source);
// Converts a text to the encoding that the current language used before Unicode. Japanese text
// becomes Shift-JIS. Returns `destination`.
char* unicode_str_to_multibyte_str(char* destination, const char16_t* source);

// ---- Single Japanese characters, converted in place
//
// In the encoding JIS, characters consist of two bytes from 0x21 to 0x7E. In EUC the same bytes
// have their top bit set.

void jis_to_sjis_pair(char pair[2]);
void sjis_to_jis_pair(char pair[2]);
int32_t euc_char_len(char lead);

// ---- Shift-JIS to EUC

// Converts Shift-JIS text to EUC. Returns 0 if the whole text and its terminating zero fit into
// `size` bytes, otherwise 1. `characters` becomes the number of characters that were written.
int32_t sjis_str_to_euc(const char* source, int32_t size, char* destination, int32_t* characters);
// If the current language is Japanese, converts Shift-JIS text to EUC. `result` then has at most
// 519 bytes and is valid until the next call in this thread. Returns 1 if the text was cut because
// it is longer, otherwise 0. In other languages nothing is converted, and `result` becomes `text`
// itself.
//
// `bytes` becomes the length of the result, and `characters` the number of characters that were
// converted.
int32_t sjis_text_to_euc(const char* text, const char** result, int32_t* characters,
                         int32_t* bytes);
char* sjis_str_to_euc_dup(const char* source);  // the caller frees the text with freemem

// ---- Packed codes

int32_t wc16_to_euc(char bytes[3], uint16_t code);
// Makes the packed code of the EUC character at `bytes`: a single 16-bit number that consists of
// the bytes of the character. Returns the number of bytes read, or 0 if `count` bytes aren't enough
// for the character.
int32_t euc_to_wc16(uint16_t* code, const char* bytes, int32_t count);

uint16_t wc16_set_euc_bits(uint16_t code);
uint16_t wc16_set_ss3_bit(uint16_t code);
uint16_t wc16_clear_euc_bits(uint16_t code);

// Converts a packed code to Unicode, in place. A packed code is a 16-bit number that consists of
// the bytes which a character has in an old East Asian encoding. If the current language has no
// packed codes, the unit is unchanged. The result is always 1.
int32_t wc16towc32(char16_t* unit);
int32_t wc32towc16(uint16_t* code, char16_t unit);  // -1 if the character has no code
uint16_t unicode_to_wchar(char16_t unit);           // 0 if the character has no code

// Converts the JIS code of a Japanese character, given as four hexadecimal digits, to Unicode:
// "3021" gives U+4E9C. wchar_to_hex does the reverse. Both return 0 for invalid digits or
// characters without a code, and if the current language isn't Japanese. With `alsoChinese`,
// hex_to_wchar also works if it is Chinese.
int32_t hex_to_wchar(char16_t* unit, const char* digits, bool alsoChinese);
int32_t wchar_to_hex(char digits[5], char16_t unit);
