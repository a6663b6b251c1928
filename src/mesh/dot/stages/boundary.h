// Inside the library: boundary edges. An edge is on the boundary if exactly one triangle of the
// selected LODs uses it.
#pragma once

#include <vector>

struct dotCoord;
struct dotTriangle;

struct dotBoundaryEdge {
  dotCoord* end;
  dotTriangle* triangle;
};

// Returns the boundary edges that start at `coord`: those that exactly one triangle uses in LODs
// with this near distance.
std::vector<dotBoundaryEdge> dotCoordGetBoundary(float distance, dotCoord* coord);
