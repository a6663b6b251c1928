// Finding texts in texts and in plain arrays of texts.
//
// The answer is an index, -1 for nothing. Entries of arrays may be null. Without `exact` case doesn't matter.
#pragma once

#include <cstdint>

// An empty part is at 0, but nothing is in an empty text.
int32_t str_index(const char* text, const char* part);
int32_t str_index_nocase(const char* text, const char* part);
bool wstr_overlaps(const char16_t* text, const char16_t* part);  // or its start ends the text

// The same name in text/wide.h has other answers.
namespace search {
int32_t wstr_index(const char16_t* text, const char16_t* part);  // -1: an empty part; -2: not there
}

// ---- Arrays

int32_t str_array_index(const char* const* texts, int32_t count, const char* key);
int32_t str_array_find(const char* const* texts, int32_t count, const char* key, bool exact);
int32_t wstr_array_find(const char16_t* const* texts, int32_t count, const char16_t* key,
                        bool exact);
int32_t wstr_array_find_range(const char16_t* const* texts, int32_t first, int32_t last,
                              const char16_t* key, bool exact);  // both inclusive
int32_t wstr_array_find_substr(const char16_t* const* texts, int32_t count, int32_t start,
                               const char16_t* key, bool exact);
// Where one array has the first key, and the other the second.
int32_t str_pair_find(const char* const* texts, const char* key, const char* const* otherTexts,
                      const char* otherKey, int32_t count, bool exact);

int wstr_array_compare_n(const char16_t* const* a, const char16_t* const* b, int32_t count);
// Of the toolkit's memory. Null equals null only.
bool wstr_xarray_equal(const char16_t* const* a, const char16_t* const* b);
// For sorting: the texts that two pointers lead to, null ones first.
int str_ptr_compare(const void* a, const void* b, void* context);
