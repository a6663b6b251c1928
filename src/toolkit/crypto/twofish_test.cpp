#include "toolkit/crypto/twofish.h"

#include <gtest/gtest.h>

#include <cstdio>
#include <string>

namespace {

constexpr char kKey[] = "0123456789ABCDEFFEDCBA987654321000112233445566778899aabbccddeeff";
constexpr char kIv[] = "000102030405060708090A0B0C0D0E0F";

using Cipher = decltype(twofish_block_encrypt);

twofish_key keyOf(int32_t bits, const char* text) {
  twofish_key key;
  EXPECT_EQ(twofish_make_key(&key, bits, text), TWOFISH_OK);
  return key;
}

// Processes the data in place, in `pieces` calls.
std::string run(Cipher* cipher, twofishMode mode, const twofish_key& key, std::string data,
                int32_t pieces = 1) {
  twofish_cipher state{};
  EXPECT_EQ(twofish_cipher_init(&state, mode, kIv), TWOFISH_OK);
  const auto length = static_cast<int32_t>(data.size()) / pieces;
  for (int32_t i = 0; i < pieces; i++) {
    auto* at = reinterpret_cast<uint8_t*>(data.data()) + i * length;
    EXPECT_EQ(cipher(&state, &key, at, 8 * length, at), 8 * length);
  }
  return data;
}

std::string hexOf(const std::string& data) {
  std::string text;
  for (const char byte : data) {
    char digits[3];
    snprintf(digits, sizeof digits, "%02X", static_cast<uint8_t>(byte));
    text += digits;
  }
  return text;
}

TEST(Twofish, GivesThePublishedBlocks) {
  const struct {
    int32_t bits;
    std::string key;
    const char* encrypted;
  } cases[] = {
      {128, std::string(64, '0'), "9F589F5CF6122C32B6BFEC2F2AE8C35A"},
      {192, kKey, "CFD1D2E5A9BE9CDF501F13B892BD2248"},
      {256, kKey, "37527BE0052334B89F0CFCCAE87CFA20"},
  };
  for (const auto& c : cases) {
    SCOPED_TRACE(c.bits);
    const twofish_key key = keyOf(c.bits, c.key.c_str());
    const std::string zeros(16, '\0');
    const std::string encrypted = run(twofish_block_encrypt, TWOFISH_ECB, key, zeros);
    EXPECT_EQ(hexOf(encrypted), c.encrypted);
    EXPECT_EQ(run(twofish_block_decrypt, TWOFISH_ECB, key, encrypted), zeros);
  }
}

TEST(Twofish, ChainsGoOnInTheNextCall) {
  const twofish_key key = keyOf(128, kKey);
  const std::string data = "Two equal blocksTwo equal blocks";
  for (const twofishMode mode : {TWOFISH_CBC, TWOFISH_CFB1}) {
    SCOPED_TRACE(mode);
    const std::string encrypted = run(twofish_block_encrypt, mode, key, data);
    EXPECT_NE(encrypted.substr(0, 16), encrypted.substr(16));
    EXPECT_EQ(run(twofish_block_encrypt, mode, key, data, 2), encrypted);
    EXPECT_EQ(run(twofish_block_decrypt, mode, key, encrypted, 2), data);
  }
}

// The first block must be that of ECB after adding the initial value.
TEST(Twofish, ChainsBeginWithTheInitialValue) {
  const twofish_key key = keyOf(128, kKey);
  std::string iv(16, '\0');
  for (int i = 0; i < 16; i++) iv[i] = static_cast<char>(i);
  const std::string pad = run(twofish_block_encrypt, TWOFISH_ECB, key, iv);
  const std::string zeros(16, '\0');
  EXPECT_EQ(run(twofish_block_encrypt, TWOFISH_CBC, key, zeros), pad);
  const std::string bits = run(twofish_block_encrypt, TWOFISH_CFB1, key, zeros);
  EXPECT_EQ((bits[0] ^ pad[0]) & 0x80, 0);
}

TEST(Twofish, LeavesPartOfABlock) {
  const twofish_key key = keyOf(128, kKey);
  twofish_cipher cipher{TWOFISH_ECB, {}};
  uint8_t data[20] = {};
  EXPECT_EQ(twofish_block_encrypt(&cipher, &key, data, 160, data), 128);
  EXPECT_EQ(data[16], 0);
  EXPECT_EQ(twofish_block_encrypt(&cipher, &key, data, 0, data), 0);
}

TEST(Twofish, ReadsKeysAsText) {
  const struct {
    const char* name;
    int32_t bits;
    std::string text;
    twofishResult result;
  } cases[] = {
      {"none", 128, "", TWOFISH_OK},
      {"short", 128, std::string(31, '1'), TWOFISH_BAD_KEY},
      {"long", 128, std::string(33, 'a'), TWOFISH_OK},
      {"another letter", 128, std::string(32, 'g'), TWOFISH_BAD_KEY},
      {"too many bits", 264, std::string(66, '1'), TWOFISH_BAD_KEY},
  };
  for (const auto& c : cases) {
    twofish_key key;
    EXPECT_EQ(twofish_make_key(&key, c.bits, c.text.c_str()), c.result) << c.name;
  }
  const std::string filled = std::string(kKey, 40) + "00000000";
  EXPECT_EQ(keyOf(160, kKey).rounds[39], keyOf(192, filled.c_str()).rounds[39]);

  twofish_key key;
  twofish_make_key(&key, 128, nullptr);
  key.words[0] = 0x67452301;
  twofish_rekey(&key);
  EXPECT_EQ(key.rounds[0], keyOf(128, ("01234567" + std::string(24, '0')).c_str()).rounds[0]);

  twofish_cipher cipher{};
  EXPECT_EQ(twofish_cipher_init(&cipher, TWOFISH_CBC, "xy"), TWOFISH_BAD_IV);
  EXPECT_EQ(twofish_cipher_init(&cipher, TWOFISH_ECB, "xy"), TWOFISH_OK);
}

}  // namespace
