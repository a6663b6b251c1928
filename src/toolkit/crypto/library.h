// Loads the crypto library of OpenSSL. The toolkit isn't linked with it, so it is loaded when it is
// first needed.
//
// It is searched under the names "cryptomtz" and "cryptomt", beside this module and in the folder
// lib of the installation, and finally as the system's own library. The first one that can be
// loaded is used until the process ends.
#pragma once

#include <cstdint>

#include "platform/win/module.h"

// Returns NO_MODULE if no library was found. The next call then searches again.
win::Module crypto_lib_load();

// Return a function of the library: "new" is RSA_new for the first and BN_new for the second. Null
// if it doesn't exist.
void* crypto_rsa_func(const char* name);
void* crypto_bn_func(const char* name);

// ---- The functions that the toolkit uses

struct rsa_st;
struct bignum_st;

struct btkCryptoCalls {
  rsa_st* (*RSA_new)();
  void (*RSA_free)(rsa_st* key);
  int (*RSA_size)(const rsa_st* key);
  int (*RSA_public_encrypt)(int length, const uint8_t* from, uint8_t* to, rsa_st* key, int padding);
  int (*RSA_private_decrypt)(int length, const uint8_t* from, uint8_t* to, rsa_st* key,
                             int padding);
  // The following functions take ownership of the numbers and return 1 on success.
  int (*RSA_set0_key)(rsa_st* key, bignum_st* n, bignum_st* e, bignum_st* d);
  int (*RSA_set0_factors)(rsa_st* key, bignum_st* p, bignum_st* q);
  int (*RSA_set0_crt_params)(rsa_st* key, bignum_st* dmp1, bignum_st* dmq1, bignum_st* iqmp);
  int (*BN_dec2bn)(bignum_st** number, const char* digits);  // returns the number of digits
  bignum_st* (*BN_bin2bn)(const uint8_t* bytes, int length, bignum_st* number);
  void (*BN_free)(bignum_st* number);
};

// Loads all functions, or none if one is missing. The result of the first call is final.
bool crypto_rsa_bind();
const btkCryptoCalls* btkCrypto();  // null if the library isn't available
