// Inside the library: finds positions near a place or an edge. Only positions with triangles of the
// selected LODs count.
#pragma once

#include <cstdint>

struct dotCoord;
struct dotOctree;

// The position nearest to the part of the edge a-b between the parameters `from` and `to`, less
// than `reach` away and beside it, not beyond its ends. Null when there is none.
dotCoord* dotOctreeFindNearSegment(const dotOctree* octree, float distance, const dotCoord* a,
                                   const dotCoord* b, double from, double to, double reach,
                                   double* found);

// The two positions nearest to `coord` within `radius`, the nearest first. Returns how many there
// are.
int dotOctreeFindNearestCoords(const dotOctree* octree, float distance, const dotCoord* coord,
                               double radius, dotCoord* found[2], double distances[2]);
