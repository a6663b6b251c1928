/*
 * Reads, changes and compares bit arrays, and handles the flags of single words. Access by bit
 * number goes through bit_array_locate, which turns the number into a word index and a mask and
 * rejects bits outside the array. Functions on whole arrays pass a small lambda to `change` or
 * `all`, which hold the null checks and the loops. Setting, clearing, toggling and testing a flag
 * rely on flagOf, whose mask is empty for numbers out of range.
 */
#include "toolkit/containers/bit_array.h"

#include <algorithm>
#include <cstdarg>
#include <optional>

#include "toolkit/report/errors.h"

namespace {

constexpr int32_t kWordBits = 32;

// `words` is both the left operand and the target. Zeroing and filling pass the same array twice,
// just to share the null check and the loop.
template <class Combine>
bool change(uint32_t* words, const uint32_t* other, int32_t count, Combine combine) {
  if (!words || !other) return false;
  for (int32_t i = 0; i < count; i++) words[i] = combine(words[i], other[i]);
  return true;
}

// Stops at the first pair of words for which `holds` is false. With a count of 0, two non-null
// arrays give true.
template <class Holds>
bool all(const uint32_t* a, const uint32_t* b, int32_t count, Holds holds) {
  return a && b && std::equal(a, a + count, b, holds);
}

// Sets or clears a bit and returns its previous value, or nothing if the array has no such bit.
std::optional<bool> put(uint32_t* words, int32_t count, int32_t bit, bool isSet) {
  int32_t word;
  uint32_t mask;
  if (!bit_array_locate(words, count, bit, &word, &mask)) return {};
  const bool wasSet = words[word] & mask;
  words[word] = isSet ? words[word] | mask : words[word] & ~mask;
  return wasSet;
}

// Calls visit(bit) for each bit number in a variable argument list, which ends with a negative
// number. Stops and returns false as soon as `visit` returns false; otherwise returns true.
template <class Visit>
bool forEachBit(int32_t first, va_list others, Visit visit) {
  for (int32_t bit = first; bit >= 0; bit = va_arg(others, int32_t)) {
    if (!visit(bit)) return false;
  }
  return true;
}

// Flag 1 gives 1 and flag 32 gives 0x80000000. The range check also keeps the shift below 32,
// beyond which it would be undefined.
uint32_t flagOf(int32_t n) { return 1 <= n && n <= kWordBits ? 1u << (n - 1) : 0; }

}  // namespace

// Rounds up without adding to `bits`, which could overflow: 64 gives 2 + 0 = 2, and 65 gives 2 + 1
// = 3.
int32_t bit_array_words(int32_t bits) { return bits / kWordBits + (bits % kWordBits > 0); }

// Bit 37 is in word 37 / 32 = 1 and has the mask 1 << 5 = 32, so `count` must be at least 2.
// `word` and `mask` are written only on success, so callers must check the result before using
// them. A null array fails without a report.
bool bit_array_locate(const uint32_t* words, int32_t count, int32_t bit, int32_t* word,
                      uint32_t* mask) {
  if (!words) return false;
  if (bit < 0 || bit / kWordBits >= count) {
    dbg_err_crash("bit_array_clear_bit", "Bad call");
    return false;
  }
  *word = bit / kWordBits;
  *mask = 1u << bit % kWordBits;
  return true;
}

bool bit_array_test(const uint32_t* words, int32_t count, int32_t bit) {
  int32_t word;
  uint32_t mask;
  return bit_array_locate(words, count, bit, &word, &mask) && words[word] & mask;
}

bool bit_array_test_and_set(uint32_t* words, int32_t count, int32_t bit) {
  return put(words, count, bit, true).value_or(false);
}
bool bit_array_test_and_clear(uint32_t* words, int32_t count, int32_t bit) {
  return put(words, count, bit, false).value_or(false);
}

// The visitor returns false at the first set bit, which ends the walk early. A bit outside the
// array is reported and counts as clear.
bool bit_array_any_of(const uint32_t* words, int32_t count, int32_t first, ...) {
  va_list others;
  va_start(others, first);
  const bool isNone =
      forEachBit(first, others, [&](int32_t bit) { return !bit_array_test(words, count, bit); });
  va_end(others);
  return !isNone;
}

// What stops the walk is an empty result of `put`, not a previous value of false. Bits listed
// before the failing one stay set.
bool bit_array_set_list(uint32_t* words, int32_t count, int32_t first, ...) {
  va_list others;
  va_start(others, first);
  const bool isDone = forEachBit(
      first, others, [&](int32_t bit) { return put(words, count, bit, true).has_value(); });
  va_end(others);
  return isDone;
}

bool bit_array_clear_list(uint32_t* words, int32_t count, int32_t first, ...) {
  va_list others;
  va_start(others, first);
  const bool isDone = forEachBit(
      first, others, [&](int32_t bit) { return put(words, count, bit, false).has_value(); });
  va_end(others);
  return isDone;
}

bool bit_array_zero(uint32_t* words, int32_t count) {
  return change(words, words, count, [](uint32_t, uint32_t) { return 0; });
}
bool bit_array_fill(uint32_t* words, int32_t count) {
  return change(words, words, count, [](uint32_t, uint32_t) { return ~0u; });
}
bool bit_array_copy(uint32_t* words, const uint32_t* other, int32_t count) {
  return change(words, other, count, [](uint32_t, uint32_t b) { return b; });
}
bool bit_array_or(uint32_t* words, const uint32_t* other, int32_t count) {
  return change(words, other, count, [](uint32_t a, uint32_t b) { return a | b; });
}
bool bit_array_and(uint32_t* words, const uint32_t* other, int32_t count) {
  return change(words, other, count, [](uint32_t a, uint32_t b) { return a & b; });
}
bool bit_array_and_not(uint32_t* words, const uint32_t* other, int32_t count) {
  return change(words, other, count, [](uint32_t a, uint32_t b) { return a & ~b; });
}

bool bit_array_any(const uint32_t* words, int32_t count) {
  return words && !all(words, words, count, [](uint32_t a, uint32_t) { return a == 0; });
}
bool bit_array_equal(const uint32_t* a, const uint32_t* b, int32_t count) {
  return all(a, b, count, [](uint32_t x, uint32_t y) { return x == y; });
}
bool bit_array_intersects(const uint32_t* a, const uint32_t* b, int32_t count) {
  // The null checks are repeated here because the negation would turn the false that `all` returns
  // for a null array into true.
  return a && b && !all(a, b, count, [](uint32_t x, uint32_t y) { return (x & y) == 0; });
}
bool bit_array_contains(const uint32_t* a, const uint32_t* b, int32_t count) {
  // Looks for bits that only `b` has. If a is 0110, b = 0100 leaves 0 and passes, while b = 1100
  // leaves 1000 and fails.
  return all(a, b, count, [](uint32_t x, uint32_t y) { return (y & ~x) == 0; });
}

int32_t bit_flag_set(uint32_t* word, int32_t n) {
  *word |= flagOf(n);
  return 0;
}
int32_t bit_flag_clear(uint32_t* word, int32_t n) {
  *word &= ~flagOf(n);
  return 0;
}
int32_t bit_flag_toggle(uint32_t* word, int32_t n) {
  *word ^= flagOf(n);
  return 0;
}
bool bit_flag_test(uint32_t word, int32_t n) { return word & flagOf(n); }
// With n = 3 the mask is (1 << 3) - 1 = 7, which keeps the three lowest bits. From 32 on, the word
// stays as it is, since a shift by 32 would be undefined; 0 or less clears it.
int32_t bit_flags_keep_low(uint32_t* word, int32_t n) {
  if (n < kWordBits) *word &= n > 0 ? (1u << n) - 1 : 0;
  return 0;
}

uint32_t flags_set(uint32_t* word, uint32_t bits, int32_t on) {
  if (!word) return 0;
  const uint32_t before = *word;
  *word = on ? before | bits : before & ~bits;
  return before;
}
