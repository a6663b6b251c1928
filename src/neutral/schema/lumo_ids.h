// Persistent ids: their order, their text and the host's own id behind them.
//
// Ids are compared by value. Letter case counts in a space's name only where it is looked up, not in
// the order. An id without a value, neither a number nor a text, is equal to all of its space.
#pragma once

#include "neutral/schema/assembly.h"

using ndLumoId = xrchandle<ND_LumoId_L05>;

// Negative, 0 or positive. Null comes first, then by space, numbers before texts.
int lumoIdCompare(const ndLumoId& a, const ndLumoId& b);
// Ids against the host's own ones.
int lumoIdCompare(xint a, xint b);
int lumoIdCompare(xint a, const ndLumoId& b);
int lumoIdCompare(const ndLumoId& a, xint b);

xstring lumoIdToString(const ndLumoId& id);  // empty for null

// The id in the host's own space "TARN", found through `map` (may be null); -1 when there is none.
xint lumoIdToHostInt(const ndLumoId& id, const xrchandle<ND_LumoIdSpaceMap_L05>& map);

// The host's own ids as persistent ones.
ndLumoId makeLumoIdMX(xint id);
xrchandle<ND_IdPath_L05> makeIdPathFromInts(const xrchandle<xintsequence>& ids);  // null stays null

// -1, 0 or 1, whatever the letter case. An empty name comes first.
int compareNamesNoCase(const xstring& a, const xstring& b);
