/*
 * Manages the memory of knot vectors and answers questions about their values. The record and its
 * knot array are separate allocations, made together and released together. A new vector has unset
 * knots, which the caller must fill before checking, searching or rescaling it. The search relies
 * on ascending knots and doesn't test for them.
 */
#include "geometry/dnrb/knot_vector.h"

#include <algorithm>
#include <cassert>

#include "foundation/dpg/memory.h"

dnrbKnotVector* dnrbKnotVectorCreate(uint32_t order, int32_t knotCount) {
  assert(order >= DNRB_MIN_ORDER && order <= DNRB_MAX_ORDER);
  assert(knotCount >= 2 * static_cast<int32_t>(order));
  auto* vector = static_cast<dnrbKnotVector*>(dpgMalloc(sizeof(dnrbKnotVector)));
  vector->order = order;
  vector->knotCount = knotCount;
  vector->knots = static_cast<double*>(dpgMalloc(sizeof(double) * knotCount));
  return vector;
}

dnrbKnotVector* dnrbKnotVectorCopy(const dnrbKnotVector* vector) {
  if (!vector) return nullptr;
  dnrbKnotVector* copy = dnrbKnotVectorCreate(vector->order, vector->knotCount);
  std::copy_n(vector->knots, vector->knotCount, copy->knots);
  return copy;
}

void dnrbKnotVectorDelete(dnrbKnotVector* vector) {
  if (vector) free(vector->knots);
  free(vector);
}

int dnrbKnotVectorCheck(const dnrbKnotVector* vector) {
  if (!vector || !vector->knots) return -1;
  const double* knots = vector->knots;
  const int32_t last = vector->knotCount - 1;
  const auto order = static_cast<int32_t>(vector->order);
  // Keeps `last - i` below within the array.
  if (last < order) return -1;
  for (int32_t i = 0; i < last; i++) {
    if (knots[i] > knots[i + 1]) return -1;
  }
  for (int32_t i = 1; i < order; i++) {
    if (knots[i] != knots[0] || knots[last - i] != knots[last]) return -1;
  }
  return 0;
}

// Only indices from `order` - 1 to `knotCount` - `order` - 1 are returned, even for parameters
// outside the range.
int32_t dnrbKnotVectorFindSpan(const dnrbKnotVector* vector, double u) {
  const double* knots = vector->knots;
  const auto first = static_cast<int32_t>(vector->order) - 1;
  const int32_t end = vector->knotCount - first - 1;
  if (u >= knots[end]) {
    // Steps back over empty intervals: with order 3 and knots 0 0 0 0.5 1 1 1, u = 1 starts at
    // index 3, where 0.5 < 1 ends the walk at once.
    int32_t i = end - 1;
    while (i > first && knots[i] == knots[end]) i--;
    return i;
  }
  if (u <= knots[first]) {
    int32_t i = first;
    while (i < end - 1 && knots[i + 1] == knots[first]) i++;
    return i;
  }
  // A binary search without branches, as the processor couldn't predict them.
  int32_t low = first;
  // The result stays within the `count` intervals from `low`. Since equality moves up, a repeated
  // knot gives its last index.
  for (int32_t count = end - first; count > 1;) {
    const int32_t half = count / 2;
    low += knots[low + half] > u ? 0 : half;
    count -= half;
  }
  return low;
}

void dnrbKnotVectorNormalise(dnrbKnotVector* vector, double first, double last) {
  const int32_t end = vector->knotCount - 1;
  // Both ends are saved first, because the loop overwrites them.
  const double oldFirst = vector->knots[0];
  const double oldLast = vector->knots[end];
  for (int32_t i = 0; i <= end; i++) {
    double& knot = vector->knots[i];
    // The last knot is recognised by its index, so it becomes `last` even if all knots are equal.
    // The others then equal `oldFirst`, and nothing is divided by zero.
    if (i == end) {
      knot = last;
    } else if (knot == oldFirst) {
      knot = first;
    } else if (knot == oldLast) {
      knot = last;
    } else {
      knot = (knot - oldFirst) * (last - first) / (oldLast - oldFirst) + first;
    }
  }
}
