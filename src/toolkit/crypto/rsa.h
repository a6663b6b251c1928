// Texts that only the holder of a private key can read. RSA with OAEP padding, block by block.
//
// The keys come from the program's settings: none is built in. Without OpenSSL's crypto library (library.h) everything
// here fails. Encrypted bytes travel as Base64 (codecs/base64.h).
#pragma once

#include <cstdint>
#include <string_view>

struct rsa_st;

// "modulus:exponent" in decimal digits. Null for anything else.
rsa_st* btk_rsa_public_key(const char* text);

// Unsigned numbers, the highest byte first.
struct btkRsaNumbers {
  std::string_view modulus, publicExponent, privateExponent;
  std::string_view primes[2], exponents[2], coefficient;
};
rsa_st* btk_rsa_private_key(const btkRsaNumbers& numbers);

// Keys are the caller's. False without the library.
bool btk_rsa_free(rsa_st* key);

// At most 2,048 encrypted bytes, and as many decrypted ones. New blocks are for freemem; false leaves null and -1.
bool btk_rsa_encrypt(const char* text, rsa_st* key, uint8_t** block, int32_t* length);
bool btk_rsa_decrypt(const uint8_t* block, int32_t length, rsa_st* key, char** text);
