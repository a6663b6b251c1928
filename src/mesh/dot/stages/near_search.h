// Inside the library: finds positions near a point or an edge. Positions without triangles in the
// selected LODs are ignored.
#pragma once

#include <cstdint>

struct dotCoord;
struct dotOctree;

// Returns the position nearest to the part of the edge a-b between the parameters `from` and `to`
// (0 at a, 1 at b), or null. It must be less than `reach` away and beside this part, not beyond its
// ends. `found` gets its distance and may be null. Only positions with triangles in LODs with the
// near distance `distance` are searched.
dotCoord* dotOctreeFindNearSegment(const dotOctree* octree, float distance, const dotCoord* a,
                                   const dotCoord* b, double from, double to, double reach,
                                   double* found);

// Finds the two positions with triangles in LODs with this near distance that are nearest to
// `coord` within `radius`, the nearest first. Returns how many were found.
int dotOctreeFindNearestCoords(const dotOctree* octree, float distance, const dotCoord* coord,
                               double radius, dotCoord* found[2], double distances[2]);
