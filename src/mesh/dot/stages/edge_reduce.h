// Edge reduction: joins positions that an edge shorter than a tolerance connects, the nearest
// first.
//
// Of the two the more prominent one stays where it is: a corner before a crease before a seam
// before the middle of a face; of lines the one where more of them meet. An edge stays when its
// removal would turn a triangle over, fold the mesh onto itself or take a solid its inside.
#pragma once

#include <cstdint>

#include "mesh/dot/stages/solid_volumes.h"
#include "mesh/dot/stages/stage.h"

struct dotCoord;
struct dotOctree;

void dotGroupSetEdgeReduceTolerance(float tolerance);  // a length, at first 0

// A new run has the tolerance that was set last.
struct dotEdgeReduceRun {
  dotEdgeReduceRun();

  float squaredTolerance;
  dotQueue queue;
  dotSolidVolumes solids;  // measured for a whole mesh
};

void dotGroupEdgeReduceTriangles(dotOctree* octree, float distance);
void dotGroupEdgeReduceLines(dotOctree* octree, float distance);

// One position: -1 when no neighbour is near enough, else 0. With `flags` 1 it is joined at once
// unless the queue holds a nearer pair; else it is queued.
int dotCoordEdgeReduceTriangles(dotOctree* octree, float distance, dotCoord* coord, uint32_t flags,
                                dotEdgeReduceRun* run);
int dotCoordEdgeReduceLines(dotOctree* octree, float distance, dotCoord* coord, uint32_t flags,
                            dotEdgeReduceRun* run);
int dotCoordEdgeReduceTrianglesOnce(dotOctree* octree, float distance, dotCoord* coord);
int dotCoordEdgeReduceLinesOnce(dotOctree* octree, float distance, dotCoord* coord);

// The nearest position within the tolerance at the other end of an edge, and its squared distance.
// Null when there is none.
dotCoord* dotCoordNearestTriangleNeighbour(float distance, dotCoord* coord, float squaredTolerance,
                                           float* cost);
dotCoord* dotCoordNearestLineNeighbour(float distance, dotCoord* coord, float squaredTolerance,
                                       float* cost);

// What makes a position prominent. The sum of the triangles' angles there (2 pi in the middle of a
// plane, pi at a straight boundary), the greatest angle between two of their normals, the vertices
// in use, the lines.
float dotCoordAngleSum(float distance, const dotCoord* coord);
float dotCoordCreaseAngle(float distance, const dotCoord* coord);
int32_t dotCoordCountTriangleVertices(float distance, const dotCoord* coord);
int32_t dotCoordCountLines(float distance, const dotCoord* coord);

// Deletes the triangles on the edge between two positions.
void dotCoordDeleteEdgeTriangles(float distance, dotCoord* coord, const dotCoord* other);
