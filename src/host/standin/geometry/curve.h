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

  // An arc, a circle or an ellipse. `x` and `y` have length 1, angles are in radians.
  Point centre = {}, x = {1, 0, 0}, y = {0, 1, 0};
  double radii[2] = {}, angles[2] = {};

  // A spline. All weights are 1 when `hasWeights` is false.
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
// Returns the point at a share, 0 to 1, of the way from the first parameter to the last.
Point pointAlong(const Curve& curve, double share);
// Returns the share (see pointAlong) at which the curve is nearest to the point.
double shareOf(const Curve& curve, const Point& point);

Box boxOf(const Curve& curve);

Curve moved(Curve curve, const Matrix& matrix);
void scale(Curve* curve, double factor);  // about the origin
// Returns the part between two parameters. It runs backwards when `to` is below `from`.
Curve partOf(const Curve& curve, double from, double to);
Curve reversed(const Curve& curve);

// Returns the curve as a spline with the same parameters.
Curve asSpline(const Curve& curve);
// Returns knots with which a spline without weights can follow the curve, with a deviation of at
// most 1e-8 of the curve's size.
Knots knotsFor(const Curve& curve);
Knots knotsForArc(double from, double to);  // the parameters are angles

// Reads a curve from the one key that names its form ("line", "circle", ... "through"), and its
// place from "at" and "axes".
Curve readCurve(JsonObject& json);
bool hasCurve(const JsonObject& json);

// Fails when the knots don't fit the number of points, or when the curve would fall into pieces.
void checkKnots(JsonObject& json, const Knots& knots, size_t pointCount);

}  // namespace host
