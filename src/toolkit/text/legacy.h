// Converts texts in the encodings that languages used before Unicode, for old files and old
// callers. The toolkit's own narrow text is UTF-8 (convert.h).
//
// The encoding depends on the session's language (language.h): Japanese text is EUC, English text
// has one byte for each unit, and languages without a code page use UTF-8. Characters that can't be
// converted become blanks, in English question marks.
//
// A character of an East Asian code page also has a packed code of 16 bits, which consists of its
// bytes with the first one on top. Packed Japanese codes consist of the EUC bytes, with two
// exceptions: half-width katakana are 0xA1 to 0xDF, and for characters of JIS X 0212, which have
// three bytes, the code consists of the last two, with the top bit of the last one cleared.
#pragma once

#include <cstdint>

// ---- Whole texts
//
// When whole texts are converted, the destination must have one unit for each byte, or four bytes
// for each unit, and room for the terminating zero.

char16_t* strtows(char16_t* destination, const char* source);
// Converts to the encoding of the session's language. With mode 1, Japanese text becomes Shift-JIS,
// else EUC.
char* wstostr(char* destination, const char16_t* source, int32_t mode);
char* wstr_to_str_legacy(char* destination, const char16_t* source);

char16_t* euc_str_to_unicode_str(char16_t* destination, const char* source);
char* unicode_str_to_euc_str(char* destination, const char16_t* source);
// Converts to the encoding of the session's language; Japanese text becomes Shift-JIS.
char* unicode_str_to_multibyte_str(char* destination, const char16_t* source);

// ---- Single Japanese characters, converted in place
//
// JIS characters consist of bytes from 0x21 to 0x7E; in EUC the same bytes have their top bit set.

void jis_to_sjis_pair(char pair[2]);
void sjis_to_jis_pair(char pair[2]);
int32_t euc_char_len(char lead);

// ---- Shift-JIS to EUC

// Returns 1 if not all characters and the terminating zero fit into `size` bytes, else 0.
// `characters` becomes the number of characters that were written.
int32_t sjis_str_to_euc(const char* source, int32_t size, char* destination, int32_t* characters);
// In a Japanese session `result` is valid until the next call in this thread and has at most 519
// bytes. In other sessions it is `text` itself.
int32_t sjis_text_to_euc(const char* text, const char** result, int32_t* characters,
                         int32_t* bytes);
char* sjis_str_to_euc_dup(const char* source);  // the caller frees the text with freemem

// ---- Packed codes

int32_t wc16_to_euc(char bytes[3], uint16_t code);
// Makes the packed code of an EUC character. Returns the number of bytes read, or 0 if `count`
// bytes aren't enough.
int32_t euc_to_wc16(uint16_t* code, const char* bytes, int32_t count);

uint16_t wc16_set_euc_bits(uint16_t code);
uint16_t wc16_set_ss3_bit(uint16_t code);
uint16_t wc16_clear_euc_bits(uint16_t code);

// Converts a packed code in place. If the language has no packed codes, the unit is unchanged.
int32_t wc16towc32(char16_t* unit);
int32_t wc32towc16(uint16_t* code, char16_t unit);  // -1 if the character has no code
uint16_t unicode_to_wchar(char16_t unit);           // 0 if the character has no code

// Convert a Japanese character from and to its JIS code in four hexadecimal digits: "3021" is
// U+4E9C. They return 0 in sessions of other languages and for invalid digits or characters without
// a code. `alsoChinese` allows hex_to_wchar in a Chinese session, too.
int32_t hex_to_wchar(char16_t* unit, const char* digits, bool alsoChinese);
int32_t wchar_to_hex(char digits[5], char16_t unit);
