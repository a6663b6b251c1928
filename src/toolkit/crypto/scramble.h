// Short texts that don't stand in data or memory as they are.
//
// This hides a text from a casual look, and from nobody who has the program: a secret needs more. Each blob has a salt,
// so one text looks different every time.
#pragma once

#include <cstdint>

inline constexpr int32_t BTK_SCRAMBLE_ROOM = 31;  // bytes of a text with its 0

// Little-endian on every machine. The last word holds the salt.
struct btkScrambled {
  uint8_t bytes[128];
};

// A longer text is refused: nothing is written. Salts are 0 or more.
void btk_scramble(btkScrambled* blob, const char* text, uint32_t salt);
void btk_scramble_clock(btkScrambled* blob, const char* text);  // with a salt of the time
void btk_scramble_renew(btkScrambled* blob, const btkScrambled* from);

uint32_t btk_scramble_salt(const btkScrambled* blob);
uint32_t btk_scramble_clock_salt();

// ---- Comparing, without leaving the text anywhere

bool btk_scramble_equal(const btkScrambled* a, const btkScrambled* b);
bool btk_scramble_check(const char* text, const btkScrambled* blob);
bool btk_scramble_same_text(const btkScrambled* a, const btkScrambled* b);

// ---- The text

void btk_unscramble(const btkScrambled* blob, char text[BTK_SCRAMBLE_ROOM]);
const char* btk_unscramble_ring(
    const btkScrambled* blob);  // until this thread's third call from now
// All of them, one behind the other, into a destination with room. False without any.
bool btk_unscramble_join(char* destination, const btkScrambled* blobs, int32_t count);

// ---- An answer for whoever can read it. It looks different every time

struct btkObscuredAnswers {
  btkScrambled reference, whenSame, whenOther;
};
void set_obscured_answers(const btkObscuredAnswers& answers);  // at start-up; without them it is ""
void obscured_answer(const btkScrambled* given, btkScrambled* answer);
