/*
 * Checks the cipher against a known DES example and the text function for its filling, its length
 * and its independent blocks.
 */
#include "toolkit/crypto/one_way.h"

#include <gtest/gtest.h>

#include <cstring>

namespace {

constexpr uint8_t kKey[8] = {0x13, 0x34, 0x57, 0x79, 0x9B, 0xBC, 0xDF, 0xF1};

// The input is the enciphered block of a well-known DES example and the result its plain text,
// which shows that the round keys run backwards. The same array serves as input and output.
TEST(OneWay, DeciphersAPublishedBlock) {
  uint8_t block[8] = {0x85, 0xE8, 0x13, 0x54, 0x0F, 0x0A, 0xB4, 0x05};
  constexpr uint8_t kPlain[8] = {0x01, 0x23, 0x45, 0x67, 0x89, 0xAB, 0xCD, 0xEF};
  scramble_block(block, kKey, block);
  EXPECT_EQ(memcmp(block, kPlain, sizeof(block)), 0);
}

TEST(OneWay, FillsUpWithBlanks) {
  EXPECT_EQ(scramble_string("", kKey), "");
  EXPECT_EQ(scramble_string("abc", kKey), scramble_string("abc  ", kKey));
  EXPECT_EQ(scramble_string("12345678", kKey).size(), 16u);
  const std::string two = scramble_string("12345678abc", kKey);
  EXPECT_EQ(two, scramble_string("12345678", kKey) + scramble_string("abc", kKey));
  EXPECT_EQ(two.find_first_not_of("0123456789abcdef"), two.npos);
}

}  // namespace
