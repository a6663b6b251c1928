// Inside the library: the layer "i18n", which converts encodings and letter case for all languages.
// A layer is a part of the program that other parts find at run time (registry.h).
//
// The toolkit registers its own layer. While it is registered, btk_i18n_wcs_to_mbs and similar
// functions (runtime/table.h) use its conversions, and text/letter_case.h uses its letter case.
#pragma once

#include "toolkit/unicode/utf_text.h"

template <class Unit>
struct btkCaseFunctions {
  btkTextToBuffer<Unit, Unit>* lower;
  btkTextToBlock<Unit, Unit>* lowerNew;
  btkTextToBuffer<Unit, Unit>* upper;
  btkTextToBlock<Unit, Unit>* upperNew;
};

// The functions of the layer "i18n", the part of the program that converts encodings and letter
// case. Other modules get the address of this struct from the registry (registry.h).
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
