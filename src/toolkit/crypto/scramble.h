// Hides short texts, so they aren't readable in files or in memory. Only programs outside the
// repository use this header.
//
// This only prevents reading by accident. Anybody who has the program can recover the texts, so it
// isn't suitable for secrets. Each record contains a salt, so the same text looks different every
// time.
#pragma once

#include <cstdint>

// The largest size of a text that btk_scramble can make unreadable, including the terminating zero.
inline constexpr int32_t BTK_SCRAMBLE_ROOM = 31;

// A text that btk_scramble has made unreadable. It has the same bytes on every machine. The last
// word contains a random number, the salt.
struct btkScrambled {
  uint8_t bytes[128];
};

// Makes a text unreadable and stores the result in `blob`. `salt` is any number; with another one,
// the same text looks different. If the text is too long, nothing is written.
void btk_scramble(btkScrambled* blob, const char* text, uint32_t salt);
void btk_scramble_clock(btkScrambled* blob, const char* text);  // uses the time as the salt
void btk_scramble_renew(btkScrambled* blob, const btkScrambled* from);

uint32_t btk_scramble_salt(const btkScrambled* blob);
uint32_t btk_scramble_clock_salt();

// ---- Comparing. Texts in clear are erased from memory afterwards

bool btk_scramble_equal(const btkScrambled* a, const btkScrambled* b);
bool btk_scramble_check(const char* text, const btkScrambled* blob);
bool btk_scramble_same_text(const btkScrambled* a, const btkScrambled* b);

// ---- The text

void btk_unscramble(const btkScrambled* blob, char text[BTK_SCRAMBLE_ROOM]);
// Returns the text that btk_scramble has stored in `blob`, in readable form. It is valid until the
// thread's third call after this one.
const char* btk_unscramble_ring(const btkScrambled* blob);
// Writes several hidden texts readably to `destination`, one directly after another. There must be
// enough room for all of them and a terminating zero. Returns false if there are no texts.
bool btk_unscramble_join(char* destination, const btkScrambled* blobs, int32_t count);

// ---- An answer that only the program can read. It looks different every time

struct btkObscuredAnswers {
  btkScrambled reference, whenSame, whenOther;
};
// Sets three hidden texts for obscured_answer: if the text that is given to it equals `reference`,
// it answers with `whenSame`, otherwise with `whenOther`. The program calls this when it starts.
// Until then every answer is an empty text.
void set_obscured_answers(const btkObscuredAnswers& answers);
void obscured_answer(const btkScrambled* given, btkScrambled* answer);
