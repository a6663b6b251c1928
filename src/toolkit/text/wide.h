// Strings of 16-bit units, ended by a 0 unit. Units compare as unsigned numbers; surrogate pairs
// count as two.
#pragma once

#include <cstddef>

size_t wstrlen(const char16_t* text);

// 0 when equal, else the first differing unit of `a` minus that of `b`.
int wstrcmp(const char16_t* a, const char16_t* b);
int wstrncmp(const char16_t* a, const char16_t* b, size_t count);

char16_t* wstrcpy(char16_t* destination, const char16_t* source);
// Writes exactly `count` units: zeros after the text, no terminator when the source fills them.
char16_t* wstrncpy(char16_t* destination, const char16_t* source, size_t count);

char16_t* wstrcat(char16_t* destination, const char16_t* source);
// Appends at most `count` units and always ends the text.
char16_t* wstrncat(char16_t* destination, const char16_t* source, size_t count);
