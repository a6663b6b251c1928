#include "toolkit/crypto/scramble.h"

#include <cstring>
#include <ctime>
#include <optional>

namespace {

constexpr int32_t kWords = BTK_SCRAMBLE_ROOM;
constexpr uint32_t kSaltOffset = 0x5A17C3E9;

// Don't change the numbers in the following functions, because hidden texts are stored in files.

// Returns the position at which a character of the hidden text is stored; `word` is the character's
// index in the text. So the characters are stored out of order. Each one has a position of its own,
// because 31 is prime.
constexpr int32_t placeOf(int32_t word) { return (word * 12 + 7) % kWords; }
constexpr uint32_t addendOf(int32_t word) { return 0x9E3779B9u * (word + 1) ^ 0x7F4A7C15u; }
constexpr uint32_t mixOf(uint32_t salt) { return salt * 0x85EBCA6Bu + 0xC2B2AE35u; }
// Returns by how many bits each character is shifted, which depends on the random number (salt) of
// the hidden text. This is at most 23 bits, so 8 bits of the 32-bit word remain for the character.
constexpr uint32_t shiftOf(uint32_t salt) { return salt % 12 * 2 + 1; }

struct Text {
  char bytes[BTK_SCRAMBLE_ROOM] = {};
  ~Text() { explicit_bzero(bytes, sizeof(bytes)); }
};

void putWord(btkScrambled* blob, int32_t index, uint32_t value) {
  for (int i = 0; i < 4; i++) blob->bytes[4 * index + i] = static_cast<uint8_t>(value >> 8 * i);
}
uint32_t wordOf(const btkScrambled* blob, int32_t index) {
  uint32_t value = 0;
  for (int i = 0; i < 4; i++) value |= uint32_t{blob->bytes[4 * index + i]} << 8 * i;
  return value;
}

void scramble(btkScrambled* blob, const Text& text, uint32_t salt) {
  for (int32_t i = 0; i < kWords; i++) {
    const uint32_t character = static_cast<uint8_t>(text.bytes[placeOf(i)]);
    putWord(blob, i, (character << shiftOf(salt)) + mixOf(salt) + addendOf(i));
  }
  putWord(blob, kWords, salt + kSaltOffset);
}

bool take(const char* source, Text* text) {
  const size_t length = strlen(source);
  if (length >= sizeof(text->bytes)) return false;
  memcpy(text->bytes, source, length);
  return true;
}

}  // namespace

void btk_scramble(btkScrambled* blob, const char* source, uint32_t salt) {
  Text text;
  if (take(source, &text)) scramble(blob, text, salt);
}
void btk_scramble_clock(btkScrambled* blob, const char* text) {
  btk_scramble(blob, text, btk_scramble_clock_salt());
}
void btk_scramble_renew(btkScrambled* blob, const btkScrambled* from) {
  Text text;
  btk_unscramble(from, text.bytes);
  scramble(blob, text, btk_scramble_clock_salt());
}

uint32_t btk_scramble_salt(const btkScrambled* blob) { return wordOf(blob, kWords) - kSaltOffset; }
uint32_t btk_scramble_clock_salt() { return time(nullptr) & 0xFFFF; }

bool btk_scramble_equal(const btkScrambled* a, const btkScrambled* b) {
  return memcmp(a, b, sizeof(*a)) == 0;
}

bool btk_scramble_check(const char* source, const btkScrambled* blob) {
  Text text;
  if (!take(source, &text)) return false;
  btkScrambled other;
  scramble(&other, text, btk_scramble_salt(blob));
  return btk_scramble_equal(&other, blob);
}

bool btk_scramble_same_text(const btkScrambled* a, const btkScrambled* b) {
  Text text;
  btk_unscramble(a, text.bytes);
  btkScrambled other;
  scramble(&other, text, btk_scramble_salt(b));
  return btk_scramble_equal(&other, b);
}

void btk_unscramble(const btkScrambled* blob, char text[BTK_SCRAMBLE_ROOM]) {
  const uint32_t salt = btk_scramble_salt(blob);
  for (int32_t i = 0; i < kWords; i++) {
    text[placeOf(i)] =
        static_cast<char>((wordOf(blob, i) - mixOf(salt) - addendOf(i)) >> shiftOf(salt));
  }
}

const char* btk_unscramble_ring(const btkScrambled* blob) {
  // The results of the last three calls in this thread. Each has one byte more than a text needs,
  // which stays 0: if the hidden text is damaged, the result may have no terminating zero of its
  // own.
  thread_local char ring[3][BTK_SCRAMBLE_ROOM + 1];
  thread_local uint32_t next = 0;
  char* text = ring[next++ % 3];
  btk_unscramble(blob, text);
  return text;
}

bool btk_unscramble_join(char* destination, const btkScrambled* blobs, int32_t count) {
  if (!destination || !blobs || count < 1) return false;
  for (int32_t i = 0; i < count; i++) {
    Text text;
    btk_unscramble(&blobs[i], text.bytes);
    const size_t length = strnlen(text.bytes, sizeof(text.bytes));
    memcpy(destination, text.bytes, length);
    destination += length;
  }
  *destination = 0;
  return true;
}

// ---- Answers

namespace {
constinit std::optional<btkObscuredAnswers> answers;
}

void set_obscured_answers(const btkObscuredAnswers& texts) { answers = texts; }

void obscured_answer(const btkScrambled* given, btkScrambled* answer) {
  if (!answers) {
    btk_scramble_clock(answer, "");
    return;
  }
  const bool isSame = btk_scramble_same_text(given, &answers->reference);
  btk_scramble_renew(answer, isSame ? &answers->whenSame : &answers->whenOther);
}
