// Exact curves: points on them, parts of them, and their form in model files.
#pragma once

#include <vector>

#include "host/interface/zem.h"
#include "host/standin/geometry/box.h"
#include "host/standin/geometry/spline.h"
#include "host/standin/json.h"

namespace host {

// A line, an arc, a circle, an ellipse or a spline. A spline has the type ZEM_CURVE_SPLINE when the
// model file gives points on it, otherwise ZEM_CURVE_B_SPLINE. The parameter runs from 0 to 1, but
// on a spline from its first knot to its last.
struct Curve {
  int type = ZEM_CURVE_LINE;

  Point ends[2] = {};  // of a line

  // These members describe an arc, a circle or an ellipse. `x` and `y` have length 1, angles are in
  // radians.
  Point centre = {}, x = {1, 0, 0}, y = {0, 1, 0};
  double radii[2] = {}, angles[2] = {};

  // These members describe a spline. All weights are 1 when `hasWeights` is false.
  Knots knots = {};
  std::vector<Weighted> points = {};
  bool hasWeights = false;
};

Curve lineBetween(const Point& from, const Point& to);

inline bool isSpline(const Curve& curve) { return !curve.points.empty(); }
inline double firstOf(const Curve& curve) { return isSpline(curve) ? curve.knots.first() : 0; }
inline double lastOf(const Curve& curve) { return isSpline(curve) ? curve.knots.last() : 1; }

Point pointAt(const Curve& curve, double parameter);
Point slopeAt(const Curve& curve, double parameter);  // the derivative
// Returns the point at this share of the curve's parameter range: 0 is the start, 1 the end.
Point pointAlong(const Curve& curve, double share);
// Returns the place on the curve that is nearest to the point, as a share of the curve's parameter
// range: 0 is the start, 1 the end.
double shareOf(const Curve& curve, const Point& point);

Box boxOf(const Curve& curve);

Curve moved(Curve curve, const Matrix& matrix);
void scale(Curve* curve, double factor);  // about the origin
// Returns the part of the curve between two parameters. It runs backwards when `to` is below
// `from`.
Curve partOf(const Curve& curve, double from, double to);
Curve reversed(const Curve& curve);

// Returns the curve as a spline with the same parameters.
Curve asSpline(const Curve& curve);
// Returns the knots that a spline without weights needs to follow the curve with a deviation of at
// most 1e-8 of the curve's size.
Knots knotsFor(const Curve& curve);
Knots knotsForArc(double from, double to);  // the parameters are angles

// Reads a curve from the one key that names its form ("line", "circle", ... "through"), and its
// place from "at" and "axes".
Curve readCurve(JsonObject& json);
bool hasCurve(const JsonObject& json);

// Checks the knots of a spline. Fails when they don't fit the number of points, or when the curve
// would fall into pieces.
void checkKnots(JsonObject& json, const Knots& knots, size_t pointCount);

}  // namespace host
