// Reads 16-bit characters from files that contain UTF-8, and writes them.
//
// A single 16-bit unit can't hold every character. So functions for single characters return U+FFFD
// for characters from U+10000 on, and also for invalid bytes. Functions for whole lines preserve
// everything.
#pragma once

#include <cstdint>
#include <cstdio>

#include "toolkit/files/pfa.h"

// ---- Single characters

// Reads a character of narrow text. Returns the number of its bytes, or -1 if there is no valid
// character. At most `count` bytes are read; -1 means no limit. `unit` may be null.
int32_t zem_mbtowc(char16_t* unit, const char* bytes, int32_t count);
// Writes a character as UTF-8. Returns the number of bytes written, or -1 for half of a surrogate
// pair.
int32_t zem_wctomb(char bytes[4], char16_t unit);
int32_t mb_char_len(char lead);
int32_t wchar_mb_len(char16_t unit);      // -1 for half of a surrogate pair
int32_t wchar_native_len(char16_t unit);  // counts '?' for half of a surrogate pair

// ---- Reading
//
// The functions below whose names contain "getwc" or "get_unicode_wc" read the next character and
// return it. At the end, those with "unicode" in their names return 0xFFFF, the others -1.
//
// U+FFFD stands for an invalid byte and for an incomplete character, and reading continues behind it.
// A btkByteSource can't take back the byte that shows that a character is incomplete, so there the
// next character is returned instead.

using btkByteSource = int(void* context);  // returns the next byte, or -1 at the end

int32_t fget_unicode_wc(btkByteSource* source, void* context);
int32_t stream_get_unicode_wc(FILE* stream);
int32_t pfa_get_unicode_wc(pfa* file);

int32_t getwc_by_language(btkByteSource* source, void* context);
int32_t stream_getwc(FILE* stream);
int32_t pfa_getwc(pfa* file);

// Reads the next line with its line feed, or as much of it as fits into `room` UTF-16 units.
// Returns null at the end of the file and on failure. If `room` is below 5, a character that
// doesn't fit becomes U+FFFD.
char16_t* pfa_fgetws(char16_t* line, int32_t room, pfa* file);
// Reads a line from the terminal without displaying what is typed. Returns null if standard input
// isn't a terminal, or after an interrupt from the keyboard that didn't end the process.
char16_t* console_read_line_no_echo(char16_t* line, int32_t room);

// ---- Writing. These return the unit

using btkByteSink = int(int byte, void* context);
using btkBlockSink = int32_t(void* context, int32_t count, const void* bytes);

// Writes a character as UTF-8 and returns it. `sink` is called with each byte and `context`. Half
// of a surrogate pair is written as a blank, also by the next two functions.
char16_t put_unicode_wc(char16_t unit, btkByteSink* sink, void* context);
char16_t stream_put_unicode_wc(char16_t unit, FILE* stream);
char16_t pfa_put_unicode_wc(char16_t unit, pfa* file);
// Writes a character as UTF-8 and returns it. `sink` is called with the bytes and `context`. For
// half of a surrogate pair, this function and pfa_putwc write nothing.
char16_t put_wc(char16_t unit, btkBlockSink* sink, void* context);
char16_t pfa_putwc(char16_t unit, pfa* file);

int32_t pfa_fputws(const char16_t* text, pfa* file);  // returns the status of writing
