// Inside the library: operations on knots that curves and surfaces share.
#pragma once

#include <cstdint>
#include <vector>

#include "geometry/dnrb/knot_vector.h"

// Whether a curve can have these numbers: an order from 2 to 50, at least `order` control points,
// and `order` more knots than control points.
bool dnrbCountsFit(uint32_t order, int32_t knotCount, int32_t controlPointCount);

enum class dnrbKnotState {
  Clamped,
  Unclamped,
  Empty,    // the last knot isn't above the first
  Falling,  // a knot is smaller than the one before, by more than rounding
};

// Repairs rounding errors: a knot that is slightly lower than the one before is set to the same
// value. Then returns whether the knots are clamped (so that the curve begins and ends at control
// points), unclamped or unusable.
dnrbKnotState dnrbKnotVectorRepair(dnrbKnotVector* vector);

// Calls `found` with every knot value at which the curve may have a corner: one that occurs in at
// least `order` - 1 knots.
template <class Found>
void dnrbForEachBreakpoint(uint32_t order, int32_t knotCount, const double* knots,
                           const Found& found) {
  int32_t start = 0;
  for (int32_t i = 1; i <= knotCount; i++) {
    if (i < knotCount && knots[i] == knots[start]) continue;
    if (i - start >= static_cast<int32_t>(order) - 1) found(knots[start]);
    start = i;
  }
}

// Returns the knot values at which the curve may have a corner. The array has room for all knots,
// and the caller releases it with free().
void dnrbKnotVectorGetBreakpoints(const dnrbKnotVector* vector, uint32_t* count, double** values);

// Inserts `count` knots, the ascending `values`, without changing the shape. A control point is a
// block of `width` numbers: a single point of a curve, or a whole row of a surface's net.
// `newKnots` and `newPoints` need room for `count` more entries than before.
void dnrbRefine(const dnrbKnotVector* vector, const double* points, int64_t width, int32_t count,
                const double* values, double* newKnots, double* newPoints);

// Describes how to cut a part out of a knot vector: the knots to insert so that both ends of the
// part have `order` equal knots, and the range of knots and control points that it then consists
// of.
struct dnrbKnotPart {
  std::vector<double> inserted;
  int32_t first;
  int32_t knotCount;
};

// Finds out how to cut a curve with these knots down to the parameters from `start` to `end`:
// stores in `part` which knots to insert first, and which knots then belong to the piece. Returns
// false unless start < end and both are within the parameter range.
bool dnrbKnotVectorCut(const dnrbKnotVector* vector, double start, double end, dnrbKnotPart* part);
