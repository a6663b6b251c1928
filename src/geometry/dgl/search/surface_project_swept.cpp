#include <algorithm>
#include <cmath>
#include <limits>
#include <numbers>

#include "geometry/dgl/curve.h"
#include "geometry/dgl/curve_eval.h"
#include "geometry/dgl/period.h"
#include "geometry/dgl/search/find.h"
#include "geometry/dgl/search/search.h"
#include "geometry/dgl/search/surface_project.h"
#include "geometry/dgl/surface.h"
#include "geometry/dgl/surface_eval.h"
#include "geometry/dnrb/surface.h"
#include "geometry/dnrb/surface_find.h"

namespace {

constexpr double kInfinity = std::numeric_limits<double>::infinity();
constexpr double kTurn = 2 * std::numbers::pi;

// The search stops at a seam, where a closed surface meets itself, but a better place may lie just
// beyond it. So results within this distance from the seam, relative to the range, are refined.
constexpr double kAtSeam = 1e-3;

bool getPoint(const dglCurve* curve, double t, dmdVector* point) {
  double value[3];
  if (dglCurveGetPoint(curve, t, value)) return false;
  *point = value;
  return true;
}

double span(const double range[2]) { return range[1] - range[0]; }

// ---- Extrusions

struct Extrusion {
  const dglCurve* curve;
  dmdVector direction;
  dmdVector target;
  double tolerance;

  double along(const dmdVector& onCurve) const {
    const double size = squaredLength(direction);
    return size > 0 ? dot(target - onCurve, direction) / size : 0;
  }
  // Computes a sample for the search along the extruded curve: the distance of the target from the
  // straight line through the curve's point at `u`.
  dglSearchSample take(double u) const {
    dmdVector onCurve = target;
    const bool found = getPoint(curve, u, &onCurve);
    const dmdVector offset = onCurve + along(onCurve) * direction - target;
    return {found ? length(offset) : kInfinity, offset, offset};
  }
  int settle(const double* guess, double uv[2]) const;
};

// Finds the nearest place of an extruded curve: computes the best u for a fixed v, then the best v
// for this u, and so on until v hardly changes. Returns the number of rounds, which is one when the
// curve is normal to the direction of extrusion, or -1 when the curve has no nearest point.
int Extrusion::settle(const double* guess, double uv[2]) const {
  constexpr int kMaxTurns = 20;  // enough for the refinement that follows
  const double reach =
      dglFindPrecision(tolerance, target) / (length(direction) + 1e-300);  // never 0 / 0
  int turns = 0;
  while (turns++ < kMaxTurns) {
    double moved[3], onCurve[3];
    (target - uv[1] * direction).store(moved);
    if (dglCurveFindPoint(curve, guess, moved, tolerance, &uv[0], onCurve) < 0) return -1;
    const double before = uv[1];
    uv[1] = along(onCurve);
    if (std::fabs(uv[1] - before) <= reach) break;
    guess = &uv[0];
  }
  return turns;
}

// ---- Surfaces of revolution

struct Revolution {
  const dglSurfaceRevolve* revolve;
  dmdVector target;  // relative to `revolve->point`
  double height;     // coordinate of the target along the axis
  dmdVector radius;  // from the axis to the target

  Revolution(const dglSurfaceRevolve* revolve, const dmdVector& point)
      : revolve(revolve),
        target(point - revolve->point),
        height(dot(target, revolve->axis)),
        radius(target - height * dmdVector(revolve->axis)) {}

  // A surface of revolution arises when a profile curve turns round an axis. Finds the angle by
  // which the profile's point at `v` has to turn to come nearest to the target, and the distance
  // that is left then. False when the profile has no such point.
  bool turn(double v, double* angle, double* distance) const {
    const dmdVector axis = revolve->axis;
    dmdVector onProfile;
    if (!getPoint(revolve->curve, v, &onProfile)) return false;
    const dmdVector offset = onProfile - revolve->point;
    const double z = dot(offset, axis);
    const dmdVector out = offset - z * axis;
    *angle = std::atan2(dot(axis, cross(out, radius)), dot(out, radius));
    const double apart = length(out) - length(radius);
    *distance = std::hypot(apart, z - height);
    return true;
  }
};

// Finds the nearest place of a surface of revolution whose profile lies in a plane through the
// axis. The target is turned round the axis into that plane, on one or both sides of the axis, and
// the profile is searched for the nearest point. False when there is none.
bool findOnFlatProfile(dglProjection* search, const Revolution& revolution) {
  const dglSurfaceRevolve* revolve = revolution.revolve;
  const dmdVector axis = revolve->axis;
  const dmdVector outwards = length(revolution.radius) * cross(revolve->planeNormal, axis);
  const dmdVector onAxis = dmdVector(revolve->point) + revolution.height * axis;
  double v[2], distance[2] = {kInfinity, kInfinity};
  for (int side = 0; side <= revolve->crossesPlane; side++) {
    double turned[3], foot[3];
    (side == 0 ? onAxis + outwards : onAxis - outwards).store(turned);
    const double* guess = search->guided ? &search->near[1] : nullptr;
    if (dglCurveFindPoint(revolve->curve, guess, turned, search->tolerance, &v[side], foot) < 0) {
      continue;
    }
    distance[side] = length(dmdVector(foot) - turned);
  }
  if (!(std::min(distance[0], distance[1]) < kInfinity)) return false;

  const double tolerance = dglFindTolerance(search->tolerance, search->point);
  const bool bothFit = std::max(distance[0], distance[1]) <= tolerance;
  double u[2], unused;
  for (int side = 0; side <= bothFit; side++) revolution.turn(v[side], &u[side], &unused);
  int best = distance[1] < distance[0];
  if (bothFit) {
    for (double& angle : u) angle = dglWrapNear(angle, search->near[0], kTurn);
    best = search->guided && std::fabs(u[1] - search->near[0]) < std::fabs(u[0] - search->near[0]);
    search->flags |= DGL_FIND_SECOND;
    search->uv2[0] = u[1 - best];
    search->uv2[1] = v[1 - best];
  }
  search->uv[1] = v[best];
  return true;
}

}  // namespace

bool dglProjectOnExtrusion(dglProjection* search) {
  const auto* data = static_cast<const dglSurfaceExtrusion*>(search->surface->data);
  if (!data->curve) return false;
  const Extrusion extrusion = {data->curve, data->direction, search->point, search->tolerance};
  const double period = dglSurfaceGetPeriod(search->surface, 0), *range = data->curve->range;
  const double start = period > 0
                           ? dglWrapNear(search->near[0], 0.5 * (range[0] + range[1]), period)
                           : search->near[0];
  double* uv = search->uv;
  dmdVector onCurve;
  if (!getPoint(data->curve, start, &onCurve)) return false;
  uv[1] = extrusion.along(onCurve);
  const int turns = extrusion.settle(search->guided ? &start : nullptr, uv);
  if (turns < 0) return false;
  if (turns > 1) search->rough = true;
  if (turns > 1 && !search->guided) {
    uv[0] = dglSearchRange(
        search->surface->rangeU, dglCurveCountSamples(data->curve),
        dglFindPrecision(search->tolerance, search->point),
        [&](double u) { return extrusion.take(u); },
        [&](double u) {
          double place[2] = {u, 0};
          if (!getPoint(data->curve, u, &onCurve)) return u;
          place[1] = extrusion.along(onCurve);
          return extrusion.settle(&u, place) < 0 ? u : place[0];
        });
    if (!getPoint(data->curve, uv[0], &onCurve)) return false;
    uv[1] = extrusion.along(onCurve);
  }
  if (period > 0) uv[0] = dglWrapNear(uv[0], search->near[0], period);
  return true;
}

bool dglProjectOnRevolve(dglProjection* search) {
  const auto* revolve = static_cast<const dglSurfaceRevolve*>(search->surface->data);
  if (!revolve->curve) return false;
  const Revolution revolution(revolve, search->point);
  search->rough = revolve->leavesPlane;
  if (!revolve->leavesPlane) {
    if (!findOnFlatProfile(search, revolution)) return false;
  } else if (search->guided) {
    search->uv[1] = search->near[1];
  } else {
    double target[3];
    search->point.store(target);
    search->uv[1] = dglSearchRange(
        search->surface->rangeV, dglCurveCountSamples(revolve->curve),
        dglFindPrecision(search->tolerance, search->point),
        [&](double v) {
          dmdVector onProfile = search->point;
          getPoint(revolve->curve, v, &onProfile);
          double angle, distance = kInfinity;
          revolution.turn(v, &angle, &distance);
          return dglSearchSample{distance, onProfile, onProfile};
        },
        [&](double v) {
          double start[2] = {0, v}, uv[2], point[3], distance;
          if (!revolution.turn(v, &start[0], &distance)) return v;
          dglSurfaceRefinePoint(search->surface, start, target, search->tolerance, uv, point);
          return uv[1];
        });
  }
  double distance;
  if (!revolution.turn(search->uv[1], &search->uv[0], &distance)) return false;
  search->uv[0] = dglWrapNear(search->uv[0], search->near[0], kTurn);
  if (length(revolution.radius) <= dglFindPoleReach(search->tolerance, search->point)) {
    search->flags |= DGL_FIND_U_UNDETERMINED;
  }
  const double period = dglSurfaceGetPeriod(search->surface, 1);
  if (period > 0) search->uv[1] = dglWrapNear(search->uv[1], search->near[1], period);
  return true;
}

bool dglProjectOnRuled(dglProjection* search) {
  const dglSurface* surface = search->surface;
  const auto* ruled = static_cast<const dglSurfaceRuled*>(surface->data);
  if (!ruled->curve1 || !ruled->curve2) return false;
  search->rough = true;
  if (search->guided) {
    std::copy_n(search->near, 2, search->uv);
    return true;
  }
  // Computes a sample for the search along u of a ruled surface: the distance of the target from
  // the surface's straight line at `u`. Sets `v` to the nearest place on that line within the
  // surface's range.
  const auto take = [&](double u, double* v) {
    const double start[2] = {u, 0}, end[2] = {u, 1};
    double a[3] = {}, b[3] = {};
    if (dglSurfaceGetPoint(surface, start, a) || dglSurfaceGetPoint(surface, end, b)) {
      return dglSearchSample{kInfinity, a, b};
    }
    const dmdVector way = dmdVector(b) - a;
    const double size = squaredLength(way);
    *v = size > 0 ? dot(search->point - a, way) / size : 0;
    *v = std::clamp(*v, surface->rangeV[0], surface->rangeV[1]);
    return dglSearchSample{length(dmdVector(a) + *v * way - search->point), a, b};
  };
  double target[3], v = 0;
  search->point.store(target);
  search->uv[0] = dglSearchRange(
      surface->rangeU,
      std::max(dglCurveCountSamples(ruled->curve1), dglCurveCountSamples(ruled->curve2)),
      dglFindPrecision(search->tolerance, search->point), [&](double u) { return take(u, &v); },
      [&](double u) {
        double start[2] = {u, 0}, uv[2], point[3];
        take(u, &start[1]);
        return dglSurfaceRefinePoint(surface, start, target, search->tolerance, uv, point) < 0
                   ? u
                   : uv[0];
      });
  return take(search->uv[0], &search->uv[1]).distance < kInfinity;
}

namespace {

struct NurbRanges {
  bool closed[2];
  double knots[2][2];

  explicit NurbRanges(const dnrbSurface* nurb)
      : closed{(nurb->shape & DNRB_CLOSED_U) != 0, (nurb->shape & DNRB_CLOSED_V) != 0} {
    dnrbSurfaceGetRange(nurb, knots[0], knots[1]);
  }
  void wrap(const double uv[2], double wrapped[2]) const {
    for (int i = 0; i < 2; i++) {
      const double middle = 0.5 * (knots[i][0] + knots[i][1]);
      wrapped[i] = closed[i] ? dglWrapNear(uv[i], middle, span(knots[i])) : uv[i];
    }
  }
};

}  // namespace

bool dglNurbMayComeNearer(const dglSurface* surface, const dmdVector& point, const double uv[2],
                          double distance) {
  auto* nurb = static_cast<dnrbSurface*>(surface->data);
  double target[3], known[2];
  point.store(target);
  NurbRanges(nurb).wrap(uv, known);
  return dnrbSurfaceMayComeNearer(nurb, target, known, distance);
}

bool dglProjectOnNurb(dglProjection* search) {
  auto* nurb = static_cast<dnrbSurface*>(search->surface->data);
  const double precision = dglFindPrecision(search->tolerance, search->point);
  const NurbRanges ranges(nurb);
  const bool* closed = ranges.closed;
  const auto& knots = ranges.knots;
  double start[2], target[3], found[3], found2[3];
  search->point.store(target);
  ranges.wrap(search->near, start);
  double *uv = search->uv, *uv2 = search->uv2;
  int32_t flags = dnrbSurfaceFindPoint(nurb, precision, search->guided ? start : nullptr, target,
                                       uv, found, uv2, found2);
  constexpr int32_t kUndetermined = DGL_FIND_U_UNDETERMINED | DGL_FIND_V_UNDETERMINED;
  if (!(flags & kUndetermined)) {
    flags |= dnrbSurfaceFindPoles(nurb, found, dglFindPoleReach(search->tolerance, search->point));
  }
  search->flags = flags & (DGL_FIND_SECOND | kUndetermined);

  // The search doesn't cross a seam, the line where a closed surface meets itself, but the nearest
  // place may lie just beyond it. So a result next to a seam is marked as `rough`, and the caller
  // improves it.
  for (int i = 0; i < 2; i++) {
    if (!closed[i]) continue;
    const double period = span(knots[i]), reach = kAtSeam * period;
    const bool atSeam = uv[i] - knots[i][0] < reach || knots[i][1] - uv[i] < reach;
    if (atSeam) search->rough = true;
    if (search->flags & DGL_FIND_SECOND &&
        std::fabs(std::remainder(uv[i] - uv2[i], period)) < reach &&
        std::fabs(uv[1 - i] - uv2[1 - i]) < kAtSeam * span(knots[1 - i])) {
      search->flags &= ~DGL_FIND_SECOND;  // the same place from both sides
    }
    uv[i] = dglWrapNear(uv[i], search->near[i], period);
    uv2[i] = dglWrapNear(uv2[i], search->near[i], period);
  }
  return true;
}
