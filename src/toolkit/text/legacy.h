// Text as it was before Unicode, each language with its own encoding: for old files and old callers. The toolkit's
// own narrow text is UTF-8 (convert.h).
//
// All follow the session's language (language.h). Japanese text is EUC, that of English has a byte for each unit,
// and languages without a code page have UTF-8. A character that the other side lacks becomes a blank.
//
// A character of an East Asian code page also has a packed code of 16 bits: its bytes, the first one on top.
// Those of Japanese are the bytes of EUC: half-width katakana are 0xA1 to 0xDF, and of JIS X 0212, whose characters
// have three bytes, the last one goes without its top bit.
#pragma once

#include <cstdint>

// ---- Whole texts. The destination has a unit for each byte, or four bytes for each unit, and the 0.

char16_t* strtows(char16_t* destination, const char* source);
char* wstostr(char* destination, const char16_t* source, int32_t mode);  // 1: Japanese is Shift-JIS
char* wstr_to_str_legacy(char* destination, const char16_t* source);

char16_t* euc_str_to_unicode_str(char16_t* destination, const char* source);
char* unicode_str_to_euc_str(char* destination, const char16_t* source);
char* unicode_str_to_multibyte_str(char* destination, const char16_t* source);  // Shift-JIS

// ---- Japanese characters, in place: JIS has bytes from 0x21 to 0x7E, and EUC the same with their top bit

void jis_to_sjis_pair(char pair[2]);
void sjis_to_jis_pair(char pair[2]);
int32_t euc_char_len(char lead);

// ---- Shift-JIS to EUC

// 1: not all characters fit into `size` bytes with the 0. `characters` receives the number of those that do.
int32_t sjis_str_to_euc(const char* source, int32_t size, char* destination, int32_t* characters);
// In another language the result is the text itself; else it's good until the thread's next call, and has 519 bytes
// at most.
int32_t sjis_text_to_euc(const char* text, const char** result, int32_t* characters,
                         int32_t* bytes);
char* sjis_str_to_euc_dup(const char* source);  // for freemem

// ---- Packed codes

int32_t wc16_to_euc(char bytes[3], uint16_t code);
int32_t euc_to_wc16(uint16_t* code, const char* bytes, int32_t count);  // 0: it needs more bytes

uint16_t wc16_set_euc_bits(uint16_t code);
uint16_t wc16_set_ss3_bit(uint16_t code);
uint16_t wc16_clear_euc_bits(uint16_t code);

// In place. A language without packed codes leaves the unit as it is.
int32_t wc16towc32(char16_t* unit);
int32_t wc32towc16(uint16_t* code, char16_t unit);  // -1: it has none
uint16_t unicode_to_wchar(char16_t unit);           // 0: it has none

// A Japanese character by four digits, its JIS code: "3021" is U+4E9C. They answer 0 in other languages, and
// without digits or a code. `alsoChinese`: the digits may come from a Chinese session, too.
int32_t hex_to_wchar(char16_t* unit, const char* digits, bool alsoChinese);
int32_t wchar_to_hex(char digits[5], char16_t unit);
