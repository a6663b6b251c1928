#include "geometry/dgl/surface_eval.h"

#include <cmath>

#include "foundation/dpg/error.h"
#include "geometry/dgl/curve.h"
#include "geometry/dgl/curve_eval.h"
#include "geometry/dgl/init.h"
#include "geometry/dgl/period.h"
#include "geometry/dgl/surface.h"
#include "geometry/dmd/vector.h"
#include "geometry/dnrb/surface.h"
#include "geometry/dnrb/surface_eval.h"

namespace {

// Rotates `v` about the unit vector `axis` by `angle` in radians, counter-clockwise when `axis`
// points towards the viewer.
dmdVector rotate(const dmdVector& v, const dmdVector& axis, double angle) {
  const double c = std::cos(angle), s = std::sin(angle);
  return c * v + s * cross(axis, v) + (1 - c) * dot(axis, v) * axis;
}

double middleOf(const double range[2]) { return 0.5 * (range[0] + range[1]); }

bool isThere(const dglCurve* curve) {
  if (!curve) dpgError(DGL_ERROR_GEOMETRY, 2, "A surface lacks the curve that it is made of\n");
  return curve;
}

// Returns a parameter u or v, moved by whole periods into the range of its knots if the surface is
// `closed` in this direction. Otherwise returns `t` itself.
double wrapParameter(double t, const dnrbKnotVector* knots, bool closed) {
  return closed ? dglWrapBetween(t, knots->knots[0], knots->knots[knots->knotCount - 1]) : t;
}

// Moves `t` by whole periods into the range of a closed curve, since not every kind of curve does
// so itself.
double wrapParameter(double t, const dglCurve* curve) {
  const double first = curve->range[0], last = curve->range[1], period = last - first;
  if (!(curve->flags & DGL_CURVE_CLOSED) || (t >= first && t <= last)) return t;
  return t - period * std::floor((t - first) / period);
}

void wrapParameters(const dnrbSurface* nurb, const double uv[2], double wrapped[2]) {
  wrapped[0] = wrapParameter(uv[0], nurb->knotsU, nurb->shape & DNRB_CLOSED_U);
  wrapped[1] = wrapParameter(uv[1], nurb->knotsV, nurb->shape & DNRB_CLOSED_V);
}

// A ruled surface connects two curves by straight lines. This struct has the two ends of the line
// at `u`, and their derivatives by u. find() computes them, or returns false after it has reported
// an error.
struct Ruling {
  dmdVector point[2];
  dmdVector derivative[2];

  bool find(const dglSurfaceRuled* ruled, double u, bool withDerivatives) {
    const dglCurve* const curves[2] = {ruled->curve1, ruled->curve2};
    for (int i = 0; i < 2; i++) {
      if (!isThere(curves[i])) return false;
      const double *range = curves[i]->range, span = range[1] - range[0];
      const double t = wrapParameter(range[0] + u * span, curves[i]);
      double value[3];
      if (dglCurveGetPoint(curves[i], t, value)) return false;
      point[i] = value;
      if (!withDerivatives) continue;
      if (!dglCurveGetDerivative(curves[i], t, value)) return false;
      derivative[i] = span * dmdVector(value);
    }
    return true;
  }
};

// Returns the vector from the centre of a torus's tube to the surface at `v`, for u = 0.
dmdVector tubeRadius(const dglSurfaceTorus* torus, double v) {
  return std::cos(v) * dmdVector(torus->minorAxisX) + std::sin(v) * dmdVector(torus->minorAxisY);
}

dmdVector torusPoint(const dglSurfaceTorus* torus, double u, double v) {
  const dmdVector x = torus->majorAxisX, y = torus->majorAxisY, z = torus->majorAxisZ;
  const dmdVector radius = tubeRadius(torus, v);
  const double outwards = dot(radius, torus->unitMajorAxisX);
  const double c = std::cos(u), s = std::sin(u), lengthX = length(x), lengthY = length(y);
  // Distance between the centre of the torus and the centre of the tube.
  const double reach = std::hypot(lengthX * c, lengthY * s);
  const dmdVector along = c / lengthX * dmdVector(torus->unitMajorAxisX) +
                          s / lengthY * dmdVector(torus->unitMajorAxisY);
  return dmdVector(torus->point) + c * x + s * y + outwards * reach * along + dot(radius, z) * z;
}

// Computes a point of the surface without the surface's offset, a constant distance by which it is
// moved along its normals. False after a reported error.
bool getPoint(const dglSurface* surface, const double uv[2], dmdVector* point) {
  const double u = uv[0], v = uv[1];
  switch (surface->type) {
    case DGL_SURFACE_CONE: {
      const auto* cone = static_cast<const dglSurfaceCone*>(surface->data);
      const dmdVector x = cone->frame.axisX, y = cone->frame.axisY, z = cone->frame.axisZ;
      const double scale = cone->scaleZ + cone->slope * v;
      *point = dmdVector(cone->frame.point) + scale * (std::cos(u) * x + std::sin(u) * y) + v * z;
      return true;
    }
    case DGL_SURFACE_CYLINDER: {
      const auto* frame = static_cast<const dglSurfaceFrame*>(surface->data);
      const dmdVector x = frame->axisX, y = frame->axisY, z = frame->axisZ;
      *point = dmdVector(frame->point) + std::cos(u) * x + std::sin(u) * y + v * z;
      return true;
    }
    case DGL_SURFACE_EXTRUSION: {
      const auto* extrusion = static_cast<const dglSurfaceExtrusion*>(surface->data);
      double onCurve[3];
      if (!isThere(extrusion->curve)) return false;
      const double t = wrapParameter(u, extrusion->curve);
      if (dglCurveGetPoint(extrusion->curve, t, onCurve)) return false;
      *point = dmdVector(onCurve) + v * dmdVector(extrusion->direction);
      return true;
    }
    case DGL_SURFACE_NURB: {
      const auto* nurb = static_cast<const dnrbSurface*>(surface->data);
      double wrapped[2], value[3];
      wrapParameters(nurb, uv, wrapped);
      dnrbSurfaceGetPoint(nurb, wrapped[0], wrapped[1], value);
      *point = value;
      return true;
    }
    case DGL_SURFACE_PLANE: {
      const auto* frame = static_cast<const dglSurfaceFrame*>(surface->data);
      *point = dmdVector(frame->point) + u * dmdVector(frame->axisX) + v * dmdVector(frame->axisY);
      return true;
    }
    case DGL_SURFACE_REVOLVE: {
      const auto* revolve = static_cast<const dglSurfaceRevolve*>(surface->data);
      double onProfile[3];
      if (!isThere(revolve->curve)) return false;
      const double t = wrapParameter(v, revolve->curve);
      if (dglCurveGetPoint(revolve->curve, t, onProfile)) return false;
      const dmdVector centre = revolve->point;
      *point = centre + rotate(dmdVector(onProfile) - centre, revolve->axis, u);
      return true;
    }
    case DGL_SURFACE_RULED: {
      Ruling ruling;
      if (!ruling.find(static_cast<const dglSurfaceRuled*>(surface->data), u, false)) return false;
      *point = (1 - v) * ruling.point[0] + v * ruling.point[1];
      return true;
    }
    case DGL_SURFACE_SPHERE: {
      const auto* frame = static_cast<const dglSurfaceFrame*>(surface->data);
      const dmdVector x = frame->axisX, y = frame->axisY, z = frame->axisZ;
      *point = dmdVector(frame->point) + std::cos(v) * (std::cos(u) * x + std::sin(u) * y) +
               std::sin(v) * z;
      return true;
    }
    case DGL_SURFACE_TORUS:
      *point = torusPoint(static_cast<const dglSurfaceTorus*>(surface->data), u, v);
      return true;
  }
  dpgError(9055, 2, "dglSurfaceGetPoint Bad type %d\n", surface->type);
  return false;
}

// ---- Normals
//
// The functions below compute normals. The vector (derivative by u) x (derivative by v) changes
// sides beyond the apex of a cone and the poles of a sphere, and where the tube of a torus or a
// profile has passed the axis. Exactly at such a place, the middle of the surface's range decides
// on the side.

// Distances within which a point counts as lying on an apex, a pole or the axis. A curve that ends
// there may miss it slightly, and the normal must not change sides for that. So points that really
// lie beyond, but nearer than this, get the normal of the wrong side.
constexpr double kAtApex = 1e-4;    // in v
constexpr double kAtPole = 0.0015;  // in radii, or five minutes of arc
constexpr double kAtAxis = 1e-6;    // relative to the distance in the middle of the range

dmdVector coneNormal(const dglSurfaceCone* cone, double u, double v, const double rangeV[2]) {
  const dmdVector x = cone->frame.axisX, y = cone->frame.axisY;
  const dmdVector radial = std::cos(u) * x + std::sin(u) * y;
  const dmdVector byU = -std::sin(u) * x + std::cos(u) * y;
  const dmdVector byV = cone->slope * radial + dmdVector(cone->frame.axisZ);
  const double place = std::fabs(v - cone->apexV) < kAtApex ? middleOf(rangeV) : v;
  const bool beyondApex =
      cone->slope > 0 ? place < cone->apexV : cone->slope < 0 && place > cone->apexV;
  return (beyondApex ? -1 : 1) * cross(byU, byV);
}

dmdVector sphereNormal(const dglSurfaceFrame* frame, double u, double v, const double rangeV[2]) {
  const dmdVector x = frame->axisX, y = frame->axisY, z = frame->axisZ;
  const double c = std::cos(v);
  const dmdVector radial = c * (std::cos(u) * x + std::sin(u) * y) + std::sin(v) * z;
  const double side = std::fabs(c) < kAtPole ? std::cos(middleOf(rangeV)) : c;
  return (side < 0 ? -1 : 1) * radial;
}

dmdVector torusNormal(const dglSurfaceTorus* torus, double u, double v, const double rangeV[2]) {
  dmdVector normal = unit(tubeRadius(torus, v));
  if (torus->axisCos <= 1) {
    // A torus is a tube that is bent round an axis. Returns the signed distance of the tube's
    // surface from this axis, in radii of the tube. It is negative where the tube reaches beyond
    // the axis.
    const auto distance = [&](const dmdVector& radius) {
      return dot(radius, torus->unitMajorAxisX) + std::fabs(torus->axisCos);
    };
    double side = distance(normal);
    if (std::fabs(side) < kAtPole) side = distance(unit(tubeRadius(torus, middleOf(rangeV))));
    if (side < 0) normal = -1 * normal;
  }
  return rotate(normal, torus->majorAxisZ, u);
}

// A surface of revolution arises when a profile curve turns round an axis. Returns the direction in
// which the profile's point at `v` moves then, as a vector as long as the point's distance from the
// axis. Zero when the profile has no such point.
dmdVector profileTurn(const dglSurfaceRevolve* revolve, double v) {
  double point[3];
  if (dglCurveGetPoint(revolve->curve, wrapParameter(v, revolve->curve), point)) return {0, 0, 0};
  return cross(revolve->axis, dmdVector(point) - dmdVector(revolve->point));
}

bool getRevolveNormal(const dglSurfaceRevolve* revolve, double u, double v, const double rangeV[2],
                      dmdVector* normal) {
  double tangent[3];
  if (!isThere(revolve->curve)) return false;
  if (dglCurveGetTangent(revolve->curve, wrapParameter(v, revolve->curve), tangent)) return false;
  dmdVector turn = revolve->planeNormal;
  if (revolve->leavesPlane) {
    turn = profileTurn(revolve, v);
  } else if (revolve->crossesPlane) {
    const double middle = dot(profileTurn(revolve, middleOf(rangeV)), turn);
    double side = dot(profileTurn(revolve, v), turn);
    if (std::fabs(side) < kAtAxis * std::fabs(middle)) side = middle;
    if (side < 0) turn = -1 * turn;
  }
  *normal = rotate(cross(turn, tangent), revolve->axis, u);
  return true;
}

bool getRuledNormal(const dglSurfaceRuled* ruled, double u, double v, dmdVector* normal) {
  Ruling ruling;
  if (!ruling.find(ruled, u, true)) return false;
  const dmdVector across = ruling.point[1] - ruling.point[0];
  const dmdVector byU = (1 - v) * ruling.derivative[0] + v * ruling.derivative[1];
  *normal = cross(byU, across);
  // Where all straight lines of a ruled surface meet in one point, the derivative by u is zero. The
  // derivatives at the other ends of the lines give the direction instead.
  const dmdVector around = ruling.derivative[0] + ruling.derivative[1];
  if (squaredLength(*normal) == 0) *normal = cross(around, across);
  return true;
}

bool getNormal(const dglSurface* surface, const double uv[2], dmdVector* normal) {
  const double u = uv[0], v = uv[1];
  switch (surface->type) {
    case DGL_SURFACE_CONE:
      *normal =
          coneNormal(static_cast<const dglSurfaceCone*>(surface->data), u, v, surface->rangeV);
      return true;
    case DGL_SURFACE_CYLINDER: {
      const auto* frame = static_cast<const dglSurfaceFrame*>(surface->data);
      const dmdVector x = frame->axisX, y = frame->axisY;
      *normal = cross(-std::sin(u) * x + std::cos(u) * y, frame->axisZ);
      return true;
    }
    case DGL_SURFACE_EXTRUSION: {
      const auto* extrusion = static_cast<const dglSurfaceExtrusion*>(surface->data);
      double tangent[3];
      if (!isThere(extrusion->curve)) return false;
      const double t = wrapParameter(u, extrusion->curve);
      if (dglCurveGetTangent(extrusion->curve, t, tangent)) return false;
      *normal = cross(tangent, extrusion->direction);
      return true;
    }
    case DGL_SURFACE_NURB: {
      const auto* nurb = static_cast<const dnrbSurface*>(surface->data);
      double wrapped[2], value[3];
      wrapParameters(nurb, uv, wrapped);
      if (dnrbSurfaceGetNormal(nurb, wrapped[0], wrapped[1], value)) return false;
      *normal = value;
      return true;
    }
    case DGL_SURFACE_PLANE:
      *normal = static_cast<const dglSurfaceFrame*>(surface->data)->axisZ;
      return true;
    case DGL_SURFACE_REVOLVE:
      return getRevolveNormal(static_cast<const dglSurfaceRevolve*>(surface->data), u, v,
                              surface->rangeV, normal);
    case DGL_SURFACE_RULED:
      return getRuledNormal(static_cast<const dglSurfaceRuled*>(surface->data), u, v, normal);
    case DGL_SURFACE_SPHERE:
      *normal =
          sphereNormal(static_cast<const dglSurfaceFrame*>(surface->data), u, v, surface->rangeV);
      return true;
    case DGL_SURFACE_TORUS:
      *normal =
          torusNormal(static_cast<const dglSurfaceTorus*>(surface->data), u, v, surface->rangeV);
      return true;
  }
  dpgError(9057, 2, "dglSurfaceGetPoint Bad type %d\n", surface->type);
  return false;
}

}  // namespace

int dglSurfaceGetPoint(const dglSurface* surface, const double uv[2], double point[3]) {
  dmdVector value;
  if (!getPoint(surface, uv, &value)) return -1;
  if (surface->flags & DGL_SURFACE_OFFSET) {
    double normal[3];
    if (dglSurfaceGetNormal(surface, uv, normal)) {
      value.store(point);
      return dpgError(9056, 2, "dglSurfaceGetPoint failed to get normal\n");
    }
    value = value + surface->offset * dmdVector(normal);
  }
  value.store(point);
  return 0;
}

int dglSurfaceGetNormal(const dglSurface* surface, const double uv[2], double normal[3]) {
  dmdVector value;
  if (!getNormal(surface, uv, &value)) return -1;
  value = unit(value);
  if (surface->flags & DGL_SURFACE_NORMAL_REVERSED) value = -1 * value;
  value.store(normal);
  return 0;
}
