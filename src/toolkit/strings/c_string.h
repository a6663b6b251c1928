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
// Converts a text to 16-bit units. The caller frees the result with delete[]. The result is null
// for null. Any other address below 256 can't be that of a text, and gives an empty text.
char16_t* btk_strdup_mbs_to_wcs(const char* text);

// ---- Lengths in 16-bit units. 0 for an address below 256

size_t btk_strlen_guarded(const char* text);
size_t btk_wcslen_guarded(const char16_t* text);

// ---- Parts

// Returns the next word of a text and writes a zero after it, like strtok_r of the C library. Words
// are separated by the characters in `separators`. Returns null if there are no more words. If
// `text` is null, the search continues at `*position`.
char* btk_str_tokenize(char* text, const char* separators, char** position);
char16_t* btk_wcs_tokenize(char16_t* text, const char16_t* separators, char16_t** position);

// Returns an array with the address of each character of the text, and of its terminating zero.
std::vector<const char*> btkCharSplit(const char* text);

// ---- Replacing one unit by another. These return whether it was found. Neither unit may be 0

bool btk_str_replace_char(char* text, char from, char to);
bool btk_wcs_replace_char(char16_t* text, char16_t from, char16_t to);

// ---- Comparing

// Returns true if the whole text matches the pattern. '?' stands for one character and '*' for any
// number of them; all others stand for themselves.
bool btk_str_match(const char* text, const char* pattern);
bool btk_wcs_match(const char16_t* text, const char16_t* pattern);

// Compares two texts without regard to case. Returns a negative number, 0 or a positive number.
// Compares at most `count` 16-bit units, or everything if `count` is 0 or negative.
int btk_str_icompare(const char* a, const char* b, int count);

// ---- Terminated texts, one after another in a buffer
//
// The functions below write a text at the position `at` of a buffer, or read it from there, and
// move `at` behind it. `left` is the number of bytes until the end of the buffer. They return false
// and change nothing if the text doesn't fit, or doesn't end before that.

inline bool btk_buf_put_cstr(char*& at, size_t& left, const char* text) {
  const size_t size = strlen(text) + 1;
  if (size > left) return false;
  memcpy(at, text, size);
  at += size;
  left -= size;
  return true;
}

// Reads the next text of a buffer. `text` becomes its address in the buffer; nothing is copied.
// Returns false if the buffer contains no terminating zero.
inline bool btk_buf_get_cstr(const char*& at, size_t& left, const char** text) {
  const size_t size = strnlen(at, left) + 1;
  if (size > left) return false;
  *text = at;
  at += size;
  left -= size;
  return true;
}

// Moves `at` behind the next text and returns the size of that text. Use this only for texts that
// btk_buf_get_cstr has read before, because the end of the buffer isn't checked.
inline size_t btk_buf_skip_cstr(const char*& at) {
  const size_t size = strlen(at) + 1;
  at += size;
  return size;
}
