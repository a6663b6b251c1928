// How large loops are cut down for dotPolygonTriangulate; for its own use.
#pragma once

#include <functional>
#include <vector>

struct dotVertex;

struct dotPolygonCorner {
  dotVertex* vertex;
  double point[2];
};

// Takes the next triangle; false ends the cut.
using dotPolygonEmit = std::function<bool(const dotPolygonCorner& a, const dotPolygonCorner& b,
                                          const dotPolygonCorner& c)>;

// Cuts ears off a counter-clockwise loop until `rest` corners are left, thick ones first. A loop
// without an ear loses a corner when `tolerant`. False when `emit` said so or there is no ear.
bool dotPolygonCutEars(std::vector<dotPolygonCorner>* loop, size_t rest, bool tolerant,
                       const dotPolygonEmit& emit);
