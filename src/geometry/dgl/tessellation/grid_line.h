// Inside the library: where the trim polygons pass the lines of a lattice.
//
// A square doesn't look at the line itself but at a line that lies next to it, on the square's own
// side and closer than anything else. No corner of a polygon lies there, and no polygon runs along
// it; so whatever touches the lattice, each polygon crosses such a line an even number of times.
#pragma once

#include <cstdint>

#include "geometry/dgl/tessellation/exact.h"

struct dglTrimContext;

struct dglGridCrossing {
  dglPlace place;   // rounded, on the line itself
  int32_t polygon;  // number of the polygon
  int32_t segment;  // the one that starts at the point of this number
  bool enters;      // the polygon runs from the line into the squares on this side
  bool isAtCorner;  // of the polygon
  int32_t vertex;   // of the facets; set by them
};

// Fills `crossings` of the lattice for all lines along u (0) or v (1), and `first` and `last` of
// their edges.
//
// The crossings of a line follow each other in its direction. Before the first one of the list
// there is the outside, then inside and outside alternate: a crossing with an even number enters
// the face.
//
// Corners of polygons on a line become points of the lattice. -1 where the surface has no point.
int dglGridLineIntersect(dglTrimContext* context, int direction);
