// Removes, adds or replaces white space, line ends and other characters in place.
#pragma once

#include <cstdint>

// ---- White space at the start and the end

// Removes all white space at the start of a text, and blanks, tabs and line feeds at its end.
void wstr_trim(char16_t* text);
void wstr_trim_end(char16_t* text);           // removes blanks, tabs and line feeds
int32_t wstr_trim_cr_end(char16_t* text);     // removes carriage returns; returns 0
int32_t wstr_trim_space_end(char16_t* text);  // removes all white space; returns 0
// Removes white space at the end of a text, and returns the address of the first character that
// isn't white space. The characters before that stay in memory. Returns null for a null text.
char16_t* wstr_trim_space_both(char16_t* text);
void wstr_skip_space(const char16_t** text);
// Finds the first line of a text that isn't blank, and cuts the text after it. Returns the address
// of that line, without white space before and after it, or null for a null text.
char* str_trim_line(char* text);

// Returns true if the text is null, empty or consists of blanks and tabs.
bool wstr_is_blank(const char16_t* text);
bool str_is_space_only(const char* text);
// Returns true if all characters from `first` to `last`, both inclusive, are white space. Only the
// part before the terminating zero is checked.
bool str_range_is_space(const char* first, const char* last);

// Appends blanks until the text and its terminating zero take `width` bytes. Returns false and
// changes nothing if the text is empty or too long.
bool str_pad_right(char* text, int32_t width);

// ---- Line feeds. These return null for a null text

char* str_cut_newline(char* text);  // cuts the text at the first line feed
// Removes the last line feed of a text and everything after it. Returns the text, or null for a
// null text.
char16_t* wstr_cut_last_newline(char16_t* text);

// ---- Characters

// Replaces the last three characters of a text by dots. Returns the text, or null for a null text.
char16_t* wstr_dot_tail(char16_t* text);
// Searches all places where `text` contains `pattern`, which has no wildcards, and removes the
// first character of each.
void str_remove_pattern_heads(char* text, const char* pattern);
// Copies a text without control characters, except white space. Returns the end of the copy.
char* str_keep_printable(const char* source, char* destination);
