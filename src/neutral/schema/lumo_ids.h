// Persistent ids: their order, their text, and conversion from and to the host's own ids.
//
// Ids are compared by value. The letter case of a space's name matters when an id is looked up, but
// not in the order. An id without a value, which is neither a number nor a text, is equal to all
// ids of its space.
#pragma once

#include "neutral/schema/assembly.h"

using ndLumoId = xrchandle<ND_LumoId_L05>;

// Returns a negative number, 0 or a positive number. Null comes first; ids are sorted by space,
// then numbers before texts.
int lumoIdCompare(const ndLumoId& a, const ndLumoId& b);
// Compare ids with the host's own ones.
int lumoIdCompare(xint a, xint b);
int lumoIdCompare(xint a, const ndLumoId& b);
int lumoIdCompare(const ndLumoId& a, xint b);

xstring lumoIdToString(const ndLumoId& id);  // empty for null

// Returns the id in the host's own space "TARN", looked up in `map` (which may be null) if
// necessary. Returns -1 when there is none.
xint lumoIdToHostInt(const ndLumoId& id, const xrchandle<ND_LumoIdSpaceMap_L05>& map);

// Turn the host's own ids into persistent ones.
ndLumoId makeLumoIdMX(xint id);
xrchandle<ND_IdPath_L05> makeIdPathFromInts(const xrchandle<xintsequence>& ids);  // null stays null

// Compares names without regard to letter case. Returns -1, 0 or 1. An empty name comes first.
int compareNamesNoCase(const xstring& a, const xstring& b);
