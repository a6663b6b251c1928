// Inside the library: a run of the point welding (weld.h), and the walk along the two sides of a
// crack, which plans how to zip them.
#pragma once

#include <cstdint>
#include <vector>

#include "mesh/dot/stages/stage.h"

struct dmdVector;
struct dotCoord;
struct dotOctree;
struct dotTriangle;

// See dotGroupSetWeldParameters.
struct dotWeldParameters {
  float weldDist = 0.001f;
  float joinDist = 0.0001f;
  float cosAlign = 0.9659f;   // 15 degrees
  float cosFollow = 0.7071f;  // 45 degrees
};

// The marks of the positions hold their candidates in the queue.
struct dotWeldRun {
  explicit dotWeldRun(dotOctree* octree);  // clears the marks

  dotWeldParameters parameters;
  dotQueue queue;
  dotStageProgress progress;

  // Zipping comes to an end by itself where nothing but cracks is closed. This is for meshes where
  // the same places are zipped again and again.
  int64_t operationsLeft;
};

enum dotWeldOperationType {
  DOT_WELD_INSERT,      // a goes into the second boundary
  DOT_WELD_MOVE,        // b moves to `pos` and goes into the first boundary
  DOT_WELD_JOIN_START,  // b becomes one with the position reached on the first boundary
  DOT_WELD_JOIN_END,    // b becomes one with a
};

struct dotWeldOperation {
  dotWeldOperationType type;
  dotCoord* a;  // on the first boundary
  dotCoord* b;  // on the second
  float pos[3];
};

// Walks on from the edges p-q and a-b, which run the same way, and appends what is to be done. True
// when it came back to where it started.
bool dotWeldZipWalk(dotOctree* octree, float distance, dotCoord* p, dotCoord* a, dotCoord* q,
                    dotCoord* b, const dotWeldParameters& parameters,
                    std::vector<dotWeldOperation>* operations);

// The end of the boundary edge at `at` that goes on best in the direction from p to q. With
// `eitherWay` it may also run back, but must be parallel. Null when there is none.
dotCoord* dotCoordNextBoundary(float distance, const dotCoord* p, const dotCoord* q, dotCoord* at,
                               bool eitherWay, const dotWeldParameters& parameters);

// Whether the middle of a triangle lies between two edges, seen along `direction`.
bool dotTriangleLiesBetween(const dotTriangle* triangle, const dotCoord* p, const dotCoord* q,
                            const dotCoord* a, const dotCoord* b, const dmdVector& direction);
