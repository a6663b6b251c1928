// Inside the library: operations on knots that curves and surfaces share.
#pragma once

#include <cstdint>
#include <vector>

#include "geometry/dnrb/knot_vector.h"

// Whether a record with this order and these counts can exist.
bool dnrbCountsFit(uint32_t order, int32_t knotCount, int32_t controlPointCount);

enum class dnrbKnotState {
  Clamped,
  Unclamped,
  Empty,    // the last knot isn't above the first
  Falling,  // a knot is smaller than the one before, by more than rounding
};

// Returns the state of the knots, after removing small drops that come from rounding.
dnrbKnotState dnrbKnotVectorRepair(dnrbKnotVector* vector);

// Calls `found` with every value that occurs in at least `order` - 1 knots.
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

// Returns the breakpoints in an array with room for all knots, which the caller releases with
// free().
void dnrbKnotVectorGetBreakpoints(const dnrbKnotVector* vector, uint32_t* count, double** values);

// Inserts `count` knots. Control points are blocks of `width` numbers: single points of a curve, or
// whole rows of a net. `newKnots` and `newPoints` need room for `count` more entries than before.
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

// Finds the part from `start` to `end`. False unless start < end within the parameter range.
bool dnrbKnotVectorCut(const dnrbKnotVector* vector, double start, double end, dnrbKnotPart* part);
