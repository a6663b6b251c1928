// Inside the library: what a converter does at text that has no counterpart.
//
//   btkSubstContext context(row, '?', &isLossy);
//   ucnv_setFromUCallBack(converter, context.callback(), &context, ...);
//
// The context belongs to the conversion and has to outlive it.
#pragma once

#include <unicode/ucnv.h>

#include <cstdint>
#include <type_traits>

#include "toolkit/unicode/encodings.h"

// ---- Into a narrow encoding. The Euro sign goes as the encoding's Euro byte, which is no loss.

using btkFromUnicodeCallback = std::remove_pointer_t<UConverterFromUCallback>;
btkFromUnicodeCallback fromu_cb_stop;
btkFromUnicodeCallback fromu_cb_escape;     // escape.h
btkFromUnicodeCallback fromu_cb_subst;      // the context's bytes
btkFromUnicodeCallback fromu_cb_subst_all;  // also for half a pair, which stops the others

// What a text has in place of the character that ICU knows. Lists end with a zero.
struct btkUnitChange {
  char16_t icu, text;
};

struct btkSubstContext {
  // `substitute`: see btkSubstitution.
  btkSubstContext(const btkEncodingRow* row, uint32_t substitute, int32_t* isLossy);

  btkFromUnicodeCallback* callback() const {
    return mode == BTK_SUBST_STOP     ? fromu_cb_stop
           : mode == BTK_SUBST_ESCAPE ? fromu_cb_escape
                                      : fromu_cb_subst;
  }

  const btkEncodingRow* row;
  uint32_t mode;
  char bytes[4];
  int32_t length;
  int32_t* isLossy;  // becomes 1; may be null
  const btkUnitChange* changes = nullptr;
  // As tou_cb_keep_bytes: a byte without a meaning is the character of its number.
  bool keepsBytes = false;
};

// ---- To Unicode

struct btkToUSubstContext {
  char16_t units[2];
  int32_t count;
  int32_t* isLossy;  // becomes 1; may be null
};

using btkToUnicodeCallback = std::remove_pointer_t<UConverterToUCallback>;
btkToUnicodeCallback tou_cb_stop;
btkToUnicodeCallback tou_cb_keep_bytes;  // each byte is the character of its number
btkToUnicodeCallback tou_cb_subst;       // the context's units, without a word
btkToUnicodeCallback tou_cb_subst_lossy;

// For EUC-JP, of which other systems know more characters: these first look whether code page 932 has it.
btkToUnicodeCallback tou_cb_eucjp_stop, tou_cb_eucjp_keep, tou_cb_eucjp_subst;

inline bool btkIsEucJp(const btkEncodingRow* row) {
  return row == btk_encoding_row(BTK_ENC_EUC_JP) || row == btk_encoding_row(BTK_ENC_EUC_JP_OLD);
}

// The code that Windows has for the wave dash and for characters in the thirteenth row of EUC-JP, such as numbers in
// circles. False for other characters.
bool eucjp_write_as_windows(UChar32 character, char code[2]);

// A character of EUC-JP, of 1 to 3 bytes, as one number.
uint16_t euc_pack_code(const char* bytes, int count);
