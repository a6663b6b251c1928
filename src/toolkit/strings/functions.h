// The operations of strings as functions for C strings.
//
// Positions count characters, offsets count units. A word is a run of characters that aren't in a
// set of separators; btk_word_find and the functions after it support other kinds of words
// (btkWordOptions).
#pragma once

#include "toolkit/strings/string.h"

// ---- Occurrences of a part, counted from 1. They don't overlap; an empty part has none

// Return how many occurrences there are from number `first` on, at most `limit`; -1 means no limit.
// `offset` becomes the offset of the first of them and may be null.
int btkStringFindOccurrences(const char* text, const char* part, int first, int limit,
                             size_t* offset);
int btkWStringFindOccurrences(const char16_t* text, const char16_t* part, int first, int limit,
                              size_t* offset);

// Returns -1 if the part isn't found, and 0 for an empty part.
int btkStringPos(const char* text, const char* part);
int btkWStringPos(const char16_t* text, const char16_t* part);

// Copy `text` to `to` and replace up to `count` occurrences of `part` by `other`; return how many
// were replaced. A negative `count` replaces nothing. `to` may be the same as `text` if `other`
// isn't longer than `part`.
int btkStringSubstitute(char* to, const char* text, const char* part, const char* other, int first,
                        int count);
int btkWStringSubstitute(char16_t* to, const char16_t* text, const char16_t* part,
                         const char16_t* other, int first, int count);

// ---- Words

int btkStringGetNWords(const char* text, const char* separators);
int btkWStringGetNWords(const char16_t* text, const char16_t* separators);

// Find the start and the end of a word. If it doesn't exist, btk_abort is called. For a negative
// index the result is empty.
void btkStringGetWord(const char* text, int index, const char* separators, const char** start,
                      const char** end);
void btkWStringGetWord(const char16_t* text, int index, const char16_t* separators,
                       const char16_t** start, const char16_t** end);

// Find the next word that begins before `limit`. It ends at `limit` at the latest. If `limit` is
// null, there is no limit.
bool btkStringNextWord(const char* text, const char* limit, const char* separators,
                       const char** start, const char** end);
bool btkWStringNextWord(const char16_t* text, const char16_t* limit, const char16_t* separators,
                        const char16_t** start, const char16_t** end);

const char* btk_word_find(const char* text, int index, const char* separators, uint32_t options);
const char16_t* btk_wword_find(const char16_t* text, int index, const char16_t* separators,
                               uint32_t options);  // null if there is no such word

// Get one or several words of a text. `result` becomes empty if there is no such word. If several
// words are requested, the separators between them are included.
void btk_word_get(const btkString& text, btkString& result, int index, const char* separators,
                  uint32_t options);
void btk_wword_get(const btkWString& text, btkWString& result, int index,
                   const char16_t* separators, uint32_t options);
void btk_words_get(const btkString& text, btkString& result, int first, int count,
                   const char* separators, uint32_t options);
void btk_wwords_get(const btkWString& text, btkWString& result, int first, int count,
                    const char16_t* separators, uint32_t options);

// ---- Numbers with a decimal point, in every locale. errno is unchanged

// Return true if the whole text is a number in the range of the type. `value` may be null, and is
// unchanged if the result is false.
bool btkStringToInt(const char* text, int32_t* value);
bool btkStringToDouble(const char* text, double* value);
bool btkWStringToInt(const char16_t* text, int32_t* value);
bool btkWStringToDouble(const char16_t* text, double* value);

// Inside the library: reads the number at the start of the text, after blanks. Returns how many
// bytes were read, or 0 if there is no number.
size_t btkReadNumber(const char* text, int32_t* value);
size_t btkReadNumber(const char* text, double* value);

// ---- Patterns (match.h)
//
// btk_match_pattern and btk_wmatch_pattern always treat wildcards as wildcards; btkStringMatch and
// btkWStringMatch first compare the character itself.

bool btk_match_pattern(const char* text, const char* pattern);
bool btk_wmatch_pattern(const char16_t* text, const char16_t* pattern);
bool btkStringMatch(const char* text, const char* pattern);
bool btkWStringMatch(const char16_t* text, const char16_t* pattern);
