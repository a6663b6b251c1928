// Reduces large loops by cutting off ears, that is, triangles of three successive corners. Used by
// dotPolygonTriangulate, and for faces whose triangles aren't dotTriangles.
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

// Cuts ears (triangles at convex corners) off a counter-clockwise loop, thick ones first, until
// `rest` corners are left. Calls `emit` for each triangle, and stops and returns false when `emit`
// returns false. If there is no ear, a corner is removed if `tolerant`, otherwise the function
// returns false.
bool dotPolygonCutEars(std::vector<dotPolygonCorner>* loop, size_t rest, bool tolerant,
                       const dotPolygonEmit& emit);
