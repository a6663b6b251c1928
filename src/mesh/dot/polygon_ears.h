// How large loops are cut down for dotPolygonTriangulate; for its own use.
#pragma once

#include <functional>
#include <vector>

struct dotVertex;

struct PolygonCorner {
  dotVertex* vertex;
  double point[2];
};

// Takes the next triangle; false ends the cut.
using PolygonEmit =
    std::function<bool(const PolygonCorner& a, const PolygonCorner& b, const PolygonCorner& c)>;

// Cuts ears off a counter-clockwise loop until `rest` corners are left, thick ones first. A loop
// without an ear loses a corner when `tolerant`. False when `emit` said so or there is no ear.
bool PolygonCutEars(std::vector<PolygonCorner>* loop, size_t rest, bool tolerant,
                    const PolygonEmit& emit);
