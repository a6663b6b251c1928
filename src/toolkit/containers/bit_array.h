// Operations on arrays of bits, stored in 32-bit words, and on the flags of a single word. Only
// programs outside the repository use this header.
//
// The bits of an array count from 0. Access to a bit outside the array is reported and returns
// false. Lists of bits end with a negative number. If an array is null, all functions return false.
// Functions on two arrays expect the same number of words in both.
#pragma once

#include <bit>
#include <cstdint>

int32_t bit_array_words(int32_t bits);  // number of words that hold so many bits

bool bit_array_locate(const uint32_t* words, int32_t count, int32_t bit, int32_t* word,
                      uint32_t* mask);
bool bit_array_test(const uint32_t* words, int32_t count, int32_t bit);
// Sets a bit and returns its previous value. `count` is the number of words in the array.
bool bit_array_test_and_set(uint32_t* words, int32_t count, int32_t bit);
bool bit_array_test_and_clear(uint32_t* words, int32_t count, int32_t bit);

bool bit_array_any_of(const uint32_t* words, int32_t count, int32_t first, ...);
// bit_array_set_list sets all listed bits, bit_array_clear_list clears them. The list ends with a
// negative number. Both return true, but at a bit outside the array they stop and return false.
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
// Returns true if all bits that are set in `b` are also set in `a`. Both arrays have `count` words.
bool bit_array_contains(const uint32_t* a, const uint32_t* b, int32_t count);

// ---- Flags of one word, from 1 for the lowest bit to 32 for the highest
//
// In the functions below, `n` is the number of a flag: 1 for the lowest bit, 32 for the highest.
// Other numbers have no effect. Functions with an int32_t result always return 0.

int32_t bit_flag_set(uint32_t* word, int32_t n);
int32_t bit_flag_clear(uint32_t* word, int32_t n);
int32_t bit_flag_toggle(uint32_t* word, int32_t n);
bool bit_flag_test(uint32_t word, int32_t n);
int32_t bit_flags_keep_low(uint32_t* word, int32_t n);

inline int32_t flags_any(uint32_t a, uint32_t b) { return static_cast<int32_t>(a & b) > 0; }
inline int32_t flags_all(uint32_t bits, uint32_t word) { return (bits & ~word) == 0; }
// Sets the given bits of the word, or clears them if `on` is 0. Returns the previous value of the
// word, or 0 for a null pointer.
uint32_t flags_set(uint32_t* word, uint32_t bits, int32_t on);
inline int32_t lowest_bit_index(uint32_t value) { return value ? std::countr_zero(value) + 1 : 0; }
