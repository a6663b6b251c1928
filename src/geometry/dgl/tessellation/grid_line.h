// Inside the library: finds where the trim polygons cross the lines of a lattice.
//
// A square doesn't use the line itself but an imaginary line beside it, on the square's own side
// and closer than anything else. No corner of a polygon lies on that line, and no polygon runs
// along it. So each polygon crosses it an even number of times, however it touches the lattice.
#pragma once

#include <cstdint>

#include "geometry/dgl/tessellation/exact.h"

struct dglTrimContext;

struct dglGridCrossing {
  dglPlace place;   // rounded, on the line itself
  int32_t polygon;  // number of the polygon
  int32_t segment;  // index of the point at which the segment starts
  bool enters;      // the polygon runs from the line into the squares on this side
  bool isAtCorner;  // the polygon has a corner here
  int32_t vertex;   // number in dglFacetMesh, which is set later
};

// The lattice divides the surface into squares. Finds the places where polygons cross those of its
// lines that run along u (`direction` 0) or v (1). Stores them in `crossings` of the lattice, and
// their indices in `first` and `last` of its edges.
//
// The crossings of a line are in ascending order. The line begins outside the face and then
// alternates between inside and outside, so a crossing with an even number enters the face.
//
// Corners of polygons on a line become points of the lattice. Returns 0, or -1 when the surface has
// no point somewhere.
int dglGridLineIntersect(dglTrimContext* context, int direction);
