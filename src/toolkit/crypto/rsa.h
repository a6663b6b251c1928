// Encrypts texts that only the owner of a private key can read. Uses RSA with OAEP padding for each
// block. Only programs outside the repository use this header.
//
// The keys come from the settings of the program; none is built in. If OpenSSL's crypto library
// isn't available (library.h), all functions fail. Encrypted bytes are usually sent as Base64
// (codecs/base64.h).
#pragma once

#include <cstdint>
#include <string_view>

struct rsa_st;

// Makes a public key from a text of the form "modulus:exponent" in decimal digits. Returns null if
// the text is invalid.
rsa_st* btk_rsa_public_key(const char* text);

// The numbers of a private key. They are unsigned, with the highest byte first.
struct btkRsaNumbers {
  std::string_view modulus, publicExponent, privateExponent;
  std::string_view primes[2], exponents[2], coefficient;
};
rsa_st* btk_rsa_private_key(const btkRsaNumbers& numbers);

// Frees a key. Returns false if the crypto library isn't available.
bool btk_rsa_free(rsa_st* key);

// Encrypts a text. `block` becomes the encrypted bytes, which the caller frees with freemem. The
// result is limited to 2,048 bytes. On failure returns false; the pointer is then null and the
// length -1.
bool btk_rsa_encrypt(const char* text, rsa_st* key, uint8_t** block, int32_t* length);
bool btk_rsa_decrypt(const uint8_t* block, int32_t length, rsa_st* key, char** text);
