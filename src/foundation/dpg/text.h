// Comparison, case and search of narrow text. Only ASCII letters have a case in UTF-8 mode, so no
// multi-byte character is ever split or changed.
//
// Comparisons: two nulls are equal, null and a text are not (1).
#pragma once

#include <cstddef>
#include <string>

int dpgStrcmp(const char* a, const char* b);
int dpgStricmp(const char* a, const char* b);
int dpgStrnicmp(const char* a, const char* b, size_t count);

int dpgHexDigit(int character);  // its value, -1 for any other character
int dpgToLower(int character);
int dpgToUpper(int character);
int dpgStrlwr(char* text);  // in place; 1 when something changed, else 0
int dpgStrupr(char* text);

std::string dpgLowered(std::string text);

inline const char* dpgNullIfEmpty(const std::string& text) {
  return text.empty() ? nullptr : text.c_str();
}
inline const char* dpgEmptyIfNull(const char* text) { return text ? text : ""; }
// How messages show a text that may be missing.
inline const char* dpgShown(const char* text) { return text ? text : "<NULL>"; }

// `character` is 1 to 127; any other warns and gives null.
char* dpgStrchr(const char* text, int character);
char* dpgStrrchr(const char* text, int character);

bool dpgStringHasHighBytes(const char* text);  // a byte of 0x80 or above

// `length` characters of 0-9, A-Z and a-z; null for 0. Not for secrets.
char* dpgStringRandom(int length);

// Copies `text` for a log: what follows ":passwd:" becomes "***". Cut to `size`.
void dpgPasswordMask(const char* text, char* buffer, size_t size);
