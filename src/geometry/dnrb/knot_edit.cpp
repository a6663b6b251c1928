#include "geometry/dnrb/knot_edit.h"

#include <algorithm>
#include <cassert>
#include <cmath>

#include "foundation/dpg/memory.h"

bool dnrbCountsFit(uint32_t order, int32_t knotCount, int32_t controlPointCount) {
  return order >= DNRB_MIN_ORDER && order <= DNRB_MAX_ORDER &&
         controlPointCount >= static_cast<int32_t>(order) &&
         knotCount - controlPointCount == static_cast<int32_t>(order);
}

dnrbKnotState dnrbKnotVectorRepair(dnrbKnotVector* vector) {
  // Largest drop from one knot to the next that counts as a rounding error, relative to the range
  // of all knots. Knots that were rounded to floats or to six digits drop by less.
  constexpr double kRounding = 1e-5;
  double* knots = vector->knots;
  const int32_t last = vector->knotCount - 1;
  const auto order = static_cast<int32_t>(vector->order);
  // The comparisons below are written so that they fail when a knot is NaN.
  const double range = knots[last] - knots[0];
  if (!(range > 0)) return dnrbKnotState::Empty;
  if (std::isinf(range)) return dnrbKnotState::Falling;
  for (int32_t i = 1; i <= last; i++) {
    if (knots[i] >= knots[i - 1]) continue;
    if (!(knots[i - 1] - knots[i] < kRounding * range)) return dnrbKnotState::Falling;
    knots[i] = knots[i - 1];
  }
  // A knot that occurs more than `order` times at an end leaves a control point without effect,
  // and the curve ends at another one. Such knots count as unclamped, so the point is cut off.
  const bool clamped = knots[order - 1] == knots[0] && knots[order] != knots[0] &&
                       knots[last - order + 1] == knots[last] && knots[last - order] != knots[last];
  return clamped ? dnrbKnotState::Clamped : dnrbKnotState::Unclamped;
}

void dnrbKnotVectorGetBreakpoints(const dnrbKnotVector* vector, uint32_t* count, double** values) {
  *values = static_cast<double*>(dpgMalloc(sizeof(double) * vector->knotCount));
  *count = 0;
  dnrbForEachBreakpoint(vector->order, vector->knotCount, vector->knots,
                        [&](double knot) { (*values)[(*count)++] = knot; });
}

// Inserts knots by algorithm A5.4 of L. Piegl and W. Tiller, The NURBS Book: the new knots are
// merged in from the last to the first, and each one changes the control points around it.
void dnrbRefine(const dnrbKnotVector* vector, const double* points, int64_t width, int32_t count,
                const double* values, double* newKnots, double* newPoints) {
  const double* knots = vector->knots;
  const int32_t degree = static_cast<int32_t>(vector->order) - 1;
  const int32_t pointCount = vector->knotCount - degree - 1;
  const auto copyPoints = [&](int32_t from, int32_t to, int32_t n) {
    std::copy_n(points + from * width, n * width, newPoints + to * width);
  };
  if (count <= 0) {
    std::copy_n(knots, vector->knotCount, newKnots);
    copyPoints(0, 0, pointCount);
    return;
  }
  assert(std::is_sorted(values, values + count));
  assert(values[0] >= knots[degree] && values[count - 1] <= knots[pointCount]);

  const int32_t a = dnrbKnotVectorFindSpan(vector, values[0]);
  const int32_t b = dnrbKnotVectorFindSpan(vector, values[count - 1]) + 1;
  copyPoints(0, 0, a - degree + 1);
  copyPoints(b - 1, b - 1 + count, pointCount - b + 1);
  std::copy_n(knots, a + 1, newKnots);
  std::copy(knots + b + degree, knots + vector->knotCount, newKnots + b + degree + count);

  int32_t i = b + degree - 1;
  int32_t k = b + degree + count - 1;
  for (int32_t j = count - 1; j >= 0; j--) {
    for (; i > a && values[j] <= knots[i]; i--, k--) {
      copyPoints(i - degree - 1, k - degree - 1, 1);
      newKnots[k] = knots[i];
    }
    double* point = newPoints + (k - degree - 1) * width;
    std::copy_n(point + width, width, point);
    point += width;
    for (int32_t l = 1; l <= degree; l++) {
      const double* next = point + width;
      double share = newKnots[k + l] - values[j];
      if (share != 0) share /= newKnots[k + l] - knots[i - degree + l];
      for (int64_t c = 0; c < width; c++) point[c] = share * point[c] + (1 - share) * next[c];
      point += width;
    }
    newKnots[k--] = values[j];
  }
}

bool dnrbKnotVectorCut(const dnrbKnotVector* vector, double start, double end, dnrbKnotPart* part) {
  const double* knots = vector->knots;
  const double* behind = knots + vector->knotCount;
  const auto order = static_cast<int32_t>(vector->order);
  if (!(start < end && start >= knots[order - 1] && end <= behind[-order])) return false;

  const auto starts = std::equal_range(knots, behind, start);
  const auto ends = std::equal_range(knots, behind, end);
  const auto startCount = static_cast<int32_t>(starts.second - starts.first);
  const auto endCount = static_cast<int32_t>(ends.second - ends.first);
  part->inserted.assign(std::max(order - startCount, 0), start);
  part->inserted.insert(part->inserted.end(), std::max(order - endCount, 0), end);
  part->first = static_cast<int32_t>(starts.first - knots) + std::max(startCount - order, 0);
  part->knotCount = static_cast<int32_t>(ends.first - starts.second) + 2 * order;
  return true;
}
