// Twofish, the block cipher of Schneier and others (1998), with keys of up to 256 bits.
//
// A key can be used to encrypt and to decrypt. It needs no release, but should be erased after use.
// Lengths are in bits.
#pragma once

#include <cstdint>

enum twofishResult : int32_t {
  TWOFISH_OK = 1,
  TWOFISH_BAD_KEY = -2,
  TWOFISH_BAD_IV = -8,
};

struct twofish_key {
  int32_t bits;         // 128, 192 or 256
  uint32_t words[8];    // the key with its first byte in the lowest bits, then zeros
  uint32_t rounds[40];  // subkeys: 8 for whitening, 32 for the rounds
  uint32_t sboxes[4][256];
};

// Makes a key of `bits` bits from `text`, which contains hexadecimal digits. If the cipher doesn't
// support this length, zeros are added up to the next one that it does.
//
// If `text` is null or empty, the caller must fill `words` and call twofish_rekey.
twofishResult twofish_make_key(twofish_key* key, int32_t bits, const char* text);
void twofish_rekey(twofish_key* key);

enum twofishMode : uint8_t { TWOFISH_ECB = 1, TWOFISH_CBC = 2, TWOFISH_CFB1 = 3 };

struct twofish_cipher {
  twofishMode mode;
  uint8_t chain[16];  // the initial value, then the state for the next call
};

// Sets the mode and the initialization vector `iv`, which has 32 hexadecimal digits. If it is null,
// the previous vector is kept. The mode ECB ignores it.
twofishResult twofish_cipher_init(twofish_cipher* cipher, twofishMode mode, const char* iv);

// Encrypts `bits` bits and returns how many were processed. ECB and CBC only process whole blocks
// of 128 bits, CFB1 everything. Input and output may be the same buffer. The functions below do the
// same, or the reverse.
int32_t twofish_block_encrypt(twofish_cipher* cipher, const twofish_key* key, const uint8_t* input,
                              int32_t bits, uint8_t* output);
int32_t twofish_block_decrypt(twofish_cipher* cipher, const twofish_key* key, const uint8_t* input,
                              int32_t bits, uint8_t* output);
