/*
 * Builds the control points of curves and moves them between frames. Arcs and Catmull-Rom curves
 * are computed directly, while interpolation solves a system of linear equations that depends on
 * the knots. The constructors return a new polygon that belongs to the caller. The transforms
 * first make a 4 by 4 matrix from the given frames and then apply it to the points in place, so a
 * frame that can't be used leaves the polygon as it was.
 */
#include "geometry/dnrb/control_polygon.h"

#include <algorithm>
#include <cassert>
#include <cmath>
#include <vector>

#include "foundation/dpg/error.h"
#include "foundation/dpg/memory.h"
#include "geometry/dnrb/arc.h"
#include "geometry/dnrb/homogeneous.h"
#include "geometry/dnrb/interpolation.h"
#include "geometry/dnrb/knot_vector.h"

namespace {

// Returns an imaginary point before `a`, the first point of a Catmull-Rom curve. It determines the
// direction of the curve at `a`. It is one unit away from `a`, towards the mirror image of the
// third point `c` in the plane halfway between `a` and `b`.
dmdVector phantom(const dmdVector& a, const dmdVector& b, const dmdVector& c) {
  const double distance = length(b - a);
  // When the two points coincide there is no axis to mirror along. The result is then `a` itself,
  // which avoids a division by zero.
  if (distance == 0) return a;
  const dmdVector axis = 1 / distance * (b - a);
  // Mirrors `c` by changing only its position along the axis, from t to distance - t. For a = (0,
  // 0, 0), b = (2, 0, 0) and c = (3, 1, 0), t is 3 and the image is (-1, 1, 0). The result is then
  // about (-0.707, 0.707, 0).
  const dmdVector image = c - (2 * dot(c - a, axis) - distance) * axis;
  const double imageDistance = length(image - a);
  // The image is as far from `a` as `c` is from `b`, so the distance is 0 when `b` and `c`
  // coincide.
  return imageDistance == 0 ? image : a + 1 / imageDistance * (image - a);
}

}  // namespace

dnrbControlPolygon* dnrbControlPolygonCreate(int32_t count) {
  auto* polygon = static_cast<dnrbControlPolygon*>(dpgMalloc(sizeof(dnrbControlPolygon)));
  polygon->controlPointCount = count;
  polygon->controlPoints = static_cast<double(*)[4]>(dpgMalloc(sizeof(double[4]) * count));
  return polygon;
}

dnrbControlPolygon* dnrbControlPolygonCopy(const dnrbControlPolygon* polygon) {
  if (!polygon) return nullptr;
  dnrbControlPolygon* copy = dnrbControlPolygonCreate(polygon->controlPointCount);
  // Counts doubles, not points, hence the factor 4.
  std::copy_n(polygon->controlPoints[0], 4 * polygon->controlPointCount, copy->controlPoints[0]);
  return copy;
}

void dnrbControlPolygonDelete(dnrbControlPolygon* polygon) {
  if (polygon) free(polygon->controlPoints);
  free(polygon);
}

int dnrbControlPolygonCheck(const dnrbControlPolygon* polygon) {
  return polygon && polygon->controlPoints ? 0 : -1;
}

bool dnrbControlPolygonIsRational(int32_t count, const double (*points)[4]) {
  // The comparison is exact, so a weight of 0.999999 makes the points rational. Without points the
  // result is false.
  return std::any_of(points, points + count, [](const double* p) { return p[3] != 1; });
}

dnrbControlPolygon* dnrbControlPolygonFromWeightedPoints(int32_t count, const double (*points)[4]) {
  dnrbControlPolygon* polygon = dnrbControlPolygonCreate(count);
  for (int32_t i = 0; i < count; i++) {
    // Multiplies the coordinates by the weight: (1, 2, 3, 2) becomes (2, 4, 6, 2).
    dnrbHomogeneous(points[i], points[i][3], polygon->controlPoints[i]);
  }
  return polygon;
}

// Creates an arc of quadratic segments, each with three points. The middle point of a segment is
// where the tangents at its ends meet. Its distance from the centre is radius / weight, so its
// homogeneous coordinates lie on the circle.
dnrbControlPolygon* dnrbControlPolygonCreateArc(double radius, double startAngle, double endAngle) {
  const dnrbArc arc(startAngle, endAngle);
  // Neighbouring segments share a point, so n segments have 2n + 1 points, and four segments have
  // 9.
  const int32_t last = 2 * arc.segments;
  dnrbControlPolygon* polygon = dnrbControlPolygonCreate(last + 1);
  for (int32_t i = 0; i <= last; i++) {
    // The last point takes the end angle itself, because the rounded product of index and half
    // angle could miss it slightly.
    const double angle = i == last ? arc.endAngle : startAngle + i * arc.halfAngle;
    double* point = polygon->controlPoints[i];
    point[0] = radius * std::cos(angle);
    point[1] = radius * std::sin(angle);
    point[2] = 0;
    // Odd points are the middle points. In a segment of 90 degrees the half angle is 45 degrees
    // and their weight is about 0.7071.
    point[3] = i % 2 ? std::cos(arc.halfAngle) : 1;
  }
  return polygon;
}

dnrbControlPolygon* dnrbControlPolygonCreateArcInFrame(const double centre[3],
                                                       const double xDirection[3],
                                                       const double yDirection[3], double radius,
                                                       double startAngle, double endAngle) {
  dnrbControlPolygon* polygon = dnrbControlPolygonCreateArc(radius, startAngle, endAngle);
  const double z[3] = {};  // the arc is flat
  // Each point has z = 0, so the zero axis adds nothing. This direction needs no inverse of the
  // frame and therefore can't fail on such an axis.
  dnrbControlPolygonTransformFromLocal(polygon, centre, xDirection, yDirection, z);
  return polygon;
}

dnrbControlPolygon* dnrbControlPolygonFromCatmullRom(const dnrbKnotVector* vector, int32_t count,
                                                     const double (*points)[3]) {
  dnrbControlPolygon* polygon =
      dnrbControlPolygonCreate(vector->knotCount - static_cast<int32_t>(vector->order));
  // The polygon is sized from the knots but filled from the points, so both must agree. The first
  // point is followed by three for each segment: 4 given points make 10 control points.
  assert(count >= 3 && polygon->controlPointCount == 3 * count - 2);
  const dmdVector before = phantom(points[0], points[1], points[2]);
  // The last three points are passed in reverse, so that the end is treated like the start.
  const dmdVector after = phantom(points[count - 1], points[count - 2], points[count - 3]);
  // Extends the points by one at each end. The loop below asks for indices from -1 to count.
  const auto at = [&](int32_t i) {
    return i < 0 ? before : i == count ? after : dmdVector(points[i]);
  };
  double(*out)[4] = polygon->controlPoints;
  dnrbHomogeneous(points[0], 1, *out++);
  for (int32_t i = 1; i < count; i++) {
    // The tangent at a point is half the vector between its neighbours, and an inner Bezier point
    // lies a third of the tangent away, hence 1/6. For points at x = 0, 6 and 12 the imaginary
    // first point is at -1. The first segment then gets inner points at 0 + 7/6 and 6 - 12/6 = 4.
    dnrbHomogeneous(at(i - 1) + 1.0 / 6 * (at(i) - at(i - 2)), 1, *out++);
    dnrbHomogeneous(at(i) - 1.0 / 6 * (at(i + 1) - at(i - 1)), 1, *out++);
    dnrbHomogeneous(points[i], 1, *out++);
  }
  return polygon;
}

dnrbControlPolygon* dnrbControlPolygonInterpolate(const dnrbKnotVector* vector, int32_t count,
                                                  const double (*points)[3],
                                                  const double* parameters) {
  // The system depends only on knots and parameters, so one instance serves x, y and z in turn.
  const dnrbInterpolation system(vector, count, parameters);
  if (!system.solvable()) return nullptr;
  dnrbControlPolygon* polygon = dnrbControlPolygonCreate(count);
  std::vector<double> coordinates(count);
  for (int k = 0; k < 3; k++) {
    for (int32_t i = 0; i < count; i++) coordinates[i] = points[i][k];
    // Replaces the coordinates of the given points by those of the control points, in the same
    // array.
    system.solve(coordinates.data());
    for (int32_t i = 0; i < count; i++) polygon->controlPoints[i][k] = coordinates[i];
  }
  // The weights must be set before the test below, which receives whole points of four
  // coordinates. dnrbControlPolygonCreate leaves them unset.
  for (int32_t i = 0; i < count; i++) polygon->controlPoints[i][3] = 1;
  // A system that counts as solvable can still give infinite or undefined coordinates. The caller
  // gets null for both failures.
  if (dnrbPointsAreFinite(count, polygon->controlPoints)) return polygon;
  dnrbControlPolygonDelete(polygon);
  return nullptr;
}

void dnrbControlPolygonTransformFromLocal(dnrbControlPolygon* polygon, const double origin[3],
                                          const double x[3], const double y[3], const double z[3]) {
  double matrix[16];
  dnrbFrameFromLocal(matrix, origin, x, y, z);
  dnrbPointsTransform(polygon->controlPointCount, polygon->controlPoints, matrix);
}

int dnrbControlPolygonTransformToLocal(dnrbControlPolygon* polygon, const double origin[3],
                                       const double x[3], const double y[3], const double z[3]) {
  double matrix[16];
  // Points go from the world into the frame, which needs its inverse. On failure the function
  // returns before the points are changed.
  if (!dnrbFrameToLocal(matrix, origin, x, y, z)) {
    return dpgError(8009, 1, "Invalid input to dnrbControlPolygonTransformToLocal\n");
  }
  dnrbPointsTransform(polygon->controlPointCount, polygon->controlPoints, matrix);
  return 0;
}

int dnrbControlPolygonTransform(dnrbControlPolygon* polygon, const double targetOrigin[3],
                                const double targetX[3], const double targetY[3],
                                const double targetZ[3], const double sourceOrigin[3],
                                const double sourceX[3], const double sourceY[3],
                                const double sourceZ[3]) {
  double matrix[16];
  // Only the source frame has to be inverted: a point is expressed in it and then placed with the
  // target frame.
  if (!dnrbFrameChange(matrix, targetOrigin, targetX, targetY, targetZ, sourceOrigin, sourceX,
                       sourceY, sourceZ)) {
    return dpgError(8010, 1, "Invalid input to dnrbControlPolygonTransform\n");
  }
  dnrbPointsTransform(polygon->controlPointCount, polygon->controlPoints, matrix);
  return 0;
}

void dnrbPairSwap(void* pair[2]) {
  if (pair[0] && pair[1]) std::swap(pair[0], pair[1]);
}
