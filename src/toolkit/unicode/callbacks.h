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
// ICU calls the callbacks below for characters that the encoding lacks. If the character is the
// Euro sign, they write the byte that the encoding uses for it, if there is one. This doesn't count
// as a loss.

using btkFromUnicodeCallback = std::remove_pointer_t<UConverterFromUCallback>;
btkFromUnicodeCallback fromu_cb_stop;
btkFromUnicodeCallback fromu_cb_escape;  // writes an escape (escape.h)
btkFromUnicodeCallback fromu_cb_subst;   // writes the bytes of the context
// Writes the bytes of the btkSubstContext in place of a character that the encoding lacks, and also
// in place of half a surrogate pair. The other callbacks end the conversion at such a half.
btkFromUnicodeCallback fromu_cb_subst_all;

// A character that ICU converts differently than this library. ICU reads `icu`, but texts should
// contain `text`. Lists of these records end with a zero.
struct btkUnitChange {
  char16_t icu, text;
};

struct btkSubstContext {
  // Describes what happens to characters that the encoding lacks. `substitute` is a
  // btkSubstitution, or a byte that replaces each of them. `isLossy` may be null; it is set to 1 if
  // a character was lost.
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
  // If this is set, a character from U+0080 to U+00FF that the encoding lacks may be written as the
  // byte with the same number, if the encoding doesn't use that byte. So text that was read with
  // tou_cb_keep_bytes gets its original bytes again.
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
// Writes the `units` of the btkToUSubstContext in place of bytes that can't be read.
// tou_cb_subst_lossy does the same and also sets `isLossy`.
btkToUnicodeCallback tou_cb_subst;
btkToUnicodeCallback tou_cb_subst_lossy;

// Callbacks for text in EUC-JP, an encoding of Japanese. If ICU can't read a character, they look
// for it in code page 932, because other systems use characters from there in EUC-JP. If it isn't
// there either, the first callback ends the conversion, the second one keeps the bytes, and the
// third one writes a replacement.
btkToUnicodeCallback tou_cb_eucjp_stop, tou_cb_eucjp_keep, tou_cb_eucjp_subst;

inline bool btkIsEucJp(const btkEncodingRow* row) {
  return row == btk_encoding_row(BTK_ENC_EUC_JP) || row == btk_encoding_row(BTK_ENC_EUC_JP_OLD);
}

// Stores in `code` the two bytes that Windows uses in EUC-JP for the wave dash, and for the
// characters with the first byte 0xAD, such as numbers in circles. Returns false for other
// characters.
bool eucjp_write_as_windows(UChar32 character, char code[2]);

// Packs the 1 to 3 bytes of an EUC-JP character into one number.
uint16_t euc_pack_code(const char* bytes, int count);
