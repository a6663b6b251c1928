// Bits in words of 32: sets of small numbers, and the flags of a single word.
//
// Bits of an array count from 0. One that the array doesn't have is reported, and answers false. Lists of bits end
// with a negative number. Two arrays have the same number of words; of a null one everything is false.
#pragma once

#include <bit>
#include <cstdint>

int32_t bit_array_words(int32_t bits);  // that hold so many

bool bit_array_locate(const uint32_t* words, int32_t count, int32_t bit, int32_t* word,
                      uint32_t* mask);
bool bit_array_test(const uint32_t* words, int32_t count, int32_t bit);
bool bit_array_test_and_set(uint32_t* words, int32_t count, int32_t bit);  // as it was before
bool bit_array_test_and_clear(uint32_t* words, int32_t count, int32_t bit);

bool bit_array_any_of(const uint32_t* words, int32_t count, int32_t first, ...);
// They stop at a bit that isn't there.
bool bit_array_set_list(uint32_t* words, int32_t count, int32_t first, ...);
bool bit_array_clear_list(uint32_t* words, int32_t count, int32_t first, ...);

bool bit_array_zero(uint32_t* words, int32_t count);
bool bit_array_fill(uint32_t* words, int32_t count);
bool bit_array_copy(uint32_t* words, const uint32_t* other, int32_t count);
bool bit_array_or(uint32_t* words, const uint32_t* other, int32_t count);
bool bit_array_and(uint32_t* words, const uint32_t* other, int32_t count);
bool bit_array_and_not(uint32_t* words, const uint32_t* other, int32_t count);

bool bit_array_any(const uint32_t* words, int32_t count);
bool bit_array_equal(const uint32_t* a, const uint32_t* b, int32_t count);
bool bit_array_intersects(const uint32_t* a, const uint32_t* b, int32_t count);
bool bit_array_contains(const uint32_t* a, const uint32_t* b, int32_t count);  // all of b's

// ---- Flags of one word: 1 is the lowest bit, 32 the highest. Others are never set. 0

int32_t bit_flag_set(uint32_t* word, int32_t n);
int32_t bit_flag_clear(uint32_t* word, int32_t n);
int32_t bit_flag_toggle(uint32_t* word, int32_t n);
bool bit_flag_test(uint32_t word, int32_t n);
int32_t bit_flags_keep_low(uint32_t* word, int32_t n);

inline int32_t flags_any(uint32_t a, uint32_t b) { return static_cast<int32_t>(a & b) > 0; }
inline int32_t flags_all(uint32_t bits, uint32_t word) { return (bits & ~word) == 0; }
uint32_t flags_set(uint32_t* word, uint32_t bits, int32_t on);  // what it was; 0 for null
inline int32_t lowest_bit_index(uint32_t value) { return value ? std::countr_zero(value) + 1 : 0; }
