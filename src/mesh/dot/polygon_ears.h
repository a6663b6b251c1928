// Reduces large loops by cutting off ears: for dotPolygonTriangulate, and for faces that keep their
// own kind of triangles.
#pragma once

#include <cstdint>
#include <functional>
#include <vector>

struct dotVertex;

struct dotPolygonCorner {
  dotVertex* vertex;
  double point[2];
  int32_t place = 0;  // index in the caller's loop
};

// Receives the next triangle. The corners are elements of the loop. Returning false stops the
// cutting.
using dotPolygonEmit = std::function<bool(const dotPolygonCorner& a, const dotPolygonCorner& b,
                                          const dotPolygonCorner& c)>;

// Cuts ears off a counter-clockwise loop, thick ones first, until `rest` corners are left. If there
// is no ear, a corner is removed if `tolerant`, otherwise the function returns false. It also
// returns false when `emit` did.
bool dotPolygonCutEars(std::vector<dotPolygonCorner>* loop, size_t rest, bool tolerant,
                       const dotPolygonEmit& emit);
