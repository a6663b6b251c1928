// Searches texts within texts and in arrays of texts.
//
// Functions return an index, or -1 if nothing is found. Entries of arrays may be null. If `exact`
// is false, case is ignored.
#pragma once

#include <cstdint>

// An empty part is found at 0, except in an empty text, in which nothing is found.
int32_t str_index(const char* text, const char* part);
int32_t str_index_nocase(const char* text, const char* part);
// Returns true if the text contains the part or ends with the beginning of it.
bool wstr_overlaps(const char16_t* text, const char16_t* part);

// The function of the same name in text/wide.h returns other values.
namespace search {
// Returns -1 for an empty part, and -2 if the part isn't found.
int32_t wstr_index(const char16_t* text, const char16_t* part);
}  // namespace search

// ---- Arrays

int32_t str_array_index(const char* const* texts, int32_t count, const char* key);
int32_t str_array_find(const char* const* texts, int32_t count, const char* key, bool exact);
int32_t wstr_array_find(const char16_t* const* texts, int32_t count, const char16_t* key,
                        bool exact);
// Searches from `first` to `last`, both inclusive.
int32_t wstr_array_find_range(const char16_t* const* texts, int32_t first, int32_t last,
                              const char16_t* key, bool exact);
int32_t wstr_array_find_substr(const char16_t* const* texts, int32_t count, int32_t start,
                               const char16_t* key, bool exact);
// Returns the index at which `texts` contains `key` and `otherTexts` contains `otherKey`.
int32_t str_pair_find(const char* const* texts, const char* key, const char* const* otherTexts,
                      const char* otherKey, int32_t count, bool exact);

int wstr_array_compare_n(const char16_t* const* a, const char16_t* const* b, int32_t count);
// Compares growing arrays (memory/array.h). A null array is equal only to another one.
bool wstr_xarray_equal(const char16_t* const* a, const char16_t* const* b);
// For sorting an array of texts: compares the texts at two addresses. Null texts come first.
int str_ptr_compare(const void* a, const void* b, void* context);
