// Inside the library: what curves and surfaces do alike with their knots.
#pragma once

#include <cstdint>
#include <vector>

#include "geometry/dnrb/knot_vector.h"

// Whether a record with these numbers can exist at all.
bool dnrbCountsFit(uint32_t order, int32_t knotCount, int32_t controlPointCount);

enum class dnrbKnotState {
  Clamped,
  Unclamped,
  Empty,    // the last knot isn't above the first
  Falling,  // by more than rounding explains
};

// Irons out small drops on its way.
dnrbKnotState dnrbKnotVectorRepair(dnrbKnotVector* vector);

// Calls `found` with every value that fills at least `order` - 1 knots.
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

// For free(), with room for all knots.
void dnrbKnotVectorGetBreakpoints(const dnrbKnotVector* vector, uint32_t* count, double** values);

// Control points are blocks of `width` numbers that follow one another: single points of a curve,
// whole rows of a net. `newKnots` and `newPoints` have room for `count` more.
void dnrbRefine(const dnrbKnotVector* vector, const double* points, int64_t width, int32_t count,
                const double* values, double* newKnots, double* newPoints);

// A part of a knot vector: what to insert so that both its ends have `order` knots, and which knots
// and control points then make it up.
struct dnrbKnotPart {
  std::vector<double> inserted;
  int32_t first;
  int32_t knotCount;
};

// False unless start < end within the domain.
bool dnrbKnotVectorCut(const dnrbKnotVector* vector, double start, double end, dnrbKnotPart* part);
