// Inside the library: boundary edges, which exactly one selected triangle uses.
#pragma once

#include <vector>

struct dotCoord;
struct dotTriangle;

struct dotBoundaryEdge {
  dotCoord* end;
  dotTriangle* triangle;
};

// The boundary edges that start at a position.
std::vector<dotBoundaryEdge> dotCoordGetBoundary(float distance, dotCoord* coord);
