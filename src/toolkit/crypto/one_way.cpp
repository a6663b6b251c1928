// DES with its round keys in reverse order. The tables are those of FIPS 46-3.
#include "toolkit/crypto/one_way.h"

#include <algorithm>
#include <array>
#include <cstddef>
#include <iterator>
#include <utility>

#include "toolkit/unicode/ascii.h"

namespace {

constexpr int kBlock = 8;  // bytes
constexpr int kRounds = 16;

// The tables of the cipher DES that rearrange bits. Each table lists, for one bit of the result
// after another, which bit of the input it is. The highest bit is number 1.
constexpr uint8_t kInitial[64] = {58, 50, 42, 34, 26, 18, 10, 2, 60, 52, 44, 36, 28, 20, 12, 4,  //
                                  62, 54, 46, 38, 30, 22, 14, 6, 64, 56, 48, 40, 32, 24, 16, 8,  //
                                  57, 49, 41, 33, 25, 17, 9,  1, 59, 51, 43, 35, 27, 19, 11, 3,  //
                                  61, 53, 45, 37, 29, 21, 13, 5, 63, 55, 47, 39, 31, 23, 15, 7};
constexpr uint8_t kRoundOutput[32] = {16, 7, 20, 21, 29, 12, 28, 17, 1,  15, 23,
                                      26, 5, 18, 31, 10, 2,  8,  24, 14, 32, 27,
                                      3,  9, 19, 13, 30, 6,  22, 11, 4,  25};
// Takes 56 of the 64 key bits. The numbers 8, 16 and so on up to 64 don't occur, so the lowest bit
// of each key byte has no effect. The first 28 entries form the high half in roundKeys, the others
// the low half.
constexpr uint8_t kKeyChoice[56] = {57, 49, 41, 33, 25, 17, 9,  1,  58, 50, 42, 34, 26, 18,  //
                                    10, 2,  59, 51, 43, 35, 27, 19, 11, 3,  60, 52, 44, 36,  //
                                    63, 55, 47, 39, 31, 23, 15, 7,  62, 54, 46, 38, 30, 22,  //
                                    14, 6,  61, 53, 45, 37, 29, 21, 13, 5,  28, 20, 12, 4};
constexpr uint8_t kRoundKeyChoice[48] = {14, 17, 11, 24, 1,  5,  3,  28, 15, 6,  21, 10,  //
                                         23, 19, 12, 4,  26, 8,  16, 7,  27, 20, 13, 2,   //
                                         41, 52, 31, 37, 47, 55, 30, 40, 51, 45, 33, 48,  //
                                         44, 49, 39, 56, 34, 53, 46, 42, 50, 36, 29, 32};
// By how many bits both key halves turn before each round key is taken. The sum is 28, the width
// of a half, so after the last round they are back where they began.
constexpr int kRotations[kRounds] = {1, 1, 2, 2, 2, 2, 2, 2, 1, 2, 2, 2, 2, 2, 2, 1};

// One table for each group of six bits in mix. Each has four rows of 16 entries, and each entry is
// a number of four bits.
constexpr uint8_t kBoxes[8][64] = {
    {14, 4,  13, 1, 2,  15, 11, 8,  3,  10, 6,  12, 5,  9,  0, 7,  //
     0,  15, 7,  4, 14, 2,  13, 1,  10, 6,  12, 11, 9,  5,  3, 8,  //
     4,  1,  14, 8, 13, 6,  2,  11, 15, 12, 9,  7,  3,  10, 5, 0,  //
     15, 12, 8,  2, 4,  9,  1,  7,  5,  11, 3,  14, 10, 0,  6, 13},
    {15, 1,  8,  14, 6,  11, 3,  4,  9,  7, 2,  13, 12, 0, 5,  10,  //
     3,  13, 4,  7,  15, 2,  8,  14, 12, 0, 1,  10, 6,  9, 11, 5,   //
     0,  14, 7,  11, 10, 4,  13, 1,  5,  8, 12, 6,  9,  3, 2,  15,  //
     13, 8,  10, 1,  3,  15, 4,  2,  11, 6, 7,  12, 0,  5, 14, 9},
    {10, 0,  9,  14, 6, 3,  15, 5,  1,  13, 12, 7,  11, 4,  2,  8,  //
     13, 7,  0,  9,  3, 4,  6,  10, 2,  8,  5,  14, 12, 11, 15, 1,  //
     13, 6,  4,  9,  8, 15, 3,  0,  11, 1,  2,  12, 5,  10, 14, 7,  //
     1,  10, 13, 0,  6, 9,  8,  7,  4,  15, 14, 3,  11, 5,  2,  12},
    {7,  13, 14, 3, 0,  6,  9,  10, 1,  2, 8, 5,  11, 12, 4,  15,  //
     13, 8,  11, 5, 6,  15, 0,  3,  4,  7, 2, 12, 1,  10, 14, 9,   //
     10, 6,  9,  0, 12, 11, 7,  13, 15, 1, 3, 14, 5,  2,  8,  4,   //
     3,  15, 0,  6, 10, 1,  13, 8,  9,  4, 5, 11, 12, 7,  2,  14},
    {2,  12, 4,  1,  7,  10, 11, 6,  8,  5,  3,  15, 13, 0, 14, 9,   //
     14, 11, 2,  12, 4,  7,  13, 1,  5,  0,  15, 10, 3,  9, 8,  6,   //
     4,  2,  1,  11, 10, 13, 7,  8,  15, 9,  12, 5,  6,  3, 0,  14,  //
     11, 8,  12, 7,  1,  14, 2,  13, 6,  15, 0,  9,  10, 4, 5,  3},
    {12, 1,  10, 15, 9, 2,  6,  8,  0,  13, 3,  4,  14, 7,  5,  11,  //
     10, 15, 4,  2,  7, 12, 9,  5,  6,  1,  13, 14, 0,  11, 3,  8,   //
     9,  14, 15, 5,  2, 8,  12, 3,  7,  0,  4,  10, 1,  13, 11, 6,   //
     4,  3,  2,  12, 9, 5,  15, 10, 11, 14, 1,  7,  6,  0,  8,  13},
    {4,  11, 2,  14, 15, 0, 8,  13, 3,  12, 9, 7,  5,  10, 6, 1,  //
     13, 0,  11, 7,  4,  9, 1,  10, 14, 3,  5, 12, 2,  15, 8, 6,  //
     1,  4,  11, 13, 12, 3, 7,  14, 10, 15, 6, 8,  0,  5,  9, 2,  //
     6,  11, 13, 8,  1,  4, 10, 7,  9,  5,  0, 15, 14, 2,  3, 12},
    {13, 2,  8,  4, 6,  15, 11, 1,  10, 9,  3,  14, 5,  0,  12, 7,  //
     1,  15, 13, 8, 10, 3,  7,  4,  12, 5,  6,  11, 0,  14, 9,  2,  //
     7,  11, 4,  1, 9,  12, 14, 2,  0,  6,  10, 13, 15, 3,  5,  8,  //
     2,  1,  14, 7, 4,  10, 8,  13, 15, 12, 9,  0,  3,  5,  6,  11}};

// `width` is the number of bits in the input, which turns a place counted from the top into a
// shift: with 64 bits, place 58 is shifted right by 6. The first entry of the table becomes the
// highest bit of the result, which has `count` bits.
template <size_t count>
uint64_t choose(uint64_t bits, int width, const uint8_t (&places)[count]) {
  uint64_t chosen = 0;
  for (const uint8_t place : places) chosen = chosen << 1 | (bits >> (width - place) & 1);
  return chosen;
}

// The reverse of choosing by kInitial: bit i from the top goes back to the place it was taken
// from. For i = 0 the table says 58, so the highest bit moves to shift 64 - 58 = 6.
uint64_t undoInitial(uint64_t bits) {
  uint64_t result = 0;
  for (int i = 0; i < 64; i++) result |= (bits >> (63 - i) & 1) << (64 - kInitial[i]);
  return result;
}

// The first byte becomes the highest one, as the tables count bits from there. The result doesn't
// depend on the byte order of the machine.
uint64_t load(const uint8_t bytes[kBlock]) {
  uint64_t bits = 0;
  for (int i = 0; i < kBlock; i++) bits = bits << 8 | bytes[i];
  return bits;
}

// Derives the round keys in the order for enciphering. The halves keep turning from one round to
// the next, so the keys can't be computed separately or in another order by this loop.
std::array<uint64_t, kRounds> roundKeys(const uint8_t key[kBlock]) {
  constexpr uint32_t kHalf = (1 << 28) - 1;
  const uint64_t chosen = choose(load(key), 64, kKeyChoice);
  auto high = static_cast<uint32_t>(chosen >> 28), low = static_cast<uint32_t>(chosen & kHalf);
  std::array<uint64_t, kRounds> keys;
  for (int i = 0; i < kRounds; i++) {
    // A rotation within 28 bits: what leaves at the top comes in at the bottom, and the mask
    // removes what was shifted past bit 27. Turned by 1, 0x8000000 becomes 1.
    for (uint32_t* half : {&high, &low})
      *half = (*half << kRotations[i] | *half >> (28 - kRotations[i])) & kHalf;
    keys[i] = choose(uint64_t{high} << 28 | low, 56, kRoundKeyChoice);
  }
  return keys;
}

// The round function of DES, which mixes one half of the block with the key of this round. Each of
// the eight tables (S-boxes) gets six bits: four bits of the half and the two bits beside them,
// combined with the key.
uint32_t mix(uint32_t half, uint64_t key) {
  // The half with its lowest bit repeated above it and its highest bit repeated below it, 34 bits
  // in all. This gives the first and the last table a neighbour on both sides.
  const uint64_t ring = uint64_t{half & 1} << 33 | uint64_t{half} << 1 | half >> 31;
  uint32_t result = 0;
  for (int i = 0; i < 8; i++) {
    // The groups of the ring start four bits apart and so overlap by two. Those of the key are six
    // bits apart and don't overlap. Table 0 gets the ring bits 33 to 28, table 1 the bits 29 to
    // 24, and table 7 the bits 5 to 0.
    const auto six = static_cast<uint32_t>((ring >> (28 - 4 * i) ^ key >> (42 - 6 * i)) & 0x3F);
    // The two outer bits choose the row and the four inner ones the column. For 011011 the row is
    // 1 and the column 13, so the first table gives its entry 29, which is 5.
    const uint32_t row = (six >> 4 & 2) | (six & 1), column = six >> 1 & 15;
    result = result << 4 | kBoxes[i][16 * row + column];
  }
  return static_cast<uint32_t>(choose(result, 32, kRoundOutput));
}

}  // namespace

// `output` may be the same array as `input`, because the whole block is read before the first byte
// is written. scramble_string and the test rely on this.
void scramble_block(const uint8_t input[kBlock], const uint8_t key[kBlock],
                    uint8_t output[kBlock]) {
  const std::array<uint64_t, kRounds> keys = roundKeys(key);
  const uint64_t bits = choose(load(input), 64, kInitial);
  auto left = static_cast<uint32_t>(bits >> 32), right = static_cast<uint32_t>(bits);
  // Going from the last round key to the first is what deciphering does in DES. Ordinary DES
  // enciphering with the same key therefore turns the output back into the input.
  for (int i = kRounds - 1; i >= 0; i--) {
    left ^= mix(right, keys[i]);
    std::swap(left, right);
  }
  // DES doesn't swap the halves after its last round, but the loop did. Putting `right` first
  // undoes that.
  const uint64_t result = undoInitial(uint64_t{right} << 32 | left);
  for (int i = 0; i < kBlock; i++) output[i] = static_cast<uint8_t>(result >> (56 - 8 * i));
}

// Each block is converted on its own, so equal blocks give equal digits, and a text of 11 bytes
// gives 32 digits. An empty text gives no digits. Blanks at the end can't be told from the
// filling: "abc" and "abc  " have the same result.
std::string scramble_string(std::string_view text, const uint8_t key[kBlock]) {
  std::string digits;
  // The last step removes only what is left, since remove_prefix must not go past the end.
  for (; !text.empty(); text.remove_prefix(std::min<size_t>(text.size(), kBlock))) {
    uint8_t block[kBlock];
    std::fill(std::begin(block), std::end(block), ' ');
    std::copy_n(text.begin(), std::min<size_t>(text.size(), kBlock), block);
    scramble_block(block, key, block);
    for (const uint8_t byte : block) {
      digits += btk_hex_digit(byte >> 4);
      digits += btk_hex_digit(byte);
    }
  }
  return digits;
}
