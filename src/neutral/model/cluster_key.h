// Cluster keys: texts that combine eight names, which are called a1 to a8 here. Only programs
// outside the repository use this header.
//
//   CLUSTERKEY&a1&a6&a7!CLUSTERKEY&a2&a8&a3!a4!a5
//
// A "!" follows a4 only when a4 isn't empty. A character that file names can't contain is written
// as "#" and a letter. Parsing turns such a character after a "#" back into the letter, and "%20"
// into a blank.
#pragma once

#include <array>

#include "objects/xstring.h"

using ndClusterNames = std::array<xstring, 8>;  // a1 to a8

xstring makeClusterKey(const ndClusterNames& names);
// Splits a cluster key, a text that makeClusterKey has made from eight names, into these names.
// Names for which the key has no part are unchanged. Returns false when the first, second or third
// name is empty afterwards.
bool parseClusterKey(const xstring& key, ndClusterNames& names);

// Replaces each blank in the text by "%20".
void escapeBlanks(xstring& text);

// ---- Their characters

xstring replaceHashCodes(xstring text);       // "#f" becomes "/", and a blank "%20"
xstring replaceHashCharacters(xstring text);  // "#/" becomes "f"

// Decodes escapes, for example "%41" to "A". When the two characters after a "%" aren't a number,
// or are 0, only the "%" is removed.
xstring decodePercentEscapes(const xstring& text);

// Returns 0x41 for "41", and 0 for a text that isn't a hexadecimal number of two characters.
char16_t hexPairToChar(const xstring& text);
