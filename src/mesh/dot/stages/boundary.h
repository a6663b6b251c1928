// Boundary edges: those that exactly one selected triangle uses.
#pragma once

#include <vector>

struct dotCoord;
struct dotTriangle;

struct dotBoundaryEdge {
  dotCoord* end;
  dotTriangle* triangle;
};

// The boundary edges that start at a position.
void dotCoordGetBoundary(float distance, dotCoord* coord, std::vector<dotBoundaryEdge>* edges);
