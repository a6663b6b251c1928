// Replaces a character that a text may not contain by another one, in a way that can be undone. If
// the text already contains the other character, an escape character is put before that:
//
//   str_escape_char("a b_c", ' ', '_', '\\')          a_b\_c
//   str_unescape_char("a_b\\_c", '_', ' ', '\\')      a b_c
//
// The caller frees the new texts with freemem.
//
// Only programs outside the repository use this header.
#pragma once

#include <cstdint>

char* str_escape_char(const char* text, char from, char to, char escape);
char16_t* wstr_escape_char(const char16_t* text, char16_t from, char16_t to, char16_t escape);
char* str_unescape_char(const char* text, char from, char to, char escape);
char16_t* wstr_unescape_char(const char16_t* text, char16_t from, char16_t to, char16_t escape);

char16_t* wstr_replace_char(const char16_t* text, char16_t from, char16_t to);

// An escape run stands for a character that an encoding lacks (unicode/escape_run.h): it begins
// with the character 1 and ends with the character 2. Changes some letters in place, but only
// within such runs: t, u, blank and b become ", !, ~ and l. Returns 0.
int32_t wstr_escape_markers(char16_t* text);
