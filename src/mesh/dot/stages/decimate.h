// Decimation: removes positions that the shape can do without, the least noticeable first.
//
//   dotGroupSetDecimateParameters(0, 0, tolerance, tolerance, cosine);
//   dotGroupDecimateTriangles(octree, distance);
//   dotGroupDecimateLines(octree, distance);
//
// The tolerance is a length and holds for each removal against the mesh of that moment, so the
// errors of many removals add up. How the hole of a removed position is closed: fan.h.
#pragma once

#include <cstdint>

#include "mesh/dot/stages/solid_volumes.h"
#include "mesh/dot/stages/stage.h"

struct dotCoord;
struct dotLine;
struct dotOctree;
struct dotVertex;

enum dotDecimateMode : uint32_t {
  DOT_DECIMATE_ANY_COST = 0x1,  // triangles: also beyond the tolerance
  DOT_DECIMATE_PERCENT = 0x2,   // until `percent` of the primitives are gone; implies ANY_COST

  // For the steps of a single position, which may have both: remove it now unless the queue holds a
  // cheaper one; else put it into the queue.
  DOT_DECIMATE_NOW = 0x4,
  DOT_DECIMATE_QUEUE = 0x8,

  // How the holes of positions at a boundary are filled: DOT_POLYGON_... (polygon.h).
  DOT_DECIMATE_POLYGON_FLAGS = 0x700,
};

struct dotDecimateParameters {
  uint32_t mode;  // DOT_DECIMATE_...
  float percent;  // to remove; with DOT_DECIMATE_PERCENT
  float above;    // tolerance on the side that the triangles face, and the one for lines
  float below;    // on the other side
  float cosine;   // of the angle by which normals at a crease leave the smooth shading
};

// What changes while positions are removed. A new run has the parameters that were set last.
struct dotDecimateRun {
  dotDecimateRun();

  dotDecimateParameters parameters;
  dotQueue queue;
  int64_t count = 0;       // of the primitives that are left
  dotSolidVolumes solids;  // measured for a whole mesh
};

// For the runs to come. For triangles a tolerance of 0 allows no error at all and a negative one
// any. `cosine`, at first that of 5 degrees, protects creases; 0 turns this off.
void dotGroupSetDecimateParameters(int32_t mode, float percent, float above, float below,
                                   float cosine);

void dotGroupDecimateTriangles(dotOctree* octree, float distance);

// Removes positions where just two lines of a group meet.
void dotGroupDecimateLines(dotOctree* octree, float distance);

// One position: 0 when it was removed or queued, else -1. The forms without a run, for callers who
// choose the positions themselves, remove it at once.
int dotCoordDecimateTriangles(dotOctree* octree, float distance, dotCoord* coord, uint32_t flags,
                              dotDecimateRun* run);
int dotCoordDecimateTrianglesOnce(dotOctree* octree, float distance, dotCoord* coord);
int dotCoordDecimateLines(dotOctree* octree, float distance, dotCoord* coord, uint32_t flags,
                          dotDecimateRun* run);
int dotCoordDecimateLinesOnce(dotOctree* octree, float distance, dotCoord* coord);

// 0 when a position can be removed from between two lines: then these, their other ends and the
// distance to the new line, at most `tolerance`. Else -1.
int dotLineVertexTest(float distance, const dotCoord* coord, float tolerance, dotLine* lines[2],
                      dotVertex* ends[2], float* cost);
