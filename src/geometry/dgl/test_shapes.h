// Every kind of exact curve and surface for tests, with owners.
#pragma once

#include <cmath>
#include <memory>
#include <numbers>
#include <string>
#include <utility>
#include <vector>

#include "geometry/dgl/curve.h"
#include "geometry/dgl/curve_eval.h"
#include "geometry/dgl/settings.h"
#include "geometry/dgl/surface.h"
#include "geometry/dgl/surface_eval.h"
#include "geometry/dmd/vector.h"
#include "geometry/dnrb/curve_create.h"
#include "geometry/dnrb/surface_create.h"
#include "geometry/dnrb/test_shapes.h"

constexpr double kPi = std::numbers::pi;
constexpr double kOrigin[3] = {0, 0, 0}, kX[3] = {1, 0, 0}, kY[3] = {0, 1, 0}, kZ[3] = {0, 0, 1};

// One deleter serves both kinds of shape, so that a test that ends early still releases them.
struct Release {
  void operator()(dglCurve* curve) const { dglCurveRelease(curve); }
  void operator()(dglSurface* surface) const { dglSurfaceRelease(surface); }
};
using ExactCurve = std::unique_ptr<dglCurve, Release>;
using ExactSurface = std::unique_ptr<dglSurface, Release>;

// Makes settings from the limits for triangles: their distance from the surface (the chord height),
// the angle between neighbours in radians, and the length of their sides. The tolerance between
// points follows from the chord height, as in a real conversion.
inline dglSettings makeLimits(double chordHeight, double angle, double length) {
  // Members that aren't set below keep their defaults.
  dglSettings limits;
  limits.maxChordHeight = chordHeight;
  limits.maxEdgeAngle = angle;
  // Must always match maxEdgeAngle, so both are set from the same argument.
  limits.maxEdgeAngleCos = std::cos(angle);
  limits.maxEdgeLength = length;
  // A chord height of 0.01 gives a tolerance of 1e-5. No limit has to stay exactly kNoLimit,
  // because a thousandth of it would be an actual limit.
  limits.tolerance = chordHeight < kNoLimit ? chordHeight / 1000 : kNoLimit;
  return limits;
}

// Returns the curve's point at `t`, or NaN coordinates where there is none.
inline dmdVector at(const dglCurve* curve, double t) {
  // The result of the evaluation is ignored. Since comparisons such as "less than" are false for
  // NaN, a test that expects a small distance fails when there is no point.
  double point[3] = {NAN, NAN, NAN};
  dglCurveGetPoint(curve, t, point);
  return point;
}

// Like the one for curves, with NaN coordinates unless the evaluation writes them.
inline dmdVector at(const dglSurface* surface, double u, double v) {
  const double uv[2] = {u, v};
  double point[3] = {NAN, NAN, NAN};
  dglSurfaceGetPoint(surface, uv, point);
  return point;
}

// Starts from NaN too, so a missing normal can't pass for a zero vector.
inline dmdVector normalAt(const dglSurface* surface, double u, double v) {
  const double uv[2] = {u, v};
  double normal[3] = {NAN, NAN, NAN};
  dglSurfaceGetNormal(surface, uv, normal);
  return normal;
}

// A shape with a name to show when a test fails. With an owner as its shape it can be moved but
// not copied.
template <class Shape>
struct Named {
  std::string name;
  Shape shape;
};

// Limits the curve itself to the range and returns the same pointer, so that calls can be nested.
// No second curve arises, and the caller still has one to release.
inline dglCurve* trimmed(dglCurve* curve, double first, double last) {
  const double range[2] = {first, last};
  dglCurveCalculateInfo(curve, range);
  return curve;
}

// Flips the curve itself, not a copy. Where it is combined with trimmed, the range is applied
// first and thus refers to the curve before the flip.
inline dglCurve* backward(dglCurve* curve) {
  dglCurveFlipSense(curve);
  return curve;
}

// The direction is the whole way between the points, not a unit vector: from (1, 2, 3) to (4, 6,
// 3) it is (3, 4, 0), of length 5.
inline dglCurve* line(const dmdVector& from, const dmdVector& to) {
  double start[3], direction[3];
  from.store(start);
  (to - from).store(direction);
  return dglCurveCreateLine(start, direction);
}

// Creates a NURB curve in the form of a wave, which rises from 0 to `height` and falls to 0 again
// `peaks` times.
inline dglCurve* wave(int32_t peaks, double length, double height) {
  // Each peak needs a point at the top and one at the foot after it, and one more starts the wave.
  // `peaks` must be at least 1, as the spacing is divided by it.
  std::vector<double> points(3 * (2 * peaks + 1)), parameters(2 * peaks + 1);
  // The same memory seen as rows of three coordinates.
  auto* p = reinterpret_cast<double(*)[3]>(points.data());
  for (int32_t i = 0; i <= 2 * peaks; i++) {
    // With 4 peaks and a length of 100, nine points lie 12.5 apart, and those with an odd index
    // are at the top.
    p[i][0] = length * i / (2 * peaks);
    p[i][1] = i % 2 ? height : 0;
    p[i][2] = 0;
  }
  return dglCurveCreateNurb(dnrbCurveCreateFromPoints(4, 2 * peaks + 1, p, parameters.data()));
}

inline std::vector<Named<ExactCurve>> allCurves() {
  // The axes are perpendicular unit vectors, turned away from those of space, so that mixed-up
  // coordinates show.
  const double centre[3] = {1, 2, 3}, x[3] = {0.6, 0.8, 0}, y[3] = {-0.8, 0.6, 0};
  const double zigzag[5][3] = {{0, 0, 0}, {1, 0, 0}, {2, 1, 0}, {2, 3, 1}, {0, 3, 2}};
  // The random curves are drawn from this one generator in turn, so a new one in between changes
  // those after it.
  Random random(7);
  std::vector<Named<ExactCurve>> curves;
  // Takes over the curve, which the list releases in the end.
  const auto add = [&](const char* name, dglCurve* curve) {
    curves.push_back({name, ExactCurve(curve)});
  };
  // Builds a new composite at each call, because trimmed and backward change the curve they get.
  // The members join end to end: the line stops at (0, 2, 0), the quarter circle runs backward
  // from there to (2, 0, 0), and the polyline goes on.
  const auto chain = [&] {
    const double onwards[4][3] = {{2, 0, 0}, {3, 0, 0}, {3, -1, 0}, {5, -1, 2}};
    dglCurve* const members[] = {
        line({-2, 2, 0}, {0, 2, 0}),
        backward(trimmed(dglCurveCreateCircle(kOrigin, kX, kY, kZ, 2), 0, kPi / 2)),
        dglCurveCreatePolyline(4, onwards)};
    return dglCurveCreateComposite(3, members);
  };
  add("circle", dglCurveCreateCircle(centre, x, y, nullptr, 2));
  add("arc", trimmed(dglCurveCreateCircle(centre, x, y, nullptr, 2), 1, 2));
  add("backward arc", backward(trimmed(dglCurveCreateCircle(centre, x, y, nullptr, 2), 1, 4)));
  add("ellipse", dglCurveCreateEllipse(centre, x, y, nullptr, 5, 1));
  // A hundred times as long as it is wide, so it turns sharply at its ends and hardly at all
  // between them.
  add("slender ellipse", dglCurveCreateEllipse(centre, x, y, nullptr, 5, 0.05));
  add("line", line({1, 2, 3}, {4, 6, 3}));
  add("nurb", dglCurveCreateNurb(random.curve(4, 12, false).release()));
  add("rational nurb", dglCurveCreateNurb(random.curve(3, 9, true).release()));
  add("backward nurb", backward(dglCurveCreateNurb(random.curve(6, 14, true).release())));
  add("nurb with corners", dglCurveCreateNurb(random.curve(2, 9, false).release()));
  // The range is read from the curve and the part is taken as a share of it, from 20% to 70%, so
  // it lies inside whatever the range is.
  add("part of a nurb", [&] {
    dglCurve* curve = dglCurveCreateNurb(random.curve(5, 12, false).release());
    const double first = curve->range[0], span = curve->range[1] - first;
    return trimmed(curve, first + 0.2 * span, first + 0.7 * span);
  }());
  add("nurb circle", dglCurveCreateNurb(dnrbCurveCreateBaseCircularArc(3, 0, 2 * kPi)));
  add("wave", wave(4, 100, 13));
  add("polyline", dglCurveCreatePolyline(5, zigzag));
  add("part of a backward polyline",
      backward(trimmed(dglCurveCreatePolyline(5, zigzag), 0.5, 2.25)));
  add("composite", chain());
  add("part of a composite", trimmed(chain(), 0.5, 2.5));
  add("part of a backward composite", backward(trimmed(chain(), 0.25, 1.5)));
  // Flipping puts the beginning of the inner range at the end of the first member, where the line
  // from (-1, 2, 0) follows. The outer curve is trimmed once more, so ranges and directions apply
  // at two levels.
  add("composite in a composite", [&] {
    dglCurve* const members[] = {backward(trimmed(chain(), 0.5, 1.75)),
                                 line({-1, 2, 0}, {1, 1, 1})};
    return trimmed(dglCurveCreateComposite(2, members), 0.125, 1.5);
  }());
  return curves;
}
