// Small helpers: words of flags, bytes, names that the C library has elsewhere, values that a program keeps here.
#pragma once

#include <bit>
#include <cstdint>
#include <cstring>

#include "platform/win/process.h"
#include "toolkit/crypto/scramble.h"
#include "toolkit/report/console.h"

// ---- Words of flags

inline int32_t flags_any(uint32_t a, uint32_t b) { return static_cast<int32_t>(a & b) > 0; }
inline int32_t flags_all(uint32_t bits, uint32_t word) { return (bits & ~word) == 0; }
uint32_t flags_set(uint32_t* word, uint32_t bits, int32_t on);  // what it was; 0 for null

// 1 for the first bit, 32 for the last, 0 for none.
inline int32_t lowest_bit_index(uint32_t value) { return value ? std::countr_zero(value) + 1 : 0; }

// ---- Names of the C library

inline uint32_t btk_getpid() { return win::GetCurrentProcessId(); }
inline int32_t btk_getuid() { return 0; }  // files report the same owner (btk_stat)
inline int32_t btk_getgid() { return 0; }
inline int32_t btk_bzero(void* bytes, uint32_t count) {
  if (count) memset(bytes, 0, count);
  return 0;
}
inline int32_t btk_bcopy(const void* from, void* to, uint32_t count) {
  if (count) memmove(to, from, count);
  return 0;
}

// ---- Others

// Whether a program shows what is picked: ZEM_SHOW_PICKS_MODE at the first call, or run mode 1112 at any.
int32_t show_picks_mode();

// "ids[1, 2, 3]", a line; "ids<NULL>" and "ids<INVALID>" for what is no array of 32-bit numbers.
void print_int_xarray(btkPortableStream* stream, const char* label, const int32_t* array);

// ---- An answer for whoever can read it (crypto/scramble.h). It looks different every time

struct btkObscuredAnswers {
  btkScrambled reference, whenSame, whenOther;
};
void set_obscured_answers(const btkObscuredAnswers& answers);  // at start-up; without them it is ""
void obscured_answer(const btkScrambled* given, btkScrambled* answer);

// ---- Values that nothing else reads

uint32_t set_aux_value(uint32_t value);  // the one before
uint32_t aux_value();
uint32_t util_counter_next();  // from 1 on
uint32_t util_counter_get();
uint32_t util_value_set(uint32_t value);  // the new one
uint32_t util_value_get();
