// Inside the library: the layer "i18n" of the registry, which knows the letters and the encodings of all languages.
//
// The toolkit announces its own. The layer's conversions serve btk_i18n_wcs_to_mbs and its kin (runtime/table.h), its
// letter case unicode/letter_case.h, both until it leaves.
#pragma once

#include "toolkit/unicode/utf_text.h"

template <class Unit>
struct btkCaseFunctions {
  btkTextToBuffer<Unit, Unit>* lower;
  btkTextToBlock<Unit, Unit>* lowerNew;
  btkTextToBuffer<Unit, Unit>* upper;
  btkTextToBlock<Unit, Unit>* upperNew;
};

// What the layer announces itself with.
struct btkI18nLayer {
  int64_t hasConversions;
  btkCaseFunctions<char> narrow;
  btkCaseFunctions<char16_t> wide;
  btkTextToBuffer<char, char16_t>* wcsToMbs;
  btkTextToBlock<char, char16_t>* wcsToMbsAlloc;
  btkTextToBuffer<char16_t, char>* mbsToWcs;
  btkTextToBlock<char16_t, char>* mbsToWcsAlloc;
};
static_assert(sizeof(btkI18nLayer) == 13 * 8, "other modules know its form");

void btkStartI18nLayer();
