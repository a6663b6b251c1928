// The names and section numbers are those of "Twofish: A 128-Bit Block Cipher" (1998).
#include "toolkit/crypto/twofish.h"

#include <algorithm>
#include <array>
#include <bit>
#include <cstring>

#include "toolkit/unicode/ascii.h"

namespace {

using Bytes = std::array<uint8_t, 256>;
using Nibbles = std::array<uint8_t, 16>;
using Block = std::array<uint32_t, 4>;

constexpr int32_t kBlockBits = 128;
constexpr int32_t kBlockBytes = 16;
constexpr int kTwofishRounds = 16;

// ---- The fixed permutations q0 and q1 (4.3.5)

constexpr Bytes makeQ(const std::array<Nibbles, 4>& t) {
  Bytes q{};
  const auto rotate = [](int nibble) { return (nibble >> 1 | nibble << 3) & 15; };
  for (int x = 0; x < 256; x++) {
    int a = x >> 4, b = x & 15;
    for (int step = 0; step < 4; step += 2) {
      const int mixed = a ^ b;
      b = t[step + 1][a ^ rotate(b) ^ (8 * a & 15)];
      a = t[step][mixed];
    }
    q[x] = static_cast<uint8_t>(b << 4 | a);
  }
  return q;
}

constexpr Bytes kQ[2] = {
    makeQ({{{8, 1, 7, 13, 6, 15, 3, 2, 0, 11, 5, 9, 14, 12, 10, 4},
            {14, 12, 11, 8, 1, 2, 3, 5, 15, 4, 10, 6, 7, 0, 9, 13},
            {11, 10, 5, 14, 6, 13, 9, 0, 12, 8, 15, 3, 2, 4, 7, 1},
            {13, 7, 15, 4, 1, 2, 6, 14, 9, 11, 3, 0, 8, 5, 12, 10}}}),
    makeQ({{{2, 8, 11, 13, 15, 7, 6, 14, 3, 1, 9, 4, 0, 10, 12, 5},
            {1, 14, 2, 11, 4, 12, 3, 7, 6, 13, 10, 5, 15, 9, 0, 8},
            {4, 12, 7, 5, 1, 6, 9, 10, 0, 14, 13, 8, 2, 11, 3, 15},
            {11, 9, 5, 1, 12, 3, 13, 14, 6, 4, 7, 15, 2, 0, 8, 10}}}),
};

// ---- Matrices over GF(2^8)

constexpr uint8_t multiply(int a, int b, int polynomial) {
  int product = 0;
  for (; b != 0; b >>= 1) {
    if (b & 1) product ^= a;
    a <<= 1;
    if (a & 0x100) a ^= polynomial;
  }
  return static_cast<uint8_t>(product);
}

constexpr int kMdsPolynomial = 0x169, kRsPolynomial = 0x14D;
constexpr uint8_t kMds[4][4] = {{0x01, 0xEF, 0x5B, 0x5B},
                                {0x5B, 0xEF, 0xEF, 0x01},
                                {0xEF, 0x5B, 0x01, 0xEF},
                                {0xEF, 0x01, 0xEF, 0x5B}};
constexpr uint8_t kRs[4][8] = {{0x01, 0xA4, 0x55, 0x87, 0x5A, 0x58, 0xDB, 0x9E},
                               {0xA4, 0x56, 0x82, 0xF3, 0x1E, 0xC6, 0x68, 0xE5},
                               {0x02, 0xA1, 0xFC, 0xC1, 0x47, 0xAE, 0x3D, 0x19},
                               {0xA4, 0x55, 0x87, 0x5A, 0x58, 0xDB, 0x9E, 0x03}};

// The cipher Twofish multiplies words by the "MDS matrix". Multiplies one byte of a word by its
// column of that matrix. The product of the whole word is the exclusive or of the four results.
uint32_t mdsColumn(int column, uint8_t byte) {
  uint32_t word = 0;
  for (int row = 0; row < 4; row++)
    word |= uint32_t{multiply(byte, kMds[row][column], kMdsPolynomial)} << 8 * row;
  return word;
}

uint32_t rsWord(const uint32_t words[2]) {
  uint32_t result = 0;
  for (int row = 0; row < 4; row++) {
    for (int i = 0; i < 8; i++) {
      const int byte = words[i / 4] >> 8 * (i % 4) & 0xFF;
      result ^= uint32_t{multiply(byte, kRs[row][i], kRsPolynomial)} << 8 * row;
    }
  }
  return result;
}

// ---- The key schedule (4.3)

// Calculates one byte of the function h of the cipher Twofish, except for the last step, the
// multiplication by the MDS matrix. `column` is the number of the byte, from 0 to 3. `list`
// contains `count` words, of which the last one is used first.
uint8_t substitute(int column, uint8_t byte, const Block& list, int count) {
  static constexpr uint8_t kOrder[4][5] = {// 0 for q0, 1 for q1, in the reverse order of their use
                                           {1, 0, 0, 1, 1},
                                           {0, 0, 1, 1, 0},
                                           {1, 1, 0, 0, 0},
                                           {0, 1, 1, 0, 1}};
  for (int i = count - 1; i >= 0; i--)
    byte = kQ[kOrder[column][i + 1]][byte] ^ static_cast<uint8_t>(list[i] >> 8 * column);
  return kQ[kOrder[column][0]][byte];
}

uint32_t h(uint8_t byte, const Block& list, int count) {
  uint32_t word = 0;
  for (int column = 0; column < 4; column++)
    word ^= mdsColumn(column, substitute(column, byte, list, count));
  return word;
}

// ---- Blocks (4)

uint32_t g(const twofish_key& key, uint32_t word) {
  return key.sboxes[0][word & 0xFF] ^ key.sboxes[1][word >> 8 & 0xFF] ^
         key.sboxes[2][word >> 16 & 0xFF] ^ key.sboxes[3][word >> 24];
}

struct RoundWords {
  uint32_t f0, f1;
};
RoundWords f(const twofish_key& key, uint32_t r0, uint32_t r1, int round) {
  const uint32_t t0 = g(key, r0), t1 = g(key, std::rotl(r1, 8));
  return {t0 + t1 + key.rounds[2 * round + 8], t0 + 2 * t1 + key.rounds[2 * round + 9]};
}

Block loadBlock(const uint8_t* bytes) {
  Block block;
  for (int i = 0; i < 4; i++)
    block[i] = bytes[4 * i] | bytes[4 * i + 1] << 8 | bytes[4 * i + 2] << 16 |
               uint32_t{bytes[4 * i + 3]} << 24;
  return block;
}

void store(const Block& block, uint8_t* bytes) {
  for (int i = 0; i < kBlockBytes; i++)
    bytes[i] = static_cast<uint8_t>(block[i / 4] >> 8 * (i % 4));
}

void whiten(Block& block, const uint32_t subkeys[4]) {
  for (int i = 0; i < 4; i++) block[i] ^= subkeys[i];
}

void encrypt(const twofish_key& key, const uint8_t* input, uint8_t* output) {
  Block r = loadBlock(input);
  whiten(r, key.rounds);
  for (int round = 0; round < kTwofishRounds; round++) {
    const auto [f0, f1] = f(key, r[0], r[1], round);
    r = {std::rotr(r[2] ^ f0, 1), std::rotl(r[3], 1) ^ f1, r[0], r[1]};
  }
  r = {r[2], r[3], r[0], r[1]};
  whiten(r, key.rounds + 4);
  store(r, output);
}

void decrypt(const twofish_key& key, const uint8_t* input, uint8_t* output) {
  Block r = loadBlock(input);
  whiten(r, key.rounds + 4);
  r = {r[2], r[3], r[0], r[1]};
  for (int round = kTwofishRounds - 1; round >= 0; round--) {
    const auto [f0, f1] = f(key, r[2], r[3], round);
    r = {r[2], r[3], std::rotl(r[0], 1) ^ f0, std::rotr(r[1] ^ f1, 1)};
  }
  whiten(r, key.rounds);
  store(r, output);
}

// ---- Modes

void addBytes(uint8_t* bytes, const uint8_t* other) {
  for (int i = 0; i < kBlockBytes; i++) bytes[i] ^= other[i];
}

void shiftIn(uint8_t chain[kBlockBytes], int bit) {
  for (int i = kBlockBytes - 1; i >= 0; i--) {
    const int next = chain[i] >> 7;
    chain[i] = static_cast<uint8_t>(chain[i] << 1 | bit);
    bit = next;
  }
}

// Encrypts single bits in the mode CFB1, or decrypts them if `isEncrypting` is false. In both cases
// the chain, which is the last 128 encrypted bits, is encrypted and gives the next bit of the key
// stream. The new encrypted bit is then shifted into the chain.
void cipherBits(twofish_cipher& cipher, const twofish_key& key, const uint8_t* input, int32_t bits,
                uint8_t* output, bool isEncrypting) {
  for (int32_t i = 0; i < bits; i++) {
    uint8_t pad[kBlockBytes];
    encrypt(key, cipher.chain, pad);
    const int shift = 7 - i % 8;
    const int in = input[i / 8] >> shift & 1;
    const int out = in ^ pad[0] >> 7;
    output[i / 8] = static_cast<uint8_t>((output[i / 8] & ~(1 << shift)) | out << shift);
    shiftIn(cipher.chain, isEncrypting ? out : in);
  }
}

// Encrypts a text, or decrypts it if `isEncrypting` is false. Processes whole blocks of 128 bits,
// or single bits in the mode TWOFISH_CFB1. Returns the number of bits processed.
int32_t cipherText(twofish_cipher& cipher, const twofish_key& key, const uint8_t* input,
                   int32_t bits, uint8_t* output, bool isEncrypting) {
  if (cipher.mode == TWOFISH_CFB1) {
    cipherBits(cipher, key, input, bits, output, isEncrypting);
    return bits;
  }
  const bool isChained = cipher.mode == TWOFISH_CBC;
  int32_t done = 0;
  for (; bits - done >= kBlockBits; done += kBlockBits, output += kBlockBytes) {
    uint8_t block[kBlockBytes];
    memcpy(block, input + done / 8, kBlockBytes);
    if (isEncrypting) {
      if (isChained) addBytes(block, cipher.chain);
      encrypt(key, block, output);
    } else {
      decrypt(key, block, output);
      if (isChained) addBytes(output, cipher.chain);
    }
    if (isChained) memcpy(cipher.chain, isEncrypting ? output : block, kBlockBytes);
  }
  return done;
}

// ---- Keys as text

bool parseHex(const char* text, int32_t count, uint8_t* bytes) {
  for (int32_t i = 0; i < count; i++) {
    if (!btk_is_hex_digit(text[i])) return false;
    const int value = btk_hex_value(text[i]);
    bytes[i / 2] = static_cast<uint8_t>(i % 2 == 0 ? value << 4 : bytes[i / 2] | value);
  }
  return true;
}

}  // namespace

twofishResult twofish_make_key(twofish_key* key, int32_t bits, const char* text) {
  *key = {};
  if (bits < 1 || bits > 256) return TWOFISH_BAD_KEY;
  key->bits = std::max(128, (bits + 63) / 64 * 64);
  if (!text || !*text) return TWOFISH_OK;
  uint8_t bytes[32] = {};
  if (!parseHex(text, (bits + 3) / 4, bytes)) return TWOFISH_BAD_KEY;
  const Block low = loadBlock(bytes), high = loadBlock(bytes + kBlockBytes);
  std::copy(low.begin(), low.end(), key->words);
  std::copy(high.begin(), high.end(), key->words + 4);
  twofish_rekey(key);
  return TWOFISH_OK;
}

void twofish_rekey(twofish_key* key) {
  const int count = key->bits / 64;
  Block even{}, odd{}, s{};
  for (int i = 0; i < count; i++) {
    even[i] = key->words[2 * i];
    odd[i] = key->words[2 * i + 1];
    s[count - 1 - i] = rsWord(key->words + 2 * i);
  }
  for (int i = 0; i < 20; i++) {
    const uint32_t a = h(static_cast<uint8_t>(2 * i), even, count);
    const uint32_t b = std::rotl(h(static_cast<uint8_t>(2 * i + 1), odd, count), 8);
    key->rounds[2 * i] = a + b;
    key->rounds[2 * i + 1] = std::rotl(a + 2 * b, 9);
  }
  for (int column = 0; column < 4; column++) {
    for (int byte = 0; byte < 256; byte++)
      key->sboxes[column][byte] =
          mdsColumn(column, substitute(column, static_cast<uint8_t>(byte), s, count));
  }
}

twofishResult twofish_cipher_init(twofish_cipher* cipher, twofishMode mode, const char* iv) {
  if (mode != TWOFISH_ECB && iv && !parseHex(iv, kBlockBits / 4, cipher->chain))
    return TWOFISH_BAD_IV;
  cipher->mode = mode;
  return TWOFISH_OK;
}

int32_t twofish_block_encrypt(twofish_cipher* cipher, const twofish_key* key, const uint8_t* input,
                              int32_t bits, uint8_t* output) {
  return cipherText(*cipher, *key, input, bits, output, true);
}
int32_t twofish_block_decrypt(twofish_cipher* cipher, const twofish_key* key, const uint8_t* input,
                              int32_t bits, uint8_t* output) {
  return cipherText(*cipher, *key, input, bits, output, false);
}
