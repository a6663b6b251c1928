/*
 * Evaluates curves in homogeneous coordinates: a parameter is limited to the curve's range, its
 * knot span is found, and the basis functions weight the control points of that span. Rational
 * curves are then divided by their weight. Tangent and curvature are built on the derivatives, and
 * the functions for a whole parameter range take the extremes or the mean over the parameters from
 * forEachSample. The tests for a straight line or a point look at the control points alone and
 * evaluate nothing.
 */
#include "geometry/dnrb/curve_eval.h"

#include <algorithm>
#include <cmath>
#include <numbers>

#include "geometry/dnrb/basis_inline.h"
#include "geometry/dnrb/curve.h"
#include "geometry/dnrb/homogeneous.h"

namespace {

// Adds up degree + 1 control points, beginning with `points[0]`, so callers pass the address of
// the first one that counts in the span, number span - degree. The weight is summed like the other
// coordinates.
template <class Degree>
void sumPoints(Degree degree, const double* weights, const double (*points)[4], double sum[4]) {
  dnrbPointSum total;
  for (int32_t j = 0; j <= degree; j++) total.add(weights[j], points[j]);
  total.store(sum);
}

// Calls `sample` with parameters that lie in `range`: both ends of each knot interval and steps
// between.
template <class Sample>
void forEachSample(const dnrbKnotVector* vector, const double range[2], int32_t samplesPerSpan,
                   const Sample& sample) {
  const auto order = static_cast<int32_t>(vector->order);
  // Counts below 1 are taken as 1. Order 4 with 4 samples per span gives 12 steps, hence 13
  // parameters per interval.
  const int32_t steps = std::max(samplesPerSpan, 1) * (order - 1);
  const double* knots = vector->knots;
  // Only intervals within the curve's range are visited: for order 3 and the knots 0, 0, 0, 1, 2,
  // 2, 2 these are i = 2 and i = 3.
  for (int32_t i = order - 1; i < vector->knotCount - order && knots[i] <= range[1]; i++) {
    if (range[0] > knots[i + 1] || knots[i] == knots[i + 1]) continue;
    // Both ends are included, so a knot between two intervals is sampled twice and counts twice in
    // a mean.
    for (int32_t j = 0; j <= steps; j++) {
      const double share = static_cast<double>(j) / steps;
      const double t = (1 - share) * knots[i] + share * knots[i + 1];
      if (t > range[1]) break;
      if (t >= range[0]) sample(t);
    }
  }
}

}  // namespace

void dnrbCurveGetPoint(const dnrbCurve* curve, double u, double point[3]) {
  const dnrbKnotVector* vector = curve->knotVector;
  u = dnrbLimit(vector, u);
  // The span must be looked up with the limited parameter, as the basis functions are evaluated
  // for this span.
  const int32_t span = dnrbKnotVectorFindSpan(vector, u);
  double sum[4];
  dnrbWithDegree(vector, [&](auto degree) {
    double values[dnrbTableSize<decltype(degree)>];
    dnrbBasis(degree, vector->knots + span, u, values);
    sumPoints(degree, values, curve->polygon->controlPoints + span - degree, sum);
  });
  // For a curve that isn't rational, the stored weights have no influence.
  const double weight = curve->rational ? sum[3] : 1;
  for (int k = 0; k < 3; k++) point[k] = sum[k] / weight;
}

// `derivatives` needs room for order + 1 vectors. `order` may exceed the degree.
void dnrbCurveGetDerivatives(const dnrbCurve* curve, double u, int32_t order,
                             double (*derivatives)[3]) {
  const dnrbKnotVector* vector = curve->knotVector;
  u = dnrbLimit(vector, u);
  const int32_t span = dnrbKnotVectorFindSpan(vector, u);
  // The homogeneous coordinates are polynomials between two knots, so their derivatives of an order
  // above the degree are zero and aren't computed.
  const int32_t top = std::min(order, static_cast<int32_t>(vector->order) - 1);
  double sums[DNRB_MAX_ORDER][4];
  dnrbWithDegree(vector, [&](auto degree) {
    constexpr int32_t size = dnrbTableSize<decltype(degree)>;
    double values[size][size];
    dnrbBasisDerivatives(degree, vector->knots + span, u, top, values);
    for (int32_t k = 0; k <= top; k++) {
      sumPoints(degree, values[k], curve->polygon->controlPoints + span - degree, sums[k]);
    }
  });

  // The order must ascend, since each rational derivative uses the finished lower ones.
  for (int32_t k = 0; k <= order; k++) {
    dmdVector derivative = k <= top ? dmdVector(sums[k]) : dmdVector(0, 0, 0);
    if (curve->rational) {  // the quotient rule, solved for the k-th derivative
      double binomial = 1;
      for (int32_t i = 1; i <= std::min(k, top); i++) {
        // Steps from one binomial coefficient to the next: for k = 3 it takes the values 3, 3, 1.
        // Terms above `top` are left out because the weight's derivatives are zero there.
        binomial = binomial * (k - i + 1) / i;
        derivative = derivative - binomial * sums[i][3] * dmdVector(derivatives[k - i]);
      }
      derivative = 1 / sums[0][3] * derivative;
    }
    derivative.store(derivatives[k]);
  }
}

void dnrbCurveGetTangent(const dnrbCurve* curve, double u, double tangent[3]) {
  double d[2][3];
  dnrbCurveGetDerivatives(curve, u, 1, d);
  const double speed = length(d[1]);
  if (speed != 0) (1 / speed * dmdVector(d[1])).store(tangent);
}

// Divides the length of the cross product of the first two derivatives by the cubed speed, which
// makes the result independent of the parametrisation. Where the speed is zero, it stores 0.
void dnrbCurveGetCurvature(const dnrbCurve* curve, double u, double* curvature) {
  double d[3][3];
  dnrbCurveGetDerivatives(curve, u, 2, d);
  const double speed = length(d[1]);
  *curvature = speed == 0 ? 0 : length(cross(d[1], d[2])) / (speed * speed * speed);
}

int dnrbCurveGetMaxCurvature(const dnrbCurve* curve, const double range[2], int32_t samplesPerSpan,
                             double* maximum) {
  // Curvatures aren't negative, so a value still below 0 means that nothing was sampled. A
  // straight line gives 0, not a failure.
  double largest = -1;
  forEachSample(curve->knotVector, range, samplesPerSpan, [&](double u) {
    double curvature;
    dnrbCurveGetCurvature(curve, u, &curvature);
    largest = std::max(largest, curvature);
  });
  if (largest < 0) return -1;
  *maximum = largest;
  return 0;
}

int dnrbCurveGetTangentSpread(const dnrbCurve* curve, const double range[2], int32_t samplesPerSpan,
                              double* spread, double meanTangent[3]) {
  constexpr double kPi = std::numbers::pi;
  // The limits start reversed, at the extremes of atan2, so the first angle replaces both.
  double azimuths[2] = {kPi, -kPi};
  double elevations[2] = {kPi, -kPi};
  const auto widen = [](double limits[2], double angle) {
    limits[0] = std::min(limits[0], angle);
    limits[1] = std::max(limits[1], angle);
  };
  dmdVector sum(0, 0, 0);
  int32_t count = 0;
  double tangent[3] = {};  // unchanged where the derivative is zero
  forEachSample(curve->knotVector, range, samplesPerSpan, [&](double u) {
    dnrbCurveGetTangent(curve, u, tangent);
    const dmdVector t = tangent;
    // Skips samples before the first usable tangent. Later, a sample with a zero derivative counts
    // the previous tangent again.
    if (squaredLength(t) == 0) return;
    widen(azimuths, std::atan2(t.y, t.x));
    widen(elevations, std::atan2(t.z, std::sqrt(t.x * t.x + t.y * t.y)));
    sum = sum + t;
    count++;
  });
  // Without a single tangent, both outputs stay untouched. The mean isn't normalised, so it is
  // shorter than 1 when directions differ.
  if (!count) return -1;
  *spread = std::max(azimuths[1] - azimuths[0], elevations[1] - elevations[0]);
  (1.0 / count * sum).store(meanTangent);
  return 0;
}

bool dnrbCurveIsStraight(const dnrbCurve* curve, double tolerance) {
  const int32_t last = curve->polygon->controlPointCount - 1;
  if (last == 1) return true;
  const double(*points)[4] = curve->polygon->controlPoints;
  const dmdVector start = dnrbCartesian(points[0]);
  const dmdVector chord = dnrbCartesian(points[last]) - start;
  const double distance = length(chord);
  // Coinciding ends give no direction to measure against, and `distance` is a divisor below.
  if (distance == 0 || curve->closure == DNRB_CLOSED) return false;
  for (int32_t i = 1; i < last; i++) {
    const dmdVector offset = dnrbCartesian(points[i]) - start;
    const double along = dot(offset, chord) / distance;
    // By Pythagoras, this is the squared distance from the line. For the chord (4, 0, 0) and the
    // offset (3, 1, 0), `along` is 3 and 10 - 9 = 1 remains. Rounding can make the difference
    // slightly negative, hence the absolute value.
    if (std::abs(squaredLength(offset) - along * along) > tolerance * tolerance) return false;
  }
  return true;
}

// Measures from the mean of the Cartesian control points, in which weights don't count. With
// positive weights, the curve lies in the convex hull of these points and so within the tolerance
// too.
bool dnrbCurveIsPoint(const dnrbCurve* curve, double tolerance) {
  const int32_t count = curve->polygon->controlPointCount;
  const double(*points)[4] = curve->polygon->controlPoints;
  dmdVector centre(0, 0, 0);
  for (int32_t i = 0; i < count; i++) centre = centre + 1.0 / count * dnrbCartesian(points[i]);
  return std::all_of(points, points + count, [&](const double* point) {
    return squaredLength(dnrbCartesian(point) - centre) <= tolerance * tolerance;
  });
}
