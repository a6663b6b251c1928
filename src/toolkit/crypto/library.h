// OpenSSL's crypto library, which the toolkit doesn't link: it is loaded when somebody needs it.
//
// It is looked for as "cryptomtz" and "cryptomt", beside this module and in the installation's folder lib, and last as
// the system's own. The first one that loads is taken, and kept.
#pragma once

#include <cstdint>

#include "platform/win/module.h"

win::Module crypto_lib_load();  // NO_MODULE: there is none, and the next call looks again

// "new" is RSA_new, "free" is BN_free; null when it isn't there.
void* crypto_rsa_func(const char* name);
void* crypto_bn_func(const char* name);

// ---- What the toolkit takes of it

struct rsa_st;
struct bignum_st;

struct btkCryptoCalls {
  rsa_st* (*RSA_new)();
  void (*RSA_free)(rsa_st* key);
  int (*RSA_size)(const rsa_st* key);
  int (*RSA_public_encrypt)(int length, const uint8_t* from, uint8_t* to, rsa_st* key, int padding);
  int (*RSA_private_decrypt)(int length, const uint8_t* from, uint8_t* to, rsa_st* key,
                             int padding);
  // These take the numbers over. They answer 1.
  int (*RSA_set0_key)(rsa_st* key, bignum_st* n, bignum_st* e, bignum_st* d);
  int (*RSA_set0_factors)(rsa_st* key, bignum_st* p, bignum_st* q);
  int (*RSA_set0_crt_params)(rsa_st* key, bignum_st* dmp1, bignum_st* dmq1, bignum_st* iqmp);
  int (*BN_dec2bn)(bignum_st** number, const char* digits);  // how many there were
  bignum_st* (*BN_bin2bn)(const uint8_t* bytes, int length, bignum_st* number);
  void (*BN_free)(bignum_st* number);
};

// All of it or none. What the first call finds is the answer for good.
bool crypto_rsa_bind();
const btkCryptoCalls* btkCrypto();  // null without it
