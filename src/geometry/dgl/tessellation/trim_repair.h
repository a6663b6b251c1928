// Inside the library: takes trim polygons apart that cross, touch or overlap.
#pragma once

#include <vector>

#include "geometry/dgl/tessellation/exact.h"

struct dglTrimContext;

// Afterwards polygons meet at common corners only, where they don't cross. They surround the same
// area as before, by the rule that inside is what an odd number of polygons surrounds, except for
// parts narrower than kTrimNarrow, which go.
//
// A polygon that kept its course keeps its loop. -1, with everything as it was, after a warning:
// there are more than two crossings for each segment, and more than a hundred thousand.
int dmdTrimLoopsResolve(dglTrimContext* context);

// Before that: corners of narrow faces that have passed the opposite edge by no more than meshes
// may miss go back, in the parameter plane alone. When that doesn't help, everything stays as it
// was.
void dglTrimUncross(dglTrimContext* context);

// As dmdTrimLoopsResolve, for one polygon that needn't belong to a loop, however narrow its parts
// are. Their inside lies to the left. None for a polygon that is too entangled.
std::vector<std::vector<dglPlace>> dglTrimUntangle(const std::vector<dglPlace>& polygon);
