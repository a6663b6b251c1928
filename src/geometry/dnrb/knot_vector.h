// Knot vectors of NURB curves and surfaces.
//
// Always: orders from 2 to 50, and knots that never decrease. A vector is clamped when its first
// `order` knots are equal and its last `order` knots too; the parameters then run from the first
// knot to the last. In an unclamped vector they run from knots[order - 1] to knots[knotCount -
// order].
// Constructors for curves of all kinds: knot_vector_create.h.
#pragma once

#include <cstdint>

constexpr uint32_t DNRB_MIN_ORDER = 2;
constexpr uint32_t DNRB_MAX_ORDER = 50;

struct dnrbKnotVector {
  uint32_t order;  // degree + 1
  int32_t knotCount;
  double* knots;
};

dnrbKnotVector* dnrbKnotVectorCreate(uint32_t order, int32_t knotCount);  // values not set
dnrbKnotVector* dnrbKnotVectorCopy(const dnrbKnotVector* vector);         // null for null
void dnrbKnotVectorDelete(dnrbKnotVector* vector);                        // null is ignored

// Returns 0 when the knots never decrease and are clamped: the first `order` knots are equal, and
// so are the last `order` knots. Otherwise returns -1.
int dnrbKnotVectorCheck(const dnrbKnotVector* vector);

// Returns the index i with knots[i] <= u < knots[i + 1]. From the end of the parameter range on,
// this is the last interval that isn't empty; up to its start, it is the first one.
int32_t dnrbKnotVectorFindSpan(const dnrbKnotVector* vector, double u);

// Shifts and scales all knots so that the first one becomes `first` and the last one `last`. Knots
// that were equal stay exactly equal.
void dnrbKnotVectorNormalise(dnrbKnotVector* vector, double first, double last);
