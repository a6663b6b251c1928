// Inside the library: functions that ICU's converters call for text that can't be converted.
//
//   btkSubstContext context(row, '?', &isLossy);
//   ucnv_setFromUCallBack(converter, context.callback(), &context, ...);
//
// The context must exist as long as the conversion.
#pragma once

#include <unicode/ucnv.h>

#include <cstdint>
#include <type_traits>

#include "toolkit/unicode/encodings.h"

// ---- Writing a narrow encoding
//
// When a narrow encoding is written, the Euro sign becomes the encoding's Euro byte, which doesn't
// count as a loss.

using btkFromUnicodeCallback = std::remove_pointer_t<UConverterFromUCallback>;
btkFromUnicodeCallback fromu_cb_stop;
btkFromUnicodeCallback fromu_cb_escape;  // writes an escape (escape.h)
btkFromUnicodeCallback fromu_cb_subst;   // writes the bytes of the context
// Writes the bytes of the context also for half of a surrogate pair, at which the other callbacks
// stop.
btkFromUnicodeCallback fromu_cb_subst_all;

// A character that ICU converts differently than this library: `icu` is ICU's character, `text` the
// one in texts. Lists end with a zero.
struct btkUnitChange {
  char16_t icu, text;
};

struct btkSubstContext {
  // `substitute` is a btkSubstitution, or a byte that replaces characters.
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
  int32_t* isLossy;  // set to 1 if a character was lost; may be null
  const btkUnitChange* changes = nullptr;
  // If set, a character whose number is an unused byte of the encoding is written as that byte. It
  // reverses tou_cb_keep_bytes.
  bool keepsBytes = false;
};

// ---- To Unicode

struct btkToUSubstContext {
  char16_t units[2];
  int32_t count;
  int32_t* isLossy;  // set to 1 if bytes couldn't be read; may be null
};

using btkToUnicodeCallback = std::remove_pointer_t<UConverterToUCallback>;
btkToUnicodeCallback tou_cb_stop;
btkToUnicodeCallback tou_cb_keep_bytes;  // each byte becomes the character with its number
// Writes the units of the context, but doesn't set `isLossy`.
btkToUnicodeCallback tou_cb_subst;
btkToUnicodeCallback tou_cb_subst_lossy;

// The same for EUC-JP. They first look in code page 932, because other systems have characters from
// there in their EUC-JP.
btkToUnicodeCallback tou_cb_eucjp_stop, tou_cb_eucjp_keep, tou_cb_eucjp_subst;

inline bool btkIsEucJp(const btkEncodingRow* row) {
  return row == btk_encoding_row(BTK_ENC_EUC_JP) || row == btk_encoding_row(BTK_ENC_EUC_JP_OLD);
}

// Returns the code that Windows uses in EUC-JP for the wave dash and for the characters of row 13,
// such as numbers in circles. Returns false for other characters.
bool eucjp_write_as_windows(UChar32 character, char code[2]);

// Packs the 1 to 3 bytes of an EUC-JP character into one number.
uint16_t euc_pack_code(const char* bytes, int count);
