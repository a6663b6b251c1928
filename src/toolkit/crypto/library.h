// Loads the crypto library of OpenSSL. The toolkit isn't linked with it, so it is loaded when it is
// first needed.
//
// The library is searched under the names "cryptomtz" and "cryptomt", beside this module and in the
// folder lib of the installation. If it isn't there, the system's own library is used. The first
// one that can be loaded is used until the process ends.
#pragma once

#include <cstdint>

#include "platform/win/module.h"

// Loads the library, unless that was done before. Returns NO_MODULE if no library was found; the
// next call then searches again.
win::Module crypto_lib_load();

// Returns a function of the library for RSA keys: crypto_rsa_func("new") returns RSA_new. The next
// function does the same for large numbers: for "new" it returns BN_new. The result is null if
// there is no such function.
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
  // The following functions store numbers in an RSA key, which then owns them: the modulus `n`, the
  // exponents `e` and `d`, the primes and the values derived from them. They return 1 on success.
  int (*RSA_set0_key)(rsa_st* key, bignum_st* n, bignum_st* e, bignum_st* d);
  int (*RSA_set0_factors)(rsa_st* key, bignum_st* p, bignum_st* q);
  int (*RSA_set0_crt_params)(rsa_st* key, bignum_st* dmp1, bignum_st* dmq1, bignum_st* iqmp);
  int (*BN_dec2bn)(bignum_st** number, const char* digits);  // returns the number of digits
  bignum_st* (*BN_bin2bn)(const uint8_t* bytes, int length, bignum_st* number);
  void (*BN_free)(bignum_st* number);
};

// Finds all functions of the crypto library that are declared in this file. If one of them is
// missing, returns false and sets none. The result of the first call is final.
bool crypto_rsa_bind();
const btkCryptoCalls* btkCrypto();  // null if the library isn't available
