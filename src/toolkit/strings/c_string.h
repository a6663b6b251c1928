// C strings: copies that the caller deletes, and changes in place.
//
// A small number may come where a text is expected: what takes an address below 256 for no text says so.
#pragma once

#include <cstddef>
#include <cstring>
#include <vector>

// ---- Copies for delete[]; null for null

char* btk_strdup_new(const char* text);
char16_t* btk_wcsdup_new(const char16_t* text);     // empty for an address below 256
char* btk_strdup_wcs_to_mbs(const char16_t* text);  // converted
char16_t* btk_strdup_mbs_to_wcs(const char* text);  // converted; empty for an address below 256

// ---- Lengths in 16-bit units; 0 for an address below 256

size_t btk_strlen_guarded(const char* text);
size_t btk_wcslen_guarded(const char16_t* text);

// ---- Parts

// The next run of characters outside `separators`, which gets a 0 behind it; null when there is none. A null text
// goes on at `*position`.
char* btk_str_tokenize(char* text, const char* separators, char** position);
char16_t* btk_wcs_tokenize(char16_t* text, const char16_t* separators, char16_t** position);

// Where each character begins, and the 0 behind the last one.
std::vector<const char*> btkCharSplit(const char* text);

// ---- Replacing one unit by another: whether there was any. Neither may be 0.

bool btk_str_replace_char(char* text, char from, char to);
bool btk_wcs_replace_char(char16_t* text, char16_t from, char16_t to);

// ---- Comparing

// '?' is one character, '*' any run, every other one itself.
bool btk_str_match(const char* text, const char* pattern);
bool btk_wcs_match(const char16_t* text, const char16_t* pattern);

// Without regard to case: negative, 0 or positive. Looks at `count` 16-bit units at most; 0 and less means all.
int btk_str_icompare(const char* a, const char* b, int count);

// ---- Texts in a row, each with its 0. What doesn't fit, or doesn't end within `left` bytes, changes nothing.

inline bool btk_buf_put_cstr(char*& at, size_t& left, const char* text) {
  const size_t size = strlen(text) + 1;
  if (size > left) return false;
  memcpy(at, text, size);
  at += size;
  left -= size;
  return true;
}

// The text stays in the buffer.
inline bool btk_buf_get_cstr(const char*& at, size_t& left, const char** text) {
  const size_t size = strnlen(at, left) + 1;
  if (size > left) return false;
  *text = at;
  at += size;
  left -= size;
  return true;
}

// Only for a text that btk_buf_get_cstr has seen: nothing tells where the buffer ends. The bytes passed over.
inline size_t btk_buf_skip_cstr(const char*& at) {
  const size_t size = strlen(at) + 1;
  at += size;
  return size;
}
