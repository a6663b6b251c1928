// Decimation: removes positions that hardly change the shape, the least noticeable first.
//
//   dotGroupSetDecimateParameters(0, 0, tolerance, tolerance, cosine);
//   dotGroupDecimateTriangles(octree, distance);
//   dotGroupDecimateLines(octree, distance);
//
// The tolerance is a length. It limits how far one removal may move the current surface, so the
// errors of many removals can add up. How the hole of a removed position is filled: fan.h.
#pragma once

#include <cstdint>

#include "mesh/dot/stages/solid_volumes.h"
#include "mesh/dot/stages/stage.h"

struct dotCoord;
struct dotLine;
struct dotOctree;
struct dotVertex;

enum dotDecimateMode : uint32_t {
  DOT_DECIMATE_ANY_COST = 0x1,  // remove triangles even beyond the tolerance
  DOT_DECIMATE_PERCENT = 0x2,   // until `percent` of the primitives are removed; includes ANY_COST

  // These two flags are only for functions that treat a single position. NOW removes the position
  // at once. QUEUE puts it into the queue. With both, it is removed at once unless the queue
  // contains a cheaper one.
  DOT_DECIMATE_NOW = 0x4,
  DOT_DECIMATE_QUEUE = 0x8,

  // These bits are flags DOT_POLYGON_... (polygon.h). They say how the hole that a removed position
  // leaves at a boundary is cut into new triangles.
  DOT_DECIMATE_POLYGON_FLAGS = 0x700,
};

struct dotDecimateParameters {
  uint32_t mode;  // DOT_DECIMATE_...
  float percent;  // percentage of the primitives to remove, with DOT_DECIMATE_PERCENT
  float above;    // tolerance on the side that the triangles face, and for lines
  float below;    // tolerance on the back of the triangles
  // Cosine of the crease angle: where a normal deviates from smooth shading by more than this
  // angle, there is a crease.
  float cosine;
};

// The state of one run of the decimation. It starts with the parameters that were set last.
struct dotDecimateRun {
  dotDecimateRun();

  dotDecimateParameters parameters;
  dotQueue queue;
  int64_t count = 0;  // number of primitives that are left
  // The volumes of the solids in the mesh, so that none is flattened. They are measured only when a
  // whole mesh is decimated.
  dotSolidVolumes solids;
};

// Sets the parameters for later runs in this thread. `mode` are flags (DOT_DECIMATE_...). With
// DOT_DECIMATE_PERCENT, `percent` of the triangles or lines are removed. `above` and `below` are
// the tolerances in front of and behind the triangles: 0 allows no error and a negative number any
// error. For lines, `above` is used. `cosine`, which is initially that of 5 degrees, protects
// creases; 0 turns this protection off.
void dotGroupSetDecimateParameters(int32_t mode, float percent, float above, float below,
                                   float cosine);

void dotGroupDecimateTriangles(dotOctree* octree, float distance);

// Removes positions where exactly two lines meet, both of the same group, in LODs with this near
// distance.
void dotGroupDecimateLines(dotOctree* octree, float distance);

// These functions try to remove a single position between triangles or between two lines, in LODs
// with this near distance. `flags` (DOT_DECIMATE_...) say whether it is removed at once or put into
// the queue of `run`. The result is 0 if either was done, else -1. The ...Once functions, for
// callers who choose the positions themselves, remove it at once.
int dotCoordDecimateTriangles(dotOctree* octree, float distance, dotCoord* coord, uint32_t flags,
                              dotDecimateRun* run);
int dotCoordDecimateTrianglesOnce(dotOctree* octree, float distance, dotCoord* coord);
int dotCoordDecimateLines(dotOctree* octree, float distance, dotCoord* coord, uint32_t flags,
                          dotDecimateRun* run);
int dotCoordDecimateLinesOnce(dotOctree* octree, float distance, dotCoord* coord);

// Returns 0 if the position can be removed from between two lines of LODs with this near distance,
// else -1. On success `lines` are the two lines, `ends` their other ends, and `cost` is the
// distance of the position from a line between these ends, at most `tolerance`.
int dotLineVertexTest(float distance, const dotCoord* coord, float tolerance, dotLine* lines[2],
                      dotVertex* ends[2], float* cost);
