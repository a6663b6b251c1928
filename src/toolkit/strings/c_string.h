// Helpers for C strings: copies that the caller deletes, and changes in place.
//
// Some callers pass a small number instead of a text. Functions whose comment mentions an "address
// below 256" tolerate that.
#pragma once

#include <cstddef>
#include <cstring>
#include <vector>

// ---- Copies, which the caller frees with delete[]. Null for a null pointer

char* btk_strdup_new(const char* text);
char16_t* btk_wcsdup_new(const char16_t* text);     // empty text for an address below 256
char* btk_strdup_wcs_to_mbs(const char16_t* text);  // converts the text
// Converts the text. The result is empty for an address below 256.
char16_t* btk_strdup_mbs_to_wcs(const char* text);

// ---- Lengths in 16-bit units. 0 for an address below 256

size_t btk_strlen_guarded(const char* text);
size_t btk_wcslen_guarded(const char16_t* text);

// ---- Parts

// Returns the next run of characters that aren't in `separators` and writes a zero after it; null
// if there is none. If `text` is null, the search continues at `*position`.
char* btk_str_tokenize(char* text, const char* separators, char** position);
char16_t* btk_wcs_tokenize(char16_t* text, const char16_t* separators, char16_t** position);

// Returns the address of each character, and that of the terminating zero.
std::vector<const char*> btkCharSplit(const char* text);

// ---- Replacing one unit by another. These return whether it was found. Neither unit may be 0

bool btk_str_replace_char(char* text, char from, char to);
bool btk_wcs_replace_char(char16_t* text, char16_t from, char16_t to);

// ---- Comparing

// In the pattern, '?' stands for one character and '*' for any number of them; all others stand for
// themselves.
bool btk_str_match(const char* text, const char* pattern);
bool btk_wcs_match(const char16_t* text, const char16_t* pattern);

// Compares without regard to case; returns a negative number, 0 or a positive number. Compares at
// most `count` 16-bit units, or everything if `count` is 0 or negative.
int btk_str_icompare(const char* a, const char* b, int count);

// ---- Terminated texts, one after another in a buffer
//
// Reading and writing texts in a buffer returns false and changes nothing if the text doesn't fit
// into `left` bytes or doesn't end within them.

inline bool btk_buf_put_cstr(char*& at, size_t& left, const char* text) {
  const size_t size = strlen(text) + 1;
  if (size > left) return false;
  memcpy(at, text, size);
  at += size;
  left -= size;
  return true;
}

// Reads the next text, without copying it.
inline bool btk_buf_get_cstr(const char*& at, size_t& left, const char** text) {
  const size_t size = strnlen(at, left) + 1;
  if (size > left) return false;
  *text = at;
  at += size;
  left -= size;
  return true;
}

// Skips a text and returns its size. Use this only for texts that btk_buf_get_cstr has read before,
// because the end of the buffer isn't checked.
inline size_t btk_buf_skip_cstr(const char*& at) {
  const size_t size = strlen(at) + 1;
  at += size;
  return size;
}
