// Persistent ids: their order, their text, and conversion from and to the host's own ids.
//
// An id is a number or a text, together with the name of the space in which it is valid. Ids are
// compared by value. The letter case of a space's name matters when an id is looked up, but not in
// the order. An id without a value, which is neither a number nor a text, is equal to all ids of
// its space.
#pragma once

#include "neutral/schema/assembly.h"

using ndLumoId = xrchandle<ND_LumoId_L05>;

// Compares two ids for sorting. Returns a negative number, 0 or a positive number. Each id belongs
// to a named space, such as that of the host. Ids are sorted by the name of their space, then
// numbers come before texts. Null comes first.
int lumoIdCompare(const ndLumoId& a, const ndLumoId& b);
// Compare ids when at least one of them is a number that the host uses itself. They return a
// negative number, 0 or a positive number.
int lumoIdCompare(xint a, xint b);
int lumoIdCompare(xint a, const ndLumoId& b);
int lumoIdCompare(const ndLumoId& a, xint b);

xstring lumoIdToString(const ndLumoId& id);  // empty for null

// Returns the number by which the host knows the object with this id, or -1 when there is none. An
// id belongs to a named space; in the host's own space, "TARN", it contains the number. Any other
// id is looked up in `map`, which says which ids mean the same object and may be null.
xint lumoIdToHostInt(const ndLumoId& id, const xrchandle<ND_LumoIdSpaceMap_L05>& map);

// Turn the numbers by which the host knows objects into ids in the host's space, "TARN".
ndLumoId makeLumoIdMX(xint id);
xrchandle<ND_IdPath_L05> makeIdPathFromInts(const xrchandle<xintsequence>& ids);  // null stays null

// Compares names without regard to letter case. Returns -1, 0 or 1. An empty name comes first.
int compareNamesNoCase(const xstring& a, const xstring& b);
