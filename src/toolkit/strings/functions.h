// What strings do, for C strings of either width.
//
// Positions are characters, offsets units. A word is a run of characters outside a set of separators;
// btk_word_find and its kin know more kinds (btkWordOptions).
#pragma once

#include "toolkit/strings/string.h"

// ---- Occurrences, from number `first` on, which counts from 1. They don't overlap; an empty part has none.

// How many, `limit` at most and -1 for all. `offset` gets the place of the first one and may be null.
int btkStringFindOccurrences(const char* text, const char* part, int first, int limit,
                             size_t* offset);
int btkWStringFindOccurrences(const char16_t* text, const char16_t* part, int first, int limit,
                              size_t* offset);

int btkStringPos(const char* text, const char* part);  // -1: not there. An empty one is at 0
int btkWStringPos(const char16_t* text, const char16_t* part);

// Writes `text` with `other` for up to `count` occurrences, none when that is negative; answers how many. `to` may
// be the text itself when `other` isn't longer than `part`.
int btkStringSubstitute(char* to, const char* text, const char* part, const char* other, int first,
                        int count);
int btkWStringSubstitute(char16_t* to, const char16_t* text, const char16_t* part,
                         const char16_t* other, int first, int count);

// ---- Words

int btkStringGetNWords(const char* text, const char* separators);
int btkWStringGetNWords(const char16_t* text, const char16_t* separators);

// Where the word begins and ends. One that isn't there aborts; a negative index gives an empty one at the start.
void btkStringGetWord(const char* text, int index, const char* separators, const char** start,
                      const char** end);
void btkWStringGetWord(const char16_t* text, int index, const char16_t* separators,
                       const char16_t** start, const char16_t** end);

// The next word from `text` on that begins before `limit`, and ends there at the latest. Null is no limit.
bool btkStringNextWord(const char* text, const char* limit, const char* separators,
                       const char** start, const char** end);
bool btkWStringNextWord(const char16_t* text, const char16_t* limit, const char16_t* separators,
                        const char16_t** start, const char16_t** end);

const char* btk_word_find(const char* text, int index, const char* separators, uint32_t options);
const char16_t* btk_wword_find(const char16_t* text, int index, const char16_t* separators,
                               uint32_t options);  // null: not there

// `result` is empty when there is no such word. Several come with what separates them.
void btk_word_get(const btkString& text, btkString& result, int index, const char* separators,
                  uint32_t options);
void btk_wword_get(const btkWString& text, btkWString& result, int index,
                   const char16_t* separators, uint32_t options);
void btk_words_get(const btkString& text, btkString& result, int first, int count,
                   const char* separators, uint32_t options);
void btk_wwords_get(const btkWString& text, btkWString& result, int first, int count,
                    const char16_t* separators, uint32_t options);

// ---- Numbers, with a point in every locale. errno stays as it was.

// The whole text is a number within the range. `value` may be null, and stays as it is when the answer is false.
bool btkStringToInt(const char* text, int32_t* value);
bool btkStringToDouble(const char* text, double* value);
bool btkWStringToInt(const char16_t* text, int32_t* value);
bool btkWStringToDouble(const char16_t* text, double* value);

// Inside the library: how many bytes the number at the start takes, with blanks in front; 0 without one.
size_t btkReadNumber(const char* text, int32_t* value);
size_t btkReadNumber(const char* text, double* value);

// ---- Patterns (match.h): the first two read wildcards as such, the others prefer the character itself

bool btk_match_pattern(const char* text, const char* pattern);
bool btk_wmatch_pattern(const char16_t* text, const char16_t* pattern);
bool btkStringMatch(const char* text, const char* pattern);
bool btkWStringMatch(const char16_t* text, const char16_t* pattern);
