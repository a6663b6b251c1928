// Inside the library: the state of point welding (weld.h), and the walk along both sides of a crack
// that plans how to close it.
#pragma once

#include <cstdint>
#include <vector>

#include "mesh/dot/stages/stage.h"

struct dmdVector;
struct dotCoord;
struct dotOctree;
struct dotTriangle;

// The parameters of point welding, which dotGroupSetWeldParameters (weld.h) explains.
struct dotWeldParameters {
  float weldDist = 0.001f;
  float joinDist = 0.0001f;
  float cosAlign = 0.9659f;   // cosine of 15 degrees
  float cosFollow = 0.7071f;  // cosine of 45 degrees
};

// The state of one run of the point welding. During the run, dotCoord::mark holds a pointer to the
// position's entry in the queue.
struct dotWeldRun {
  explicit dotWeldRun(dotOctree* octree);  // clears the marks of all positions

  dotWeldParameters parameters;
  dotQueue queue;
  dotStageProgress progress;

  // Positions where a slit may end that is still open after the current pass. Some are there twice.
  std::vector<dotCoord*> slits;

  // Number of operations that this run may still carry out. Normally welding ends by itself, but
  // some meshes would be changed at the same places again and again.
  int64_t operationsLeft;
};

enum dotWeldOperationType {
  DOT_WELD_INSERT,      // insert a into the second boundary
  DOT_WELD_MOVE,        // move b to `pos` and insert it into the first boundary
  DOT_WELD_JOIN_START,  // merge b with the last position reached on the first boundary
  DOT_WELD_JOIN_END,    // merge b with a
};

struct dotWeldOperation {
  dotWeldOperationType type;
  dotCoord* a;  // on the first boundary
  dotCoord* b;  // on the second boundary
  float pos[3];
};

// Walks along both boundaries of a crack in LODs with this near distance, starting from the edges
// p-q and a-b, which have the same direction, and appends the operations that close it. Returns
// true if it came back to its start, as on closed boundaries.
bool dotWeldZipWalk(dotOctree* octree, float distance, dotCoord* p, dotCoord* a, dotCoord* q,
                    dotCoord* b, const dotWeldParameters& parameters,
                    std::vector<dotWeldOperation>* operations);

// Among the boundary edges that start at `at`, in LODs with this near distance, finds the one that
// best continues the direction from p to q. Returns its other end, or null if there is none. With
// `eitherWay` the edge may also point backwards, but it must be nearly parallel to p-q.
dotCoord* dotCoordNextBoundary(float distance, const dotCoord* p, const dotCoord* q, dotCoord* at,
                               bool eitherWay, const dotWeldParameters& parameters);

// Whether the centre of a triangle lies between the edges p-q and a-b, as seen along `direction`.
bool dotTriangleLiesBetween(const dotTriangle* triangle, const dotCoord* p, const dotCoord* q,
                            const dotCoord* a, const dotCoord* b, const dmdVector& direction);
