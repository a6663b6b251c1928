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
