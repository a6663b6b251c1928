// 16-bit characters read from files and written to them, which hold UTF-8.
//
// A unit can't hold every character: reading gives U+FFFD for those from U+10000 and for what is none. Whole lines
// keep all.
#pragma once

#include <cstdint>
#include <cstdio>

#include "toolkit/files/pfa.h"

// ---- Single characters

// The bytes read, -1 for what is no character. `count` -1: no limit. Without `unit` the character's length.
int32_t zem_mbtowc(char16_t* unit, const char* bytes, int32_t count);
int32_t zem_wctomb(char bytes[4], char16_t unit);  // bytes written, -1 for half a character
int32_t mb_char_len(char lead);
int32_t wchar_mb_len(char16_t unit);      // -1 for half a character
int32_t wchar_native_len(char16_t unit);  // with '?' in its place

// ---- Reading: the next character, and at the end 0xFFFF or -1
//
// Where a byte is no text, reading goes on behind it. A source of one's own can't take back the byte that tells, which
// then waits for the thread's next call with the same source.

using btkByteSource = int(void* context);  // the next byte, -1 at the end

int32_t fget_unicode_wc(btkByteSource* source, void* context);
int32_t stream_get_unicode_wc(FILE* stream);
int32_t pfa_get_unicode_wc(pfa* file);

int32_t getwc_by_language(btkByteSource* source, void* context);
int32_t stream_getwc(FILE* stream);
int32_t pfa_getwc(pfa* file);

// The next line with its line feed, or what fits; null at the end and after a failure. A character that is too long
// for a buffer below 5 units is U+FFFD.
char16_t* pfa_fgetws(char16_t* line, int32_t room, pfa* file);
// A line from the terminal, which doesn't show it; null when standard input is none, and after an interrupt from the
// keyboard that doesn't end the process.
char16_t* console_read_line_no_echo(char16_t* line, int32_t room);

// ---- Writing: they answer the unit

using btkByteSink = int(int byte, void* context);
using btkBlockSink = int32_t(void* context, int32_t count, const void* bytes);

// Half a character becomes a blank,
char16_t put_unicode_wc(char16_t unit, btkByteSink* sink, void* context);
char16_t stream_put_unicode_wc(char16_t unit, FILE* stream);
char16_t pfa_put_unicode_wc(char16_t unit, pfa* file);
// or nothing.
char16_t put_wc(char16_t unit, btkBlockSink* sink, void* context);
char16_t pfa_putwc(char16_t unit, pfa* file);

int32_t pfa_fputws(const char16_t* text, pfa* file);  // the status of writing it
