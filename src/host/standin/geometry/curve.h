// Exact curves: points on them, parts of them, and how the model files give them.
#pragma once

#include <vector>

#include "host/interface/zem.h"
#include "host/standin/geometry/box.h"
#include "host/standin/geometry/spline.h"
#include "host/standin/json.h"

namespace host {

// A line, an arc, a circle, an ellipse or a spline, which has the type …SPLINE when its file gives
// points on it. The parameter runs from 0 to 1, along a spline from its first knot to its last.
struct Curve {
  int type = ZEM_CURVE_LINE;

  Point ends[2] = {};  // of a line

  // An arc, a circle or an ellipse. `x` and `y` have length 1, angles are in radians.
  Point centre = {}, x = {1, 0, 0}, y = {0, 1, 0};
  double radii[2] = {}, angles[2] = {};

  // A spline. Without weights they are all 1.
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
// At a share of the way from the first parameter to the last.
Point pointAlong(const Curve& curve, double share);
// The share where the curve is nearest to a point.
double shareOf(const Curve& curve, const Point& point);

Box boxOf(const Curve& curve);

Curve moved(Curve curve, const Matrix& matrix);
void scale(Curve* curve, double factor);  // about the origin
// From one parameter to another, which may be the lower one.
Curve partOf(const Curve& curve, double from, double to);
Curve reversed(const Curve& curve);

// A spline with the same parameters.
Curve asSpline(const Curve& curve);
// Knots with which a spline without weights can follow a curve, to 1e-8 of its size.
Knots knotsFor(const Curve& curve);
Knots knotsForArc(double from, double to);  // parameters are the angles

// From the one key that names a form, "line" to "through", with "at" and "axes".
Curve readCurve(JsonObject& json);
bool hasCurve(const JsonObject& json);

// Complains about knots that don't fit the number of points or make no curve in one piece.
void checkKnots(JsonObject& json, const Knots& knots, size_t pointCount);

}  // namespace host
