// The operations of strings as functions for C strings.
//
// Positions count characters, offsets count units. A word is a run of characters that aren't in a
// set of separators; btk_word_find and the functions after it support other kinds of words
// (btkWordOptions).
#pragma once

#include "toolkit/strings/string.h"

// ---- Occurrences of a part, counted from 1. They don't overlap; an empty part has none

// Counts the occurrences of `part`, beginning with number `first`; 1 is the first one in the text.
// Returns at most `limit`; -1 means no limit. `offset` may be null; it becomes the offset of
// occurrence number `first`.
int btkStringFindOccurrences(const char* text, const char* part, int first, int limit,
                             size_t* offset);
int btkWStringFindOccurrences(const char16_t* text, const char16_t* part, int first, int limit,
                              size_t* offset);

// Returns the position of the first occurrence of `part`, or -1 if there is none. An empty part is
// found at 0.
int btkStringPos(const char* text, const char* part);
int btkWStringPos(const char16_t* text, const char16_t* part);

// Copies `text` to `to` and replaces occurrences of `part` by `other`. Begins with occurrence
// number `first`, where 1 is the first one in the text. Replaces up to `count` of them, and returns
// how many were replaced. A negative `count` replaces nothing. `to` may be the same as `text` if
// `other` isn't longer than `part`.
int btkStringSubstitute(char* to, const char* text, const char* part, const char* other, int first,
                        int count);
int btkWStringSubstitute(char16_t* to, const char16_t* text, const char16_t* part,
                         const char16_t* other, int first, int count);

// ---- Words

int btkStringGetNWords(const char* text, const char* separators);
int btkWStringGetNWords(const char16_t* text, const char16_t* separators);

// Finds a word by its index, which counts from 0. `start` and `end` become the addresses of its
// first character and behind its last one. If there is no such word, btk_abort is called. For a
// negative index the result is empty.
void btkStringGetWord(const char* text, int index, const char* separators, const char** start,
                      const char** end);
void btkWStringGetWord(const char16_t* text, int index, const char16_t* separators,
                       const char16_t** start, const char16_t** end);

// Finds the first word of `text`. `start` and `end` become the addresses of its first character and
// behind its last one. Returns false if there is no word. The text from the address `limit` on is
// ignored, unless `limit` is null.
bool btkStringNextWord(const char* text, const char* limit, const char* separators,
                       const char** start, const char** end);
bool btkWStringNextWord(const char16_t* text, const char16_t* limit, const char16_t* separators,
                        const char16_t** start, const char16_t** end);

const char* btk_word_find(const char* text, int index, const char* separators, uint32_t options);
const char16_t* btk_wword_find(const char16_t* text, int index, const char16_t* separators,
                               uint32_t options);  // null if there is no such word

// Copies the word with this index, which counts from 0, to `result`; btk_words_get and
// btk_wwords_get copy several words, including the separators between them. `result` becomes empty
// if there is no such word.
void btk_word_get(const btkString& text, btkString& result, int index, const char* separators,
                  uint32_t options);
void btk_wword_get(const btkWString& text, btkWString& result, int index,
                   const char16_t* separators, uint32_t options);
void btk_words_get(const btkString& text, btkString& result, int first, int count,
                   const char* separators, uint32_t options);
void btk_wwords_get(const btkWString& text, btkWString& result, int first, int count,
                    const char16_t* separators, uint32_t options);

// ---- Numbers with a decimal point, in every locale. errno is unchanged

// Converts a text to a number. Returns true if the whole text is a number in the range of the type.
// Otherwise returns false and leaves `value` unchanged. `value` may be null.
bool btkStringToInt(const char* text, int32_t* value);
bool btkStringToDouble(const char* text, double* value);
bool btkWStringToInt(const char16_t* text, int32_t* value);
bool btkWStringToDouble(const char16_t* text, double* value);

// Inside the library: reads the number at the start of a text; there may be blanks before it.
// Returns how many bytes were read, or 0 if there is no number.
size_t btkReadNumber(const char* text, int32_t* value);
size_t btkReadNumber(const char* text, double* value);

// ---- Patterns (match.h)
//
// These functions return true if the whole text matches the pattern. They differ if the text itself
// contains a character such as '*'. For btk_match_pattern and btk_wmatch_pattern, a '*' in the
// pattern is always a wildcard. btkStringMatch and btkWStringMatch first compare the characters, so
// a '*' in the pattern matches just the '*' in the text.

bool btk_match_pattern(const char* text, const char* pattern);
bool btk_wmatch_pattern(const char16_t* text, const char16_t* pattern);
bool btkStringMatch(const char* text, const char* pattern);
bool btkWStringMatch(const char16_t* text, const char16_t* pattern);
