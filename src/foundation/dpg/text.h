// Comparing, converting and searching texts. In UTF-8 mode only ASCII letters have upper and lower
// case, so characters of several bytes are never damaged.
//
// Comparisons return 0 for two null pointers, and 1 for null and a text.
#pragma once

#include <cstddef>
#include <string>

int dpgStrcmp(const char* a, const char* b);
int dpgStricmp(const char* a, const char* b);
int dpgStrnicmp(const char* a, const char* b, size_t count);

int dpgHexDigit(int character);  // value of the digit, or -1 for any other character
int dpgToLower(int character);
int dpgToUpper(int character);
int dpgStrlwr(char* text);  // changes `text`; returns 1 when a letter was changed, else 0
int dpgStrupr(char* text);

std::string dpgLowered(std::string text);

inline const char* dpgNullIfEmpty(const std::string& text) {
  return text.empty() ? nullptr : text.c_str();
}
inline const char* dpgEmptyIfNull(const char* text) { return text ? text : ""; }
inline const char* dpgShown(const char* text) { return text ? text : "<NULL>"; }

// Like strchr and strrchr, but `character` must be 1 to 127; otherwise the functions print a
// warning and return null.
char* dpgStrchr(const char* text, int character);
char* dpgStrrchr(const char* text, int character);

bool dpgStringHasHighBytes(const char* text);  // true when a byte is 0x80 or above

// Returns `length` random characters from 0-9, A-Z and a-z, or null for length 0. Not
// suitable for secrets.
char* dpgStringRandom(int length);

// Copies `text` to `buffer` for a log file, with "***" in place of the password that follows
// ":passwd:". The copy is cut to `size` bytes.
void dpgPasswordMask(const char* text, char* buffer, size_t size);
