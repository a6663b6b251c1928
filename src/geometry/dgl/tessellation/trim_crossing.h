// Inside the library: where two sides of trim polygons cross.
#pragma once

#include "geometry/dgl/tessellation/exact.h"

struct dglTrimContext;

struct dglTrimSide2D {
  dglPlace start;
  dglPlace end;
};

// Whether two sides of polygons cross between their ends. If so, sets `crossing` to the place. It
// is rounded, since places have whole numbers as coordinates: they count tiny steps of u and v.
bool dmdSegmentIntersect2D(const dglTrimSide2D& a, const dglTrimSide2D& b, dglPlace* crossing);

// Moves a crossing to where the two sides cross on the surface. The triangles along a side end at a
// line that is straight in space, which differs a little from one that is straight in the parameter
// plane.
void dglTrimRefineCrossing(const dglTrimContext* context, dglTrimSide2D a, dglTrimSide2D b,
                           dglPlace* crossing);
