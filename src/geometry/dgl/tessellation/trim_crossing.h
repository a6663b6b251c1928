// Inside the library: where two sides of trim polygons cross.
#pragma once

#include "geometry/dgl/tessellation/exact.h"

struct dglTrimContext;

struct dglTrimSide2D {
  dglPlace start;
  dglPlace end;
};

// Whether the sides cross inside of both, and the place, rounded.
bool dmdSegmentIntersect2D(const dglTrimSide2D& a, const dglTrimSide2D& b, dglPlace* crossing);

// The triangles along a side end at a line that is straight in space, which isn't quite the same as
// one that is straight in the parameter plane. Moves a crossing to where these lines pass each
// other on the surface.
void dglTrimRefineCrossing(const dglTrimContext* context, dglTrimSide2D a, dglTrimSide2D b,
                           dglPlace* crossing);
