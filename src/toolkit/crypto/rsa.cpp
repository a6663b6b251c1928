/*
 * Builds RSA keys from numbers and converts texts block by block with functions taken from the
 * table of btkCrypto. The numbers are held by owners that free them until a key has accepted them.
 * Encrypting and decrypting collect their blocks in a fixed buffer on the stack, and only a
 * complete result is copied to memory from getmem for the caller. Each public function checks that
 * the library is there before it uses the helpers, which don't check this themselves.
 */
#include "toolkit/crypto/rsa.h"

#include <algorithm>
#include <cstring>
#include <string>

#include "toolkit/crypto/library.h"
#include "toolkit/memory/memmgr.h"

namespace {

constexpr int kOaepPadding = 4;
// OAEP with SHA-1 takes two hashes of 20 bytes and two more bytes. A key of 128 bytes thus leaves
// 86 bytes of text in each block.
constexpr int kOaepBytes = 42;  // bytes of each block that the padding takes
constexpr int32_t kRoom = 2048;

// Owns an integer of any size, which belongs to the crypto library, and frees it unless a key has
// taken it over.
class Number {
 public:
  explicit Number(bignum_st* value) : value_(value) {}
  Number(const Number&) = delete;
  // Needs the library, so a Number may be made only after btkCrypto() has returned a table.
  // BN_free accepts null, which is what release leaves here.
  ~Number() { btkCrypto()->BN_free(value_); }

  explicit operator bool() const { return value_; }
  bignum_st* get() const { return value_; }
  void release() { value_ = nullptr; }

 private:
  bignum_st* value_;
};

bignum_st* ofDigits(const std::string& digits) {
  bignum_st* number = nullptr;
  // BN_dec2bn would accept a minus sign and stop quietly at the first other character, reading
  // "12x" as 12. So everything but digits is refused first.
  if (digits.empty() || digits.find_first_not_of("0123456789") != digits.npos) return nullptr;
  btkCrypto()->BN_dec2bn(&number, digits.c_str());
  return number;
}

bignum_st* ofBytes(std::string_view bytes) {
  if (bytes.empty()) return nullptr;
  return btkCrypto()->BN_bin2bn(reinterpret_cast<const uint8_t*>(bytes.data()),
                                static_cast<int>(bytes.size()), nullptr);
}

// Calls `set`, a function of the crypto library that stores numbers in a key. If the result is
// true, the key owns the numbers.
template <class Set, class... Numbers>
bool give(Set* set, rsa_st* key, Numbers&... numbers) {
  // A missing number ends this before the key is touched. The library takes the numbers over only
  // if it returns 1, so they are released after the call and not before. Otherwise both the key
  // and the owners, or neither of them, would free them.
  if (!(numbers && ...) || set(key, numbers.get()...) != 1) return false;
  (numbers.release(), ...);
  return true;
}

// A buffer that is erased when it is destroyed, so that decrypted text doesn't remain on the stack.
struct WorkingBuffer {
  uint8_t bytes[kRoom];
  int32_t length = 0;
  // Unlike memset, explicit_bzero isn't dropped by the compiler when the buffer is no longer read.
  ~WorkingBuffer() { explicit_bzero(bytes, sizeof(bytes)); }
};

void* blockOf(const WorkingBuffer& buffer) {
  // The extra byte holds a closing 0, so that decrypted text can be used as a C string. It isn't
  // part of the length.
  auto* block = static_cast<char*>(getmem(buffer.length + 1));
  if (!block) return nullptr;
  memcpy(block, buffer.bytes, buffer.length);
  block[buffer.length] = 0;
  return block;
}

bool encrypt(std::string_view text, rsa_st* key, WorkingBuffer* result) {
  const int32_t size = btkCrypto()->RSA_size(key);
  const int32_t most = size - kOaepBytes;
  // A key with no room for text beside the padding is refused here. A negative `most` would also
  // become a huge number in the conversions to size_t below.
  if (most < 1 || text.empty()) return false;
  for (; !text.empty(); text.remove_prefix(std::min<size_t>(most, text.size()))) {
    // The library writes a full block of `size` bytes however short the text is, so the room is
    // checked before the call. With 128 bytes a block, 16 blocks fill the buffer exactly.
    if (result->length + size > kRoom) return false;
    const int written =
        btkCrypto()->RSA_public_encrypt(static_cast<int>(std::min<size_t>(most, text.size())),
                                        reinterpret_cast<const uint8_t*>(text.data()),
                                        result->bytes + result->length, key, kOaepPadding);
    if (written < 1) return false;
    result->length += written;
  }
  return true;
}

bool decrypt(const uint8_t* block, int32_t length, rsa_st* key, WorkingBuffer* result) {
  const int32_t size = btkCrypto()->RSA_size(key);
  // The size is checked before the division, which would fail for 0. Encrypted data consists of
  // whole blocks.
  if (length < 1 || size < 1 || length % size != 0) return false;
  for (int32_t at = 0; at < length; at += size) {
    // Made anew for each block, so its text is erased at the end of every step, also when the
    // function returns early.
    WorkingBuffer plain;
    if (size > kRoom) return false;
    plain.length =
        btkCrypto()->RSA_private_decrypt(size, block + at, plain.bytes, key, kOaepPadding);
    // The library returns -1 on failure. A block that holds no text is refused as well. The room
    // is compared by subtraction before anything is copied.
    if (plain.length < 1 || plain.length > kRoom - result->length) return false;
    memcpy(result->bytes + result->length, plain.bytes, plain.length);
    result->length += plain.length;
  }
  return true;
}

}  // namespace

rsa_st* btk_rsa_public_key(const char* text) {
  const char* colon = strchr(text, ':');
  if (!btkCrypto() || !colon) return nullptr;
  // The text is split at the first colon. A second one lands in the exponent, where ofDigits
  // refuses it.
  Number modulus(ofDigits(std::string(text, colon)));
  Number exponent(ofDigits(colon + 1));
  if (!modulus || !exponent) return nullptr;
  rsa_st* key = btkCrypto()->RSA_new();
  if (!key) return nullptr;
  // If this fails, the two numbers still belong to their owners here, which free them on return,
  // and the key is freed separately.
  if (btkCrypto()->RSA_set0_key(key, modulus.get(), exponent.get(), nullptr) != 1) {
    btk_rsa_free(key);
    return nullptr;
  }
  modulus.release();
  exponent.release();
  return key;
}

rsa_st* btk_rsa_private_key(const btkRsaNumbers& numbers) {
  const btkCryptoCalls* crypto = btkCrypto();
  if (!crypto) return nullptr;
  Number n(ofBytes(numbers.modulus)), e(ofBytes(numbers.publicExponent));
  Number d(ofBytes(numbers.privateExponent));
  Number p(ofBytes(numbers.primes[0])), q(ofBytes(numbers.primes[1]));
  Number dmp1(ofBytes(numbers.exponents[0])), dmq1(ofBytes(numbers.exponents[1]));
  Number iqmp(ofBytes(numbers.coefficient));
  rsa_st* key = crypto->RSA_new();
  // Each step moves its numbers into the key. If a later one fails, RSA_free below frees those
  // already moved and the owners free the rest. An empty field of `numbers` gives a null number
  // and makes its step fail.
  if (key && give(crypto->RSA_set0_key, key, n, e, d) &&
      give(crypto->RSA_set0_factors, key, p, q) &&
      give(crypto->RSA_set0_crt_params, key, dmp1, dmq1, iqmp)) {
    return key;
  }
  // The key may be null here if RSA_new failed, which RSA_free accepts.
  crypto->RSA_free(key);
  return nullptr;
}

bool btk_rsa_free(rsa_st* key) {
  if (!btkCrypto()) return false;
  btkCrypto()->RSA_free(key);
  return true;
}

bool btk_rsa_encrypt(const char* text, rsa_st* key, uint8_t** block, int32_t* length) {
  if (!block || !length) return false;
  *block = nullptr;
  *length = -1;
  WorkingBuffer buffer;
  if (!btkCrypto() || !text || !key || !encrypt(text, key, &buffer)) return false;
  *block = static_cast<uint8_t*>(blockOf(buffer));
  // The length stays -1 if there was no memory for the block.
  if (*block) *length = buffer.length;
  return *block;
}

bool btk_rsa_decrypt(const uint8_t* block, int32_t length, rsa_st* key, char** text) {
  if (!text) return false;
  *text = nullptr;
  WorkingBuffer buffer;
  if (!btkCrypto() || !block || !key || !decrypt(block, length, key, &buffer)) return false;
  *text = static_cast<char*>(blockOf(buffer));
  return *text;
}
