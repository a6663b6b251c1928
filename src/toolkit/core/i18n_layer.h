// Inside the library: the layer "i18n" of the registry. Its conversions take the place of the built-in ones in the
// run-time table (btk_i18n_wcs_to_mbs ...) until it leaves.
#pragma once

#include "toolkit/unicode/utf_text.h"

// What the layer announces itself with.
struct btkI18nLayer {
  int32_t hasConversions;
  void (*changeCase[8])();
  btkTextToBuffer<char, char16_t>* wcsToMbs;
  btkTextToBlock<char, char16_t>* wcsToMbsAlloc;
  btkTextToBuffer<char16_t, char>* mbsToWcs;
  btkTextToBlock<char16_t, char>* mbsToWcsAlloc;
};
static_assert(sizeof(btkI18nLayer) == 13 * 8, "other modules know its form");

void btkFollowI18nLayer();
