// Searches texts within texts and in arrays of texts. Only programs outside the repository use this
// header.
//
// Functions return an index, or -1 if nothing is found. Entries of arrays may be null. If `exact`
// is false, case is ignored.
#pragma once

#include <cstdint>

// Returns the index of the first occurrence of `part`, or -1 if there is none. An empty part is
// found at 0, but in an empty text nothing is found.
int32_t str_index(const char* text, const char* part);
int32_t str_index_nocase(const char* text, const char* part);
// Returns true if the text contains `part`, or if its end is the beginning of `part`, as with
// "wheel" and "eleven".
bool wstr_overlaps(const char16_t* text, const char16_t* part);

// This function has a namespace because text/wide.h has a function of the same name, which returns
// other values.
namespace search {
// Returns the index of the first occurrence of `part`, or -2 if there is none. Returns -1 if `part`
// is empty.
int32_t wstr_index(const char16_t* text, const char16_t* part);
}  // namespace search

// ---- Arrays

int32_t str_array_index(const char* const* texts, int32_t count, const char* key);
int32_t str_array_find(const char* const* texts, int32_t count, const char* key, bool exact);
int32_t wstr_array_find(const char16_t* const* texts, int32_t count, const char16_t* key,
                        bool exact);
// Searches the texts from index `first` to `last`, both inclusive, for one that is equal to `key`.
// Returns its index, or -1. If `exact` is false, case is ignored.
int32_t wstr_array_find_range(const char16_t* const* texts, int32_t first, int32_t last,
                              const char16_t* key, bool exact);
int32_t wstr_array_find_substr(const char16_t* const* texts, int32_t count, int32_t start,
                               const char16_t* key, bool exact);
// Returns the first index at which `texts` contains `key` and `otherTexts` contains `otherKey`, or
// -1 if there is none. Both arrays have `count` texts. If `exact` is false, case is ignored.
int32_t str_pair_find(const char* const* texts, const char* key, const char* const* otherTexts,
                      const char* otherKey, int32_t count, bool exact);

int wstr_array_compare_n(const char16_t* const* a, const char16_t* const* b, int32_t count);
// Returns true if two growing arrays (memory/array.h) contain the same texts. A null array is only
// equal to a null array.
bool wstr_xarray_equal(const char16_t* const* a, const char16_t* const* b);
// Compares the texts at two addresses. Pass this function to a sorting function to sort an array of
// texts. Null texts come first.
int str_ptr_compare(const void* a, const void* b, void* context);
