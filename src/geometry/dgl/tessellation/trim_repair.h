// Inside the library: separates trim polygons that cross, touch or overlap.
#pragma once

#include <vector>

#include "geometry/dgl/tessellation/exact.h"

struct dglTrimContext;

// Separates the polygons of a face, so that they meet only at common corners and don't cross there.
// They surround the same area as before, where a place is inside when an odd number of polygons
// surrounds it. Parts narrower than kTrimNarrow are removed.
//
// A polygon that wasn't cut keeps its `loop`. Of the pieces of one that was cut, the largest keeps
// it; it is null for the others. Returns 0, or -1 after a warning, with nothing changed, when there
// are more than a hundred thousand crossings and more than two for each segment.
int dmdTrimLoopsResolve(dglTrimContext* context);

// To be called before dmdTrimLoopsResolve. In a narrow face, corners may have passed the opposite
// edge by no more than a mesh may miss. Such corners are moved back in the parameter plane, but not
// in space. Returns whether no polygons touch or cross any more; if some do, nothing has changed.
bool dglTrimUncross(dglTrimContext* context);

// Cuts a polygon that crosses or touches itself into polygons that don't, as dmdTrimLoopsResolve
// does for the polygons of a face, but keeps narrow parts too. The inside of the results lies to
// their left. Returns none when the polygon is too entangled.
std::vector<std::vector<dglPlace>> dglTrimUntangle(const std::vector<dglPlace>& polygon);
