// Growing arrays of texts (memory/array.h). Functions with "str" are for narrow texts, those with
// "wstr" for texts of 16-bit units.
//
//   char** names = nullptr;              // no array yet
//   str_xar_insert(&names, -1, "bolt");  // -1 appends
//   str_xar_free(&names);
//
// An array owns its texts. Functions that search take the array itself; null counts as an empty
// array.
#pragma once

#include <cstdint>

void str_xar_free(char*** texts);  // also frees the texts
void wstr_xar_free(char16_t*** texts);

char** str_xar_dup(const char* const* texts);
char16_t** wstr_xar_dup(const char16_t* const* texts);
void str_xar_insert(char*** texts, int32_t index, const char* text);
void wstr_xar_insert(char16_t*** texts, int32_t index, const char16_t* text);
int32_t str_xar_find(const char* const* texts, const char* key);  // -1 if not found
int32_t wstr_xar_find(const char16_t* const* texts, const char16_t* key);

// ---- Sorted arrays
//
// The arrays below must be sorted. `index` may be null; it becomes the index of the text, or the
// position where it belongs.

void str_xar_sort(char** texts);
void wstr_xar_sort(char16_t** texts);
void wstr_xar_sort_nocase(char16_t** texts);
bool str_xar_search(const char* const* texts, const char* key, int32_t* index);
bool wstr_xar_search(const char16_t* const* texts, const char16_t* key, int32_t* index);
// Inserts a text into a sorted array, unless the array contains it already. Returns true if it was
// inserted.
bool str_xar_add_unique(char*** texts, const char* text);
bool wstr_xar_add_unique(char16_t*** texts, const char16_t* text);
bool wstr_xar_add_unique_at(char16_t*** texts, const char16_t* text, int32_t* index);

// ---- Conversion from and to other texts

char** str_xar_from_words(const char* text);  // words are separated by white space
char16_t** wstr_xar_from_words(const char* text);
// Converts all texts of an array to 16-bit text and stores them in the array `wide`, whose old
// texts are freed. Returns the number of texts.
int32_t str_xar_to_wstr_xar(const char* const* texts, char16_t*** wide);
// Joins the texts of an array, beginning with index `first`, with a separator between them. Writes
// as many texts as fit into `room` bytes. `last` may be null; it becomes the index of the last text
// that was written. Returns false if not all texts did fit.
bool str_xar_join(const char* const* texts, int32_t first, const char* separator, int32_t room,
                  char* output, int32_t* last);
// Writes the numbers of a growing array as "1, 2, 3". A long list is cut and ends with ", ...", so
// the output needs room for at most 177 UTF-16 units. Returns false if there are no numbers.
bool int_xar_to_text_w(char16_t* output, const int32_t* numbers);

// ---- Functions to pass to others for arrays (memory/array.h, containers/arrays.h)

void* str_copy_cb(void* text);
void* wstr_copy_cb(void* text);
int32_t wstr_compare_cb(const void* a, const void* b);
int32_t wstr_ptr_casecmp(const void* a, const void* b);  // compares the texts at two addresses
