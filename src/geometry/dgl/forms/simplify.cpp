#include "geometry/dgl/forms/simplify.h"

#include <algorithm>
#include <cmath>
#include <numbers>

#include "geometry/dgl/curve.h"
#include "geometry/dgl/curve_eval.h"
#include "geometry/dgl/search/find.h"
#include "geometry/dgl/settings.h"
#include "geometry/dgl/surface.h"
#include "geometry/dgl/surface_eval.h"
#include "geometry/dmd/vector.h"

namespace {

// Two directions count as parallel when the sine of their angle is at most this. That only decides
// whether to try a simpler surface, such as a sphere, in place of the old one. `finish` then
// compares the two and rejects the new one if it differs.
constexpr double kParallel = 1e-6;

bool areParallel(const dmdVector& a, const dmdVector& b) {
  return length(cross(a, b)) <= kParallel * length(a) * length(b);
}

bool areAcross(const dmdVector& a, const dmdVector& b) {
  return std::fabs(dot(a, b)) <= kParallel * length(a) * length(b);
}

// The circle or ellipse of an exact curve, as centre + cos t * x + sin t * y. t rises in the
// direction in which the curve runs, also for a curve that is marked as backward.
struct Circle {
  dmdVector centre;
  dmdVector x;
  dmdVector y;

  explicit Circle(const dglCurve* curve) {
    const auto* e = static_cast<const dglCurveEllipse*>(curve->data);
    centre = e->point;
    x = e->axisX;
    y = e->axisY;
    if (dglCurveIsForward(curve)) return;
    const double sum = curve->range[0] + curve->range[1], c = std::cos(sum), s = std::sin(sum);
    const dmdVector turned = c * x + s * y;
    y = s * x - c * y;
    x = turned;
  }
  bool isRound() const {
    return areAcross(x, y) && std::fabs(length(x) - length(y)) <= kParallel * length(x);
  }
};

// The straight line of an exact curve, as point + t * direction. t rises in the direction in which
// the curve runs, also for a curve that is marked as backward.
struct Line {
  dmdVector point;
  dmdVector direction;

  explicit Line(const dglCurve* curve) {
    const auto* line = static_cast<const dglCurveLine*>(curve->data);
    point = line->point;
    direction = line->direction;
    if (dglCurveIsForward(curve)) return;
    point = point + (curve->range[0] + curve->range[1]) * direction;
    direction = -1 * direction;
  }
};

// Converts a vector to a plain array, as the functions that create surfaces expect it.
struct Triple {
  double p[3];
  Triple(const dmdVector& v) { v.store(p); }
  operator const double*() const { return p; }
};

// Completes a new surface that is to replace `source`. Gives it the ranges u0 to u1 and v0 to v1,
// the direction of the normals of `source`, and its offset, the constant distance by which a
// surface is moved along its normals. Releases the new surface and returns null when its points
// aren't those of `source`.
dglSurface* finish(const dglSurface* source, dglSurface* result, double u0, double u1, double v0,
                   double v1) {
  constexpr double kSame = 1e-9;  // relative to the size; far less than any tolerance
  double u[2] = {std::min(u0, u1), std::max(u0, u1)}, v[2] = {std::min(v0, v1), std::max(v0, v1)};
  dglSurfaceSetRange(result, u, v);

  dglSurface base = *source;
  base.flags &= ~DGL_SURFACE_OFFSET;
  dmdVector first;
  double size = 0;
  bool fits = true, turned = false;
  // Compare both surfaces at nine points. Eight of them are on the border. The ninth is near the
  // middle of the surface, where normals are reliable.
  for (int i = 0; i < 9 && fits; i++) {
    const double shares[3] = {0, 1, 0.45};
    const double a = shares[i % 3], b = shares[i / 3];
    const double uv[2] = {(1 - a) * source->rangeU[0] + a * source->rangeU[1],
                          (1 - b) * source->rangeV[0] + b * source->rangeV[1]};
    double point[3], foot[3], place[2], normal[3], newNormal[3];
    fits = dglSurfaceGetPoint(&base, uv, point) == 0 &&
           dglSurfaceFindPoint(result, nullptr, point, kNoLimit, place, foot, nullptr, nullptr) > 0;
    if (!fits) break;
    if (i == 0) first = point;
    size = std::max(size, length(first - point));
    fits = length(dmdVector(foot) - point) <= kSame * (size + length(first));
    if (i < 8 || !fits) continue;
    fits = dglSurfaceGetNormal(&base, uv, normal) == 0 &&
           dglSurfaceGetNormal(result, place, newNormal) == 0;
    turned = dot(normal, newNormal) < 0;
  }
  if (!fits) {
    dglSurfaceRelease(result);
    return nullptr;
  }
  if (dglSurfaceIsForward(source) == turned) dglSurfaceFlipSense(result);
  if (source->flags & DGL_SURFACE_OFFSET) {
    dglSurfaceSetOffset(result, turned ? -source->offset : source->offset);
  }
  return result;
}

dglSurface* finish(const dglSurface* source, dglSurface* result) {
  return finish(source, result, source->rangeU[0], source->rangeU[1], source->rangeV[0],
                source->rangeV[1]);
}

// ---- Surfaces of revolution

dglSurface* fromTurnedCircle(const dglSurface* surface, const Circle& circle) {
  const auto* revolve = static_cast<const dglSurfaceRevolve*>(surface->data);
  const dmdVector axis = revolve->axis, normal = cross(circle.x, circle.y);
  const dmdVector way = circle.centre - revolve->point;
  const dmdVector foot = dmdVector(revolve->point) + dot(way, axis) * axis;
  const dmdVector out = circle.centre - foot;
  const double radius = length(circle.x), distance = length(out);
  const double *u = surface->rangeU, *v = surface->rangeV;
  if (!circle.isRound() || !areAcross(axis, normal)) return nullptr;

  if (distance <= 1e-7 * radius) {
    // The profile, which turns round the axis, is an arc whose centre lies on the axis. This gives
    // a sphere, and angles along the arc become its latitudes. They are measured from the direction
    // that is normal to the axis in the plane of the profile.
    dmdVector x = unit(cross(axis, normal));
    double start = std::atan2(dot(circle.x, axis), dot(circle.x, x)), sign = 1;
    // If the part of the profile that the surface uses lies on the other side of the axis than `x`,
    // measure its angles from the opposite direction.
    if (std::cos(start + 0.5 * (v[0] + v[1])) < 0) {
      x = -1 * x;
      start = std::numbers::pi - start;
      sign = -1;
    }
    const double middle = start + 0.5 * sign * (v[0] + v[1]);
    start -= 2 * std::numbers::pi * std::floor(middle / (2 * std::numbers::pi) + 0.5);
    dglSurface* sphere =
        dglSurfaceCreateSphere(Triple(circle.centre), Triple(x), nullptr, Triple(axis), radius);
    return finish(surface, sphere, u[0], u[1], start + sign * v[0], start + sign * v[1]);
  }
  const dmdVector x = unit(out);
  const double sign = dot(cross(x, axis), normal) < 0 ? -1 : 1;
  const double start = std::atan2(dot(circle.x, axis), dot(circle.x, x));
  dglSurface* torus = dglSurfaceCreateTorus(Triple(foot), Triple(x), nullptr, Triple(axis),
                                            distance, Triple(x), Triple(axis), nullptr, radius);
  return finish(surface, torus, u[0], u[1], start + sign * v[0], start + sign * v[1]);
}

dglSurface* fromTurnedLine(const dglSurface* surface, const Line& line) {
  const auto* revolve = static_cast<const dglSurfaceRevolve*>(surface->data);
  const dmdVector axis = revolve->axis, way = line.point - revolve->point;
  const double rise = dot(line.direction, axis);
  const dmdVector foot = dmdVector(revolve->point) + dot(way, axis) * axis;
  const dmdVector out = line.point - foot, outwards = line.direction - rise * axis;
  if (revolve->leavesPlane || std::fabs(rise) < kParallel * length(line.direction)) return nullptr;

  const double radius = length(out);
  if (length(outwards) <= 1e-10 * std::fabs(rise)) {
    if (radius == 0) return nullptr;
    return finish(surface, dglSurfaceCreateCylinder(Triple(foot), Triple(out), nullptr,
                                                    Triple(axis), 1, rise));
  }
  const dmdVector x = unit(radius > 0 ? out : outwards);
  return finish(surface, dglSurfaceCreateCone(Triple(foot), Triple(x), nullptr, Triple(axis), 1,
                                              rise, radius, radius + dot(x, outwards)));
}

// ---- Ruled surfaces

dglSurface* fromCircles(const dglSurface* surface, const dglCurve* curve1, const dglCurve* curve2) {
  const Circle a(curve1), b(curve2);
  const dmdVector way = b.centre - a.centre, normal = cross(a.x, a.y);
  if (!a.isRound() || !b.isRound() || !(length(way) > 0) || !areParallel(way, normal))
    return nullptr;
  const double radius1 = length(a.x), radius2 = length(b.x);
  const bool same = std::fabs(radius1 / radius2 - 1) < 1e-9;
  dglSurface* result =
      same ? dglSurfaceCreateCylinder(Triple(a.centre), Triple(a.x), nullptr, Triple(way), 1, 1)
           : dglSurfaceCreateCone(Triple(a.centre), Triple(unit(a.x)), nullptr, Triple(way), 1, 1,
                                  radius1, radius2);
  const double sign = dot(way, normal) < 0 ? -1 : 1;
  const double first = curve1->range[0], span = curve1->range[1] - first;
  return finish(surface, result, sign * (first + surface->rangeU[0] * span),
                sign * (first + surface->rangeU[1] * span), surface->rangeV[0], surface->rangeV[1]);
}

// Makes a plane from a ruled surface between two lines with the same length and direction. The
// parameters are unchanged.
dglSurface* fromLines(const dglSurface* surface, const dglCurve* curve1, const dglCurve* curve2) {
  double points[4][3];
  for (int i = 0; i < 4; i++) {
    const dglCurve* curve = i < 2 ? curve1 : curve2;
    if (dglCurveGetPoint(curve, curve->range[i % 2], points[i])) return nullptr;
  }
  const dmdVector x = dmdVector(points[1]) - points[0], x2 = dmdVector(points[3]) - points[2];
  const dmdVector y = dmdVector(points[2]) - points[0];
  if (length(x - x2) > kParallel * length(x) || areParallel(x, y)) return nullptr;
  return finish(surface, dglSurfaceCreatePlane(points[0], Triple(x), Triple(y), nullptr));
}

}  // namespace

dglSurface* dglSurfaceFromSurface(const dglSurface* surface) {
  switch (surface->type) {
    case DGL_SURFACE_EXTRUSION:
      return dglSurfaceFromExtrusion(surface);
    case DGL_SURFACE_REVOLVE:
      return dglSurfaceFromRevolve(surface);
    case DGL_SURFACE_RULED:
      return dglSurfaceFromRuled(surface);
  }
  return nullptr;
}

dglSurface* dglSurfaceFromExtrusion(const dglSurface* surface) {
  const auto* extrusion = static_cast<const dglSurfaceExtrusion*>(surface->data);
  const dglCurve* curve = extrusion->curve;
  const dmdVector direction = extrusion->direction;
  const double *u = surface->rangeU, *v = surface->rangeV;
  if (curve && curve->type == DGL_CURVE_CIRCLE) {
    const Circle circle(curve);
    const dmdVector normal = cross(circle.x, circle.y);
    if (!circle.isRound() || !areParallel(direction, normal)) return nullptr;
    const double sign = dot(direction, normal) < 0 ? -1 : 1;
    dglSurface* cylinder = dglSurfaceCreateCylinder(
        Triple(circle.centre), Triple(circle.x), Triple(circle.y), Triple(sign * direction), 1, 1);
    return finish(surface, cylinder, u[0], u[1], sign * v[0], sign * v[1]);
  }
  if (curve && curve->type == DGL_CURVE_LINE) {
    const Line line(curve);
    if (!areAcross(line.direction, direction)) return nullptr;
    return finish(surface, dglSurfaceCreatePlane(Triple(line.point), Triple(line.direction),
                                                 Triple(direction), nullptr));
  }
  return nullptr;
}

dglSurface* dglSurfaceFromRevolve(const dglSurface* surface) {
  const dglCurve* profile = static_cast<const dglSurfaceRevolve*>(surface->data)->curve;
  if (profile && profile->type == DGL_CURVE_CIRCLE) {
    return fromTurnedCircle(surface, Circle(profile));
  }
  if (profile && profile->type == DGL_CURVE_LINE) return fromTurnedLine(surface, Line(profile));
  return nullptr;
}

dglSurface* dglSurfaceFromRuled(const dglSurface* surface) {
  const auto* ruled = static_cast<const dglSurfaceRuled*>(surface->data);
  const dglCurve *a = ruled->curve1, *b = ruled->curve2;
  if (!a || !b || a->type != b->type) return nullptr;
  if (a->type == DGL_CURVE_CIRCLE) return fromCircles(surface, a, b);
  return a->type == DGL_CURVE_LINE ? fromLines(surface, a, b) : nullptr;
}
