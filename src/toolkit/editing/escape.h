// A character that a text may not hold is written as another one, and comes back:
//
//   str_escape_char("a b_c", ' ', '_', '\\')          a_b\_c
//   str_unescape_char("a_b\\_c", '_', ' ', '\\')      a b_c
//
// New texts are for freemem.
#pragma once

#include <cstdint>

char* str_escape_char(const char* text, char from, char to, char escape);
char16_t* wstr_escape_char(const char16_t* text, char16_t from, char16_t to, char16_t escape);
char* str_unescape_char(const char* text, char from, char to, char escape);
char16_t* wstr_unescape_char(const char16_t* text, char16_t from, char16_t to, char16_t escape);

char16_t* wstr_replace_char(const char16_t* text, char16_t from, char16_t to);

// In the escape runs of the toolkit (unicode/escape_run.h), in place: t, u, blank and b become ", !, ~ and l. 0.
int32_t wstr_escape_markers(char16_t* text);
