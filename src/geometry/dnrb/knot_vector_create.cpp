/*
 * Builds knot vectors from angles, points, parameters, type definitions or other curves. Most
 * constructors let createClamped set both ends and then fill the inner knots themselves. For
 * curves through points and for surfaces across curves, distances are first turned into parameters
 * from 0 to 1, and the knots are derived from those. The caller provides the parameter array, and
 * owns the vector that is returned.
 */
#include "geometry/dnrb/knot_vector_create.h"

#include <algorithm>
#include <cassert>
#include <cmath>
#include <numeric>

#include "geometry/dnrb/arc.h"
#include "geometry/dnrb/curve.h"
#include "geometry/dnrb/homogeneous.h"

namespace {

// Turns the distances from each point to the one before into parameters from 0 to 1. False when the
// total distance is zero or infinite.
bool parametersFromDistances(int32_t count, double* parameters) {
  // The distances are expected from index 1 on, so the first entry needn't be set by the caller.
  // The sums are formed in place: distances 1 and 3 become 0, 1, 4 and then 0, 0.25, 1.
  parameters[0] = 0;
  std::partial_sum(parameters, parameters + count, parameters);
  const double total = parameters[count - 1];
  // Written as a negation so that a total that is NaN is refused too.
  if (!(total > 0) || std::isinf(total)) return false;
  for (int32_t i = 1; i < count - 1; i++) parameters[i] /= total;
  parameters[count - 1] = 1;
  return true;
}

// Spaces the parameters by the straight distances between successive points. Entry 0 is left to
// parametersFromDistances.
bool chordParameters(int32_t count, const double (*points)[3], double* parameters) {
  for (int32_t i = 1; i < count; i++) {
    parameters[i] = length(dmdVector(points[i]) - points[i - 1]);
  }
  return parametersFromDistances(count, parameters);
}

// Sets only the first and last `order` knots. Any knots between them are still unset, and the
// caller must fill them all.
dnrbKnotVector* createClamped(int32_t order, int32_t knotCount, double first, double last) {
  dnrbKnotVector* vector = dnrbKnotVectorCreate(order, knotCount);
  std::fill_n(vector->knots, order, first);
  std::fill_n(vector->knots + knotCount - order, order, last);
  return vector;
}

// Creates the knots for a curve through points with the given parameters. Each inner knot is the
// mean of `degree` successive parameters, which makes sure that the interpolation has a solution
// (C. de Boor, A Practical Guide to Splines, 1978).
dnrbKnotVector* createAveraged(int32_t order, int32_t count, const double* parameters) {
  // Needs `count` >= `order`, as the vector would otherwise have fewer than 2 * `order` knots.
  // With order 3 and parameters 0, 0.25, 0.5, 1, the one inner knot is (0.25 + 0.5) / 2 = 0.375,
  // which gives 0 0 0 0.375 1 1 1.
  dnrbKnotVector* vector =
      createClamped(order, count + order, parameters[0], parameters[count - 1]);
  const int32_t degree = order - 1;
  for (int32_t j = 1; j <= count - order; j++) {
    vector->knots[j + degree] =
        std::accumulate(parameters + j, parameters + j + degree, 0.0) / degree;
  }
  return vector;
}

// Checks that the values give exactly `knotCount` knots, but not that they ascend or are clamped.
// On failure the vector may be partly filled, so the caller has to discard it.
bool fillExplicit(dnrbKnotVector* vector, int32_t valueCount, const int32_t* multiplicities,
                  const double* values) {
  if (!values || valueCount < 0) return false;
  if (!multiplicities) {
    if (valueCount != vector->knotCount) return false;
    std::copy_n(values, valueCount, vector->knots);
    return true;
  }
  int32_t filled = 0;
  for (int32_t i = 0; i < valueCount; i++) {
    // Compares with the room that is left before writing, so a large multiplicity can't run past
    // the array, and `filled` can't overflow.
    if (multiplicities[i] < 0 || multiplicities[i] > vector->knotCount - filled) return false;
    std::fill_n(vector->knots + filled, multiplicities[i], values[i]);
    filled += multiplicities[i];
  }
  return filled == vector->knotCount;
}

// Sets the knots to whole numbers from 0. The first and the last number occur `order` times, and
// each number between them `multiplicity` times. Returns false when the number of inner knots isn't
// a multiple of `multiplicity`.
bool fillWhole(dnrbKnotVector* vector, int32_t multiplicity) {
  const auto order = static_cast<int32_t>(vector->order);
  const int32_t inner = vector->knotCount - 2 * order;
  if (inner < 0 || inner % multiplicity) return false;
  double* knots = vector->knots;
  std::fill_n(knots, order, 0.0);
  // The integer division repeats each number: with order 4, 11 knots and multiplicity 3, `inner`
  // is 3, the inner knots are 1 1 1 and the last four are 2.
  for (int32_t i = 0; i < inner; i++) knots[order + i] = i / multiplicity + 1;
  std::fill_n(knots + order + inner, order, inner / multiplicity + 1);
  return true;
}

}  // namespace

dnrbKnotVector* dnrbKnotVectorCreateLine() { return createClamped(2, 4, 0, 1); }

dnrbKnotVector* dnrbKnotVectorCreateArc(double startAngle, double endAngle) {
  const int32_t segments = dnrbArc(startAngle, endAngle).segments;
  // Two knots for each joint between segments, plus three at each end: 2 * (segments - 1) + 6.
  // Three segments give 0 0 0 1/3 1/3 2/3 2/3 1 1 1.
  dnrbKnotVector* vector = createClamped(3, 2 * segments + 4, 0, 1);
  for (int32_t i = 1; i < segments; i++) {
    std::fill_n(vector->knots + 2 * i + 1, 2, static_cast<double>(i) / segments);
  }
  return vector;
}

dnrbKnotVector* dnrbKnotVectorCreateCatmullRom(int32_t count, const double (*points)[3],
                                               double* parameters) {
  if (!chordParameters(count, points, parameters)) return nullptr;
  // Order 4 with three equal knots at each inner point, so each stretch between two points is a
  // cubic segment of its own. Parameters 0, 0.5, 1 give 0 0 0 0 0.5 0.5 0.5 1 1 1 1. The curve has
  // 3 * `count` - 2 control points.
  dnrbKnotVector* vector = createClamped(4, 3 * count + 2, 0, 1);
  for (int32_t i = 1; i < count - 1; i++) {
    std::fill_n(vector->knots + 3 * i + 1, 3, parameters[i]);
  }
  return vector;
}

dnrbKnotVector* dnrbKnotVectorCreateFromPoints(int32_t order, int32_t count,
                                               const double (*points)[3], double* parameters) {
  if (!chordParameters(count, points, parameters)) return nullptr;
  return createAveraged(order, count, parameters);
}

dnrbKnotVector* dnrbKnotVectorCreateFromSValues(int32_t order, int32_t count, double* sValues) {
  // The last parameter becomes the value of the last `order` knots. The first one is used as
  // given, so the knots start at 0 only if it is 0.
  sValues[count - 1] = 1;
  return createAveraged(order, count, sValues);
}

dnrbKnotVector* dnrbKnotVectorCreateFromDNM(int32_t controlPointCount, int32_t degree,
                                            int32_t knotType, int32_t valueCount,
                                            const int32_t* multiplicities, const double* values) {
  constexpr auto kMaxDegree = static_cast<int32_t>(DNRB_MAX_ORDER) - 1;
  // More control points than the degree means at least 2 * `order` knots, which
  // dnrbKnotVectorCreate asserts.
  if (degree < 1 || degree > kMaxDegree || controlPointCount <= degree) return nullptr;
  // Keeps the knot count, `controlPointCount` + `degree` + 1, within int32_t.
  if (controlPointCount > INT32_MAX - kMaxDegree - 1) return nullptr;
  dnrbKnotVector* vector = dnrbKnotVectorCreate(degree + 1, controlPointCount + degree + 1);

  if (knotType == DNRB_KNOTS_BY_VALUES) {
    knotType = values ? DNRB_KNOTS_EXPLICIT : DNRB_KNOTS_UNIFORM;
  }
  // Stays false for an unknown type, which is then refused like a definition that doesn't fit.
  bool valid = false;
  switch (knotType) {
    case DNRB_KNOTS_ZERO:
      std::fill_n(vector->knots, vector->knotCount, 0.0);
      valid = true;
      break;
    case DNRB_KNOTS_EXPLICIT:
      valid = fillExplicit(vector, valueCount, multiplicities, values);
      break;
    case DNRB_KNOTS_UNIFORM:
    case DNRB_KNOTS_QUASI_UNIFORM:
      valid = fillWhole(vector, 1);
      break;
    case DNRB_KNOTS_BEZIER:
      // A Bezier curve of degree 3 needs inner knots in groups of three: 7 control points have 11
      // - 8 = 3 of them and fit, while 6 have 2 and are refused.
      valid = fillWhole(vector, degree);
      break;
  }
  if (valid) return vector;
  dnrbKnotVectorDelete(vector);
  return nullptr;
}

dnrbKnotVector* dnrbKnotVectorCreateAlongCurves(int32_t count, const dnrbCurve* const* curves) {
  const dnrbKnotVector* model = curves[0]->knotVector;
  const auto order = static_cast<int32_t>(model->order);
  // The loops below index every curve's knots by the counts of the first curve.
  assert(std::all_of(curves, curves + count, [model](const dnrbCurve* curve) {
    return curve->knotVector->order == model->order &&
           curve->knotVector->knotCount == model->knotCount;
  }));
  dnrbKnotVector* vector = createClamped(order, model->knotCount, 0, 1);
  for (int32_t j = order; j < model->knotCount - order; j++) {
    double sum = 0;
    for (int32_t c = 0; c < count; c++) {
      const double* knots = curves[c]->knotVector->knots;
      // Scales each curve's knots to 0 to 1 before averaging, so curves with different parameter
      // ranges count equally. An inner knot 1 in the range 0 to 2 and a knot 0.3 in the range 0 to
      // 1 give (0.5 + 0.3) / 2 = 0.4.
      sum += (knots[j] - knots[0]) / (knots[model->knotCount - 1] - knots[0]);
    }
    vector->knots[j] = sum / count;
  }
  return vector;
}

dnrbKnotVector* dnrbKnotVectorCreateAcrossCurves(int32_t order, int32_t count,
                                                 const dnrbCurve* const* curves,
                                                 double* parameters) {
  for (int32_t c = 1; c < count; c++) {
    // The distance between two neighbouring curves is the sum of the distances between control
    // points with the same index, so all curves need equally many.
    const dnrbControlPolygon* previous = curves[c - 1]->polygon;
    const dnrbControlPolygon* polygon = curves[c]->polygon;
    parameters[c] = 0;
    for (int32_t i = 0; i < polygon->controlPointCount; i++) {
      parameters[c] += length(dnrbCartesian(polygon->controlPoints[i]) -
                              dnrbCartesian(previous->controlPoints[i]));
    }
  }
  if (!parametersFromDistances(count, parameters)) return nullptr;
  return createAveraged(order, count, parameters);
}
