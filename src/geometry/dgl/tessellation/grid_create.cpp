// Creates the lattice, the lines of constant u and v by which a face is cut, for each kind of
// surface. Its lines are at the values of u and v at which a polyline along the surface's most
// curved line in that direction has its corners.

#include <algorithm>
#include <cmath>
#include <numbers>
#include <vector>

#include "foundation/dpg/error.h"
#include "geometry/dgl/curve.h"
#include "geometry/dgl/curve_eval.h"
#include "geometry/dgl/surface.h"
#include "geometry/dgl/surface_eval.h"
#include "geometry/dgl/tessellation/curve_tess.h"
#include "geometry/dgl/tessellation/grid.h"
#include "geometry/dgl/tessellation/trim.h"
#include "geometry/dmd/vector.h"

namespace {

using Values = std::vector<double>;

constexpr double kHalfTurn = std::numbers::pi;

// The values of u or v at which the surface is cut into squares: the corners of a polyline along
// the surface. `height` is how far the surface is away from the polyline.
struct Lines {
  Values values;
  double height = 0;
};

// Finds the parameters at which a polyline along a range of a curve has its corners. False after a
// reported error.
bool dglGridCurveParameters(const dglCurve* curve, const double range[2], const dglSettings& limits,
                            Lines* lines, std::vector<dmdVector>* points = nullptr) {
  dglCurve part = *curve;  // leaves the range of the original unchanged
  dglCurveCalculateInfo(&part, range);
  dglCTessContext tessellation = {limits};
  tessellation.curve = &part;
  tessellation.sense = 1;
  const bool converted = dglCTessConvert(&tessellation) == 0;
  *lines = {};
  if (converted) {
    dglCTessMerge(&tessellation);
    for (const dglCTessPoint* p = tessellation.head; p; p = p->next) {
      lines->values.push_back(p->t);
      lines->height = std::max(lines->height, p->height);
      if (points) points->push_back(p->point);
    }
    if (lines->values.size() == 1) lines->values.push_back(range[1]);
  }
  dglCTessClear(&tessellation);
  return converted && lines->values.size() >= 2;
}

// Finds the angles at which a polyline along an arc of a circle or ellipse has its corners. The
// half axes of the ellipse are `axisX` and `axisY`, multiplied by `factor`. `range` is in radians.
// The surface is cut at these angles. An edge of the face that runs along this arc gets the same
// corners, so they lie on the cuts.
bool arcLines(const double axisX[3], const double axisY[3], double factor, const double range[2],
              const dglSettings& limits, Lines* lines) {
  constexpr double kOrigin[3] = {0, 0, 0};
  dglCurve* arc = dglCurveCreateCircle(kOrigin, axisX, axisY, nullptr, factor);
  const bool found = arc && dglGridCurveParameters(arc, range, limits, lines);
  dglCurveRelease(arc);
  return found;
}

// An arc of a circle that is divided into equal steps.
struct Arc {
  double radius;
  const double* range;

  double span() const { return std::fabs(range[1] - range[0]); }
  double height(int64_t steps) const { return radius * (1 - std::cos(0.5 * span() / steps)); }

  // Returns into how many equal steps the arc has to be divided, so that the straight lines between
  // their ends are at most `chordHeight` away from the arc and turn by at most 2 * `maxAngle` (in
  // radians) from one to the next.
  int64_t countSteps(double chordHeight, double maxAngle) const {
    constexpr double kMost = kMostGridSquares;
    constexpr double kRounding = 1e-9;  // rounding errors don't add a step
    // A polyline along a whole circle gets at least four corners, even if the job's limits for
    // triangles would allow fewer.
    double step = std::min(2 * maxAngle, 0.5 * kHalfTurn);
    if (chordHeight < radius) step = std::min(step, 2 * std::acos(1 - chordHeight / radius));
    return static_cast<int64_t>(std::clamp(std::ceil(span() / step - kRounding), 1.0, kMost));
  }

  Values lines(int64_t steps) const {
    Values values;
    for (int64_t i = 0; i < steps; i++) {
      values.push_back(range[0] + i * (range[1] - range[0]) / steps);
    }
    values.push_back(range[1]);
    return values;
  }
};

// Chooses the lines that divide a surface into squares, if the surface is curved in both
// directions, as a sphere is. In the middle of a square, the surface's distances from the chords in
// both directions add up. So each direction gets half of the distance that the job allows, which
// gives the fewest squares. False when the squares can't be created.
bool createCurved(dglTrimContext* context, const Arc& u, const Arc& v) {
  const double limit = context->limits.maxChordHeight, angle = context->limits.maxEdgeAngle;
  const double heightV = v.height(v.countSteps(0.5 * limit, angle));
  const int64_t stepsU = u.countSteps(limit - heightV, angle);
  const int64_t stepsV = v.countSteps(limit - u.height(stepsU), angle);
  return dglGridCreateLattice(context, u.lines(stepsU), v.lines(stepsV)) == 0;
}

// Whether a range contains `value`, or `value` plus or minus whole turns.
bool containsAngle(const double range[2], double value) {
  const double turn = 2 * kHalfTurn;
  return value + turn * std::ceil((range[0] - value) / turn) <= range[1];
}

Values ends(const double range[2]) { return {range[0], range[1]}; }

// A surface can have an offset, a constant distance by which it is moved along its normals. Returns
// by which factor this can enlarge the given radius of the surface.
double offsetFactor(const dglSurface* surface, double radius) {
  return surface->flags & DGL_SURFACE_OFFSET ? 1 + std::fabs(surface->offset) / radius : 1;
}

bool createCylinder(dglTrimContext* context) {
  const dglSurface* surface = context->surface;
  const auto* frame = static_cast<const dglSurfaceFrame*>(surface->data);
  const double factor = offsetFactor(surface, length(dmdVector(frame->axisX)));
  Lines u;
  if (!arcLines(frame->axisX, frame->axisY, factor, surface->rangeU, context->limits, &u)) {
    return false;
  }
  return dglGridCreateLattice(context, u.values, ends(surface->rangeV)) == 0;
}

bool createCone(dglTrimContext* context) {
  const dglSurface* surface = context->surface;
  const auto* cone = static_cast<const dglSurfaceCone*>(surface->data);
  const double* range = surface->rangeV;
  const double largest = std::max(std::fabs(cone->slope * range[0] + cone->scaleZ),
                                  std::fabs(cone->slope * range[1] + cone->scaleZ));
  const double radius = largest * length(dmdVector(cone->frame.axisX));
  Lines u;
  if (!arcLines(cone->frame.axisX, cone->frame.axisY, largest * offsetFactor(surface, radius),
                surface->rangeU, context->limits, &u)) {
    return false;
  }
  Values v = ends(range);
  if (range[0] < cone->apexV && cone->apexV < range[1]) v.insert(v.begin() + 1, cone->apexV);
  return dglGridCreateLattice(context, u.values, v) == 0;
}

bool createExtrusion(dglTrimContext* context) {
  const dglSurface* surface = context->surface;
  const auto* extrusion = static_cast<const dglSurfaceExtrusion*>(surface->data);
  Lines u;
  if (!dglGridCurveParameters(extrusion->curve, surface->rangeU, context->limits, &u)) return false;
  return dglGridCreateLattice(context, u.values, ends(surface->rangeV)) == 0;
}

bool createSphere(dglTrimContext* context) {
  const dglSurface* surface = context->surface;
  const auto* frame = static_cast<const dglSurfaceFrame*>(surface->data);
  const double* range = surface->rangeV;
  const double factor = offsetFactor(surface, length(dmdVector(frame->axisX)));
  const bool hasEquator = containsAngle(range, 0) || containsAngle(range, kHalfTurn);
  const double widest =
      hasEquator ? 1 : std::max(std::fabs(std::cos(range[0])), std::fabs(std::cos(range[1])));
  const double radius = factor * length(dmdVector(frame->axisX));
  return createCurved(context, {widest * radius, surface->rangeU}, {radius, range});
}

bool createTorus(dglTrimContext* context) {
  const dglSurface* surface = context->surface;
  const auto* torus = static_cast<const dglSurfaceTorus*>(surface->data);
  const double* range = surface->rangeV;
  const double major =
      std::max(length(dmdVector(torus->majorAxisX)), length(dmdVector(torus->majorAxisY)));
  const double minor = length(dmdVector(torus->minorAxisX));
  const double factor = offsetFactor(surface, minor);

  // A torus is a tube that is bent round an axis. Find its largest circle round the axis. It lies
  // at an end of the range, or where the tube is farthest out or in.
  const double outX = dot(torus->minorAxisX, torus->unitMajorAxisX);
  const double outY = dot(torus->minorAxisY, torus->unitMajorAxisX);
  const double farthest = std::atan2(outY, outX), reach = std::hypot(outX, outY);
  const auto radiusAt = [&](double v) {
    return std::fabs(major + factor * reach * std::cos(v - farthest));
  };
  double widest = std::max(radiusAt(range[0]), radiusAt(range[1]));
  for (double v : {farthest, farthest + kHalfTurn}) {
    if (containsAngle(range, v)) widest = std::max(widest, radiusAt(v));
  }
  return createCurved(context, {widest, surface->rangeU}, {factor * minor, range});
}

// Returns the largest distance of the points from the axis.
double largestRadius(const dglSurfaceRevolve* revolve, const std::vector<dmdVector>& points) {
  double largest = 0;
  for (const dmdVector& point : points) {
    largest = std::max(largest, length(cross(revolve->axis, point - dmdVector(revolve->point))));
  }
  return largest;
}

// Returns the parameters at which the profile of a surface of revolution crosses the axis. `v` are
// the parameters at its corners.
Values findAxisCrossings(const dglSurfaceRevolve* revolve, const Values& v) {
  const dmdVector outwards = cross(revolve->planeNormal, revolve->axis);
  const auto side = [&](double t) {
    double point[3];
    if (dglCurveGetPoint(revolve->curve, t, point)) return 0.0;
    return dot(dmdVector(point) - dmdVector(revolve->point), outwards);
  };
  Values crossings;
  for (size_t i = 1; i < v.size(); i++) {
    double low = v[i - 1], high = v[i];
    const double before = side(low);
    if (before * side(high) >= 0) continue;
    constexpr int kHalvings = 60;  // a double has 53 binary digits
    for (int step = 0; step < kHalvings; step++) {
      const double middle = 0.5 * (low + high);
      (before * side(middle) > 0 ? low : high) = middle;
    }
    crossings.push_back(high);
  }
  return crossings;
}

bool createRevolve(dglTrimContext* context) {
  const dglSurface* surface = context->surface;
  const auto* revolve = static_cast<const dglSurfaceRevolve*>(surface->data);
  Lines profile;
  std::vector<dmdVector> points;
  const dglSettings& limits = context->limits;
  dglSettings half = limits;
  half.maxChordHeight *= 0.5;
  if (!dglGridCurveParameters(revolve->curve, surface->rangeV, half, &profile, &points)) {
    return false;
  }
  const double radius = largestRadius(revolve, points);
  if (!(radius > 0)) {
    dpgError(9031, 2, "Largest radius calc. failed in dglGridCreateRevolveLattice\n");
    return false;
  }
  const double factor = radius * offsetFactor(surface, radius);
  constexpr double kX[3] = {1, 0, 0}, kY[3] = {0, 1, 0};
  Lines u;
  if (profile.values.size() > 2) {
    const Arc arc = {factor, surface->rangeU};
    u.values =
        arc.lines(arc.countSteps(limits.maxChordHeight - profile.height, limits.maxEdgeAngle));
  } else if (!arcLines(kX, kY, factor, surface->rangeU, limits, &u)) {
    return false;
  }
  // A surface of revolution arises when a profile curve turns round an axis. Where the profile
  // crosses the axis, a square that reaches across would look like a bow tie, so the lattice gets a
  // line there.
  if (revolve->crossesPlane && !revolve->leavesPlane) {
    const Values crossings = findAxisCrossings(revolve, profile.values);
    profile.values.insert(profile.values.end(), crossings.begin(), crossings.end());
    std::sort(profile.values.begin(), profile.values.end());
  }
  return dglGridCreateLattice(context, u.values, profile.values) == 0;
}

// A ruled surface connects two curves. Finds the corners that a polyline along one of them, `rail`,
// needs, and adds their relative positions on the curve, from 0 to 1, to `u`. False when that
// fails.
bool addRail(const dglCurve* rail, const double rangeU[2], const dglSettings& limits, Values* u) {
  const double start = rail->range[0], span = rail->range[1] - start;
  const double range[2] = {start + rangeU[0] * span, start + rangeU[1] * span};
  Lines lines;
  if (!dglGridCurveParameters(rail, range, limits, &lines)) return false;
  for (double t : lines.values) u->push_back(span != 0 ? (t - start) / span : 0);
  return true;
}

// Divides a ruled surface into squares. When the two curves that it connects turn relative to each
// other, the squares between them are twisted, and the two triangles of a square are up to a
// quarter of its twist away from the surface. Cuts divide the twist by their number, so there are
// as many as are needed to stay within the distance that the job allows. False when that fails.
bool createRuled(dglTrimContext* context) {
  dglSurface* surface = context->surface;
  const auto* ruled = static_cast<const dglSurfaceRuled*>(surface->data);
  const double *rangeU = surface->rangeU, *rangeV = surface->rangeV;
  Values u = ends(rangeU);
  const dglSettings& limits = context->limits;
  if (!addRail(ruled->curve1, rangeU, limits, &u) || !addRail(ruled->curve2, rangeU, limits, &u)) {
    return false;
  }
  for (double& value : u) value = std::clamp(value, rangeU[0], rangeU[1]);
  std::sort(u.begin(), u.end());
  u.erase(std::unique(u.begin(), u.end()), u.end());

  const auto across = [&](double at) {
    const double low[2] = {at, rangeV[0]}, high[2] = {at, rangeV[1]};
    double a[3] = {}, b[3] = {};
    const bool found =
        dglSurfaceGetPoint(surface, low, a) == 0 && dglSurfaceGetPoint(surface, high, b) == 0;
    return found ? dmdVector(b) - dmdVector(a) : dmdVector(0, 0, 0);
  };
  constexpr double kMostCuts = 1000;  // in each direction, which gives about kMostGridSquares
  const auto countCuts = [&](double value) { return std::clamp(std::ceil(value), 1.0, kMostCuts); };
  Values twists;
  for (size_t i = 1; i < u.size(); i++) {
    twists.push_back(length(across(u[i]) - across(u[i - 1])) / (4 * limits.maxChordHeight));
  }
  const double rows =
      countCuts(std::sqrt(twists.empty() ? 0 : *std::max_element(twists.begin(), twists.end())));
  Values fineU = {rangeU[0]}, v;
  for (size_t i = 1; i < u.size(); i++) {
    const double columns = countCuts(twists[i - 1] / rows);
    for (double k = 1; k < columns; k++) {
      fineU.push_back(u[i - 1] + k / columns * (u[i] - u[i - 1]));
    }
    fineU.push_back(u[i]);
  }
  for (double k = 0; k < rows; k++) v.push_back(rangeV[0] + k / rows * (rangeV[1] - rangeV[0]));
  v.push_back(rangeV[1]);
  return dglGridCreateLattice(context, fineU, v) == 0;
}

}  // namespace

bool dglGridCreate(dglTrimContext* context) {
  const dglSurface* surface = context->surface;
  switch (surface->type) {
    case DGL_SURFACE_CONE:
      return createCone(context);
    case DGL_SURFACE_CYLINDER:
      return createCylinder(context);
    case DGL_SURFACE_EXTRUSION:
      return createExtrusion(context);
    case DGL_SURFACE_REVOLVE:
      return createRevolve(context);
    case DGL_SURFACE_RULED:
      return createRuled(context);
    case DGL_SURFACE_SPHERE:
      return createSphere(context);
    case DGL_SURFACE_TORUS:
      return createTorus(context);
  }
  if (dglGridCreateLattice(context, ends(surface->rangeU), ends(surface->rangeV))) return false;
  if (surface->type == DGL_SURFACE_NURB) dglGridRefineNurbLattice(context);
  return true;
}
