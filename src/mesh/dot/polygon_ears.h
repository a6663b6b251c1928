// Cuts large loops down: for dotPolygonTriangulate, and for faces with triangles of their own kind.
#pragma once

#include <cstdint>
#include <functional>
#include <vector>

struct dotVertex;

struct dotPolygonCorner {
  dotVertex* vertex;
  double point[2];
  int32_t place = 0;  // in the caller's loop
};

// Takes the next triangle, whose corners are elements of the loop; false ends the cut.
using dotPolygonEmit = std::function<bool(const dotPolygonCorner& a, const dotPolygonCorner& b,
                                          const dotPolygonCorner& c)>;

// Cuts ears off a counter-clockwise loop until `rest` corners are left, thick ones first. A loop
// without an ear loses a corner when `tolerant`. False when `emit` said so or there is no ear.
bool dotPolygonCutEars(std::vector<dotPolygonCorner>* loop, size_t rest, bool tolerant,
                       const dotPolygonEmit& emit);
