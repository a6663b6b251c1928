// Edge reduction: merges positions that are connected by an edge shorter than a tolerance, the
// shortest edges first.
//
// The more prominent of the two positions stays where it is: a corner before a crease, a crease
// before a seam, a seam before the middle of a face; for lines, the position where more lines meet.
// An edge isn't removed if this would turn a triangle over, fold the mesh onto itself or flatten a
// solid.
#pragma once

#include <cstdint>

#include "mesh/dot/stages/solid_volumes.h"
#include "mesh/dot/stages/stage.h"

struct dotCoord;
struct dotOctree;

void dotGroupSetEdgeReduceTolerance(float tolerance);  // a length, initially 0

// The state of one run of the edge reduction. It starts with the tolerance that was set last.
struct dotEdgeReduceRun {
  dotEdgeReduceRun();

  float squaredTolerance;
  dotQueue queue;
  // The volumes of the solids in the mesh, so that none is flattened. They are measured only when a
  // whole mesh is reduced.
  dotSolidVolumes solids;
};

void dotGroupEdgeReduceTriangles(dotOctree* octree, float distance);
void dotGroupEdgeReduceLines(dotOctree* octree, float distance);

// These functions merge a single position with a neighbour, in LODs with this near distance. They
// return -1 if no neighbour is within the tolerance, else 0. If `flags` is 1, the position is
// merged with its nearest neighbour at once, unless the queue contains a closer pair; otherwise it
// is queued. The ...Once functions merge it at once.
int dotCoordEdgeReduceTriangles(dotOctree* octree, float distance, dotCoord* coord, uint32_t flags,
                                dotEdgeReduceRun* run);
int dotCoordEdgeReduceLines(dotOctree* octree, float distance, dotCoord* coord, uint32_t flags,
                            dotEdgeReduceRun* run);
int dotCoordEdgeReduceTrianglesOnce(dotOctree* octree, float distance, dotCoord* coord);
int dotCoordEdgeReduceLinesOnce(dotOctree* octree, float distance, dotCoord* coord);

// Returns the nearest position that shares an edge with `coord`, in LODs with this near distance,
// and lies within the tolerance, or null. `cost` is set to its squared distance.
dotCoord* dotCoordNearestTriangleNeighbour(float distance, dotCoord* coord, float squaredTolerance,
                                           float* cost);
dotCoord* dotCoordNearestLineNeighbour(float distance, dotCoord* coord, float squaredTolerance,
                                       float* cost);

// These functions measure how prominent a position is in LODs with this near distance, which
// decides whether it stays when it is merged. They return, in this order: the sum of the triangles'
// angles there (2 pi in the middle of a plane, pi at a straight boundary), the greatest angle
// between the normals of two triangles (in radians), the number of vertices that triangles use, and
// the number of lines.
float dotCoordAngleSum(float distance, const dotCoord* coord);
float dotCoordCreaseAngle(float distance, const dotCoord* coord);
int32_t dotCoordCountTriangleVertices(float distance, const dotCoord* coord);
int32_t dotCoordCountLines(float distance, const dotCoord* coord);

// Deletes the triangles on the edge between two positions, in LODs with this near distance.
void dotCoordDeleteEdgeTriangles(float distance, dotCoord* coord, const dotCoord* other);
