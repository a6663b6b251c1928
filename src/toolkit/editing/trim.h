// White space, line ends and single characters of texts: taken away, added or replaced in place.
#pragma once

#include <cstdint>

// ---- White space at both ends

void wstr_trim(char16_t* text);               // all in front; blanks, tabs and line feeds behind
void wstr_trim_end(char16_t* text);           // blanks, tabs and line feeds
int32_t wstr_trim_cr_end(char16_t* text);     // carriage returns; 0
int32_t wstr_trim_space_end(char16_t* text);  // all; 0
// What is in front stays in the buffer: the answer is where the text begins. Null for null.
char16_t* wstr_trim_space_both(char16_t* text);
void wstr_skip_space(const char16_t** text);
char* str_trim_line(char* text);  // the same, of the first line; null for null

bool wstr_is_blank(const char16_t* text);  // null, or nothing but blanks and tabs
bool str_is_space_only(const char* text);
// Both inclusive, or to the text's end.
bool str_range_is_space(const char* first, const char* last);

// Blanks, so that `width` bytes are full with the 0. False, with the text as it was, when it is empty or too long.
bool str_pad_right(char* text, int32_t width);

// ---- Line feeds; null for null

char* str_cut_newline(char* text);  // the first, and all behind it
char16_t* wstr_cut_last_newline(char16_t* text);

// ---- Characters

char16_t* wstr_dot_tail(char16_t* text);  // the last three become dots; null for null
// Takes the first character of each occurrence away.
void str_remove_pattern_heads(char* text, const char* pattern);
// Copies all but control characters, of which white space stays; answers the copy's end.
char* str_keep_printable(const char* source, char* destination);
