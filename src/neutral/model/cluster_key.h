// Cluster keys: eight names in one text.
//
//   CLUSTERKEY&a1&a6&a7!CLUSTERKEY&a2&a8&a3!a4!a5
//
// "!" follows a4 only when there is one. "#" and a letter stand for a character that file names don't
// take; parsing turns such a character behind "#" back into the letter, and "%20" into a blank.
#pragma once

#include <array>

#include "objects/xstring.h"

using ndClusterNames = std::array<xstring, 8>;  // a1 to a8

xstring makeClusterKey(const ndClusterNames& names);
// Leaves names that the key doesn't reach as they are. False when a1, a2 or a3 is empty then.
bool parseClusterKey(const xstring& key, ndClusterNames& names);

// Blanks become "%20".
void escapeBlanks(xstring& text);

// ---- Their characters

xstring replaceHashCodes(xstring text);       // "#f" becomes "/", and a blank "%20"
xstring replaceHashCharacters(xstring text);  // "#/" becomes "f"

// "%41" becomes "A". "%" always goes; two characters behind it that are no number, or 0, stay.
xstring decodePercentEscapes(const xstring& text);

// 0x41 for "41"; 0 for what isn't a number of two characters.
char16_t hexPairToChar(const xstring& text);
