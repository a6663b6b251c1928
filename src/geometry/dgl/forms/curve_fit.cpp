#include "geometry/dgl/forms/curve_fit.h"

#include <array>
#include <cmath>
#include <numbers>
#include <utility>

#include "geometry/dgl/curve.h"
#include "geometry/dgl/curve_eval.h"
#include "geometry/dgl/forms/plane_fit.h"
#include "geometry/dmd/solver.h"
#include "geometry/dmd/vector.h"

namespace {

constexpr double kTurn = 2 * std::numbers::pi;
// Largest distance between the samples and the new curve, relative to the curve's size. Samples
// that were rounded to floats still fit.
constexpr double kOnCurve = 1e-6;
constexpr int kMaxSamples = 6;

// Samples of a curve in its own plane. The first sample is the origin, the samples run
// counter-clockwise, and the unit of length is the length of the polyline through them.
struct Samples {
  double x[kMaxSamples];
  double y[kMaxSamples];
  dmdVector origin, axisX, axisY;
  double size;

  bool take(const dglCurve* curve, int count);
  dmdVector toSpace(double a, double b) const { return size * (a * axisX + b * axisY); }
};

bool Samples::take(const dglCurve* curve, int count) {
  double points[kMaxSamples][3], frame[12];
  const double *range = curve->range, step = (range[1] - range[0]) / (count - 1);
  size = 0;
  for (int i = 0; i < count; i++) {
    if (dglCurveGetPoint(curve, range[0] + i * step, points[i])) return false;
    if (i > 0) size += length(dmdVector(points[i]) - points[i - 1]);
  }
  if (!(size > 0) || dglPlaneLeastSquares(points, count, frame)) return false;
  origin = frame;
  axisX = frame + 3;
  axisY = frame + 6;
  double area = 0;
  for (int i = 0; i < count; i++) {
    const dmdVector offset = 1 / size * (dmdVector(points[i]) - origin);
    x[i] = dot(offset, axisX);
    y[i] = dot(offset, axisY);
    if (i > 0) area += x[i - 1] * y[i] - x[i] * y[i - 1];
  }
  if (area < 0) {
    axisY = -1 * axisY;
    for (double& value : y) value = -value;
  }
  return true;
}

// Sets the range of an arc from the angles of its first, second and last sample. Adds whole turns
// to the angles so that they rise in this order.
void setRange(dglCurve* curve, double first, double second, double last) {
  while (first < 0) first += kTurn;
  while (second < first) second += kTurn;
  while (last < second) last += kTurn;
  const double turn = last > kTurn && first > 0 ? kTurn : 0;
  const double range[2] = {first - turn, last - turn};
  dglCurveCalculateInfo(curve, range);
}

}  // namespace

dglCurve* dglCurveFromNurb(const dglCurve* curve, uint8_t kind) {
  if (curve->type != DGL_CURVE_NURB) return nullptr;
  if (kind == DGL_CURVE_CIRCLE) return dglCurveFitCircle(curve);
  if (kind == DGL_CURVE_ELLIPSE) return dglCurveFitEllipse(curve);
  return kind == DGL_CURVE_LINE ? dglCurveChordLine(curve) : nullptr;
}

dglCurve* dglCurveChordLine(const dglCurve* curve) {
  double start[3], end[3];
  if (dglCurveGetPoint(curve, curve->range[0], start) ||
      dglCurveGetPoint(curve, curve->range[1], end)) {
    return nullptr;
  }
  (dmdVector(end) - start).store(end);
  return dglCurveCreateLine(start, end);
}

dglCurve* dglCurveFitCircle(const dglCurve* curve) {
  Samples s;
  if (!s.take(curve, 4)) return nullptr;
  const double a = s.x[1], b = s.y[1], c = s.x[2], d = s.y[2];
  const double ab = a * a + b * b, cd = c * c + d * d, area = 2 * (a * d - b * c);
  if (area == 0) return nullptr;
  const double x = (d * ab - b * cd) / area, y = (a * cd - c * ab) / area, r = std::hypot(x, y);
  if (std::fabs(std::hypot(s.x[3] - x, s.y[3] - y) - r) > kOnCurve) return nullptr;

  double centre[3], axisX[3], axisY[3];
  (s.origin + s.toSpace(x, y)).store(centre);
  s.toSpace(-x, -y).store(axisX);
  s.toSpace(y, -x).store(axisY);
  dglCurve* circle = dglCurveCreateCircle(centre, axisX, axisY, nullptr, 1);
  const auto angle = [&](int i) {
    const double p = s.x[i] - x, q = s.y[i] - y;
    return std::atan2(q * -x + p * y, p * -x + q * -y);
  };
  setRange(circle, 0, angle(1), angle(3));
  return circle;
}

dglCurve* dglCurveFitEllipse(const dglCurve* curve) {
  Samples s;
  if (!s.take(curve, kMaxSamples)) return nullptr;
  // Every ellipse is a conic. Find the conic x^2 + B xy + C y^2 + D x + E y = 0 that goes through
  // the first five samples. The first one is the origin, so the equation has no constant term.
  double columns[4][4], conic[4];
  double* matrix[4];
  int32_t pivots[4];
  for (int i = 0; i < 4; i++) {
    const double x = s.x[i + 1], y = s.y[i + 1];
    const double row[4] = {x * y, y * y, x, y};
    for (int k = 0; k < 4; k++) columns[k][i] = row[k];
    matrix[i] = columns[i];
    conic[i] = -x * x;
  }
  if (dglLUFactor(matrix, 4, pivots)) return nullptr;
  dglLUSolve(matrix, 4, pivots, conic);
  const double b = conic[0], c = conic[1], d = conic[2], e = conic[3];
  const double determinant = 4 * c - b * b;
  if (!(determinant > 0)) return nullptr;
  const double x = (b * e - 2 * c * d) / determinant, y = (b * d - 2 * e) / determinant;

  // The conic x^2 + B xy + C y^2 + D x + E y = 0 is an ellipse. In coordinates p and q, whose
  // origin is its centre, it has the equation p^2 + B pq + C q^2 = level.
  const double level = -0.5 * (d * x + e * y);
  const auto value = [&](double p, double q) { return p * p + b * p * q + c * q * q; };
  if (!(level > 0)) return nullptr;
  if (std::fabs(value(s.x[5] - x, s.y[5] - y) / level - 1) > kOnCurve) return nullptr;
  // All axes of a circle are equal, so rounding errors would choose their direction. The x axis
  // points to the first sample instead.
  constexpr double kRounding = 1e-9;
  const bool round = std::fabs(c - 1) < kRounding && std::fabs(b) < kRounding;
  const double turn = round ? std::atan2(-y, -x) : 0.5 * std::atan2(b, 1 - c);
  const double cosine = std::cos(turn), sine = std::sin(turn);
  const double radiusX = std::sqrt(level / value(cosine, sine));
  const double radiusY = std::sqrt(level / value(-sine, cosine));

  double centre[3], axisX[3], axisY[3];
  (s.origin + s.toSpace(x, y)).store(centre);
  s.toSpace(radiusX * cosine, radiusX * sine).store(axisX);
  s.toSpace(-radiusY * sine, radiusY * cosine).store(axisY);
  dglCurve* ellipse = dglCurveCreateEllipse(centre, axisX, axisY, nullptr, 1, 1);
  const auto angle = [&](int i) {
    const double p = s.x[i] - x, q = s.y[i] - y;
    return std::atan2((q * cosine - p * sine) / radiusY, (p * cosine + q * sine) / radiusX);
  };
  setRange(ellipse, angle(0), angle(1), angle(5));
  return ellipse;
}
