#include "geometry/dgl/search/surface_project.h"

#include <algorithm>
#include <cmath>
#include <numbers>

#include "foundation/dpg/error.h"
#include "geometry/dgl/period.h"
#include "geometry/dgl/search/find.h"
#include "geometry/dgl/search/search.h"
#include "geometry/dgl/surface.h"

namespace {

constexpr double kPi = std::numbers::pi;
// Largest relative difference of lengths that count as equal. Rounding errors are smaller. If the
// axes of a surface have equal lengths within this limit, the formula for a circle is exact enough,
// and the result needs no refinement.
constexpr double kSame = 1e-10;

// Computes the coordinates of a vector along three axes. False when the axes lie in one plane.
bool solve(const dmdVector& x, const dmdVector& y, const dmdVector& z, const dmdVector& vector,
           dmdVector* coordinates) {
  const dmdVector normal = cross(y, z);
  const double volume = dot(x, normal);
  if (volume == 0 || !std::isfinite(volume)) return false;
  *coordinates = {dot(vector, normal) / volume, dot(vector, cross(z, x)) / volume,
                  dot(vector, cross(x, y)) / volume};
  return true;
}

bool solve(const dglSurfaceFrame& frame, const dmdVector& point, dmdVector* coordinates) {
  return solve(frame.axisX, frame.axisY, frame.axisZ, point - frame.point, coordinates);
}

bool areAcross(const dmdVector& a, const dmdVector& b) {
  const double product = dot(a, b);
  return product * product <= kSame * kSame * squaredLength(a) * squaredLength(b);
}

// Whether two axes define a circle and not an ellipse.
bool areRound(const dmdVector& x, const dmdVector& y) {
  const double xx = squaredLength(x), yy = squaredLength(y);
  return std::fabs(xx - yy) <= kSame * xx && areAcross(x, y);
}

bool isRound(const dglSurfaceFrame& frame) {
  return areRound(frame.axisX, frame.axisY) && areAcross(frame.axisX, frame.axisZ) &&
         areAcross(frame.axisY, frame.axisZ);
}

dmdVector around(const double x[3], const double y[3], double angle) {
  return std::cos(angle) * dmdVector(x) + std::sin(angle) * dmdVector(y);
}

// Returns the position of the point nearest to `point` on the line through `start`: 0 is `start`, 1
// is `start` + `direction`.
double alongLine(const dmdVector& start, const dmdVector& direction, const dmdVector& point) {
  const double size = squaredLength(direction);
  return size > 0 ? dot(point - start, direction) / size : 0;
}

void setU(dglProjection* search, double u) {
  search->uv[0] = dglWrapNear(u, search->near[0], 2 * kPi);
}

bool projectOnCone(dglProjection* search) {
  const auto* cone = static_cast<const dglSurfaceCone*>(search->surface->data);
  const dglSurfaceFrame& frame = cone->frame;
  dmdVector c;
  if (!solve(frame, search->point, &c)) return false;
  // When the point lies beyond the cone's apex, the nearest straight line of the cone is the one
  // that continues from the opposite side.
  const bool beyond = cone->slope > 0 ? c.z < cone->apexV : cone->slope < 0 && c.z > cone->apexV;
  setU(search, std::atan2(c.y, c.x) + (beyond ? kPi : 0));
  if (length(c.x * dmdVector(frame.axisX) + c.y * dmdVector(frame.axisY)) <=
      dglFindPoleReach(search->tolerance, search->point)) {
    search->flags |= DGL_FIND_U_UNDETERMINED;
  }
  const dmdVector radius = around(frame.axisX, frame.axisY, search->uv[0]);
  search->uv[1] = alongLine(dmdVector(frame.point) + cone->scaleZ * radius,
                            cone->slope * radius + dmdVector(frame.axisZ), search->point);
  search->rough = !isRound(frame);
  return true;
}

bool projectOnCylinder(dglProjection* search) {
  const auto* frame = static_cast<const dglSurfaceFrame*>(search->surface->data);
  dmdVector c;
  if (!solve(*frame, search->point, &c)) return false;
  setU(search, std::atan2(c.y, c.x));
  search->uv[1] =
      alongLine(dmdVector(frame->point) + around(frame->axisX, frame->axisY, search->uv[0]),
                frame->axisZ, search->point);
  search->rough = !isRound(*frame);
  return true;
}

bool projectOnPlane(dglProjection* search) {
  const auto* frame = static_cast<const dglSurfaceFrame*>(search->surface->data);
  dmdVector c;
  const dmdVector x = frame->axisX, y = frame->axisY;
  if (!solve(x, y, cross(x, y), search->point - frame->point, &c)) return false;
  search->uv[0] = c.x;
  search->uv[1] = c.y;
  return true;
}

bool projectOnSphere(dglProjection* search) {
  const auto* frame = static_cast<const dglSurfaceFrame*>(search->surface->data);
  dmdVector c;
  if (!solve(*frame, search->point, &c)) return false;
  const double radius = std::hypot(c.x, c.y);
  if (radius == 0 && c.z == 0) return false;  // every point is as near to the centre
  const double v = std::atan2(c.z, radius);
  const double circle = std::cos(v) * length(frame->axisX);
  if (circle <= dglFindPoleReach(search->tolerance, search->point)) {
    search->flags |= DGL_FIND_U_UNDETERMINED;
  }

  // The surface's range of latitudes may continue beyond a pole of the sphere. The surface then
  // reaches the same point at a second latitude, from the other side of the pole. That latitude is
  // tried too.
  double u = std::atan2(c.y, c.x);
  const double* range = search->surface->rangeV;
  const auto excess = [&](double at) { return std::max(range[0] - at, at - range[1]); };
  const double here = dglWrapNear(v, search->near[1], 2 * kPi);
  const double beyond = dglWrapNear(kPi - v, search->near[1], 2 * kPi);
  search->uv[1] = here;
  if (excess(here) > 0 && excess(beyond) < excess(here)) {
    search->uv[1] = beyond;
    u += kPi;
  }
  setU(search, u);
  search->rough = !isRound(*frame) || !areRound(frame->axisX, frame->axisZ);
  return true;
}

bool projectOnTorus(dglProjection* search) {
  const auto* torus = static_cast<const dglSurfaceTorus*>(search->surface->data);
  const dmdVector x = torus->majorAxisX, y = torus->majorAxisY, z = torus->majorAxisZ;
  dmdVector c;
  if (!solve(x, y, z, search->point - torus->point, &c)) return false;
  const double tolerance = dglFindTolerance(search->tolerance, search->point);
  const double radius = std::hypot(c.x, c.y);  // in major radii
  const double u = std::atan2(c.y, c.x);
  const double major = length(around(torus->majorAxisX, torus->majorAxisY, u));
  if (radius * major <= dglFindPoleReach(search->tolerance, search->point)) {
    search->flags |= DGL_FIND_U_UNDETERMINED;
  }

  // The plane through the axis and the point cuts the torus in two circles. This is the nearest
  // place on one of them: first on the circle next to the point, then, when the surface reaches
  // beyond the axis, on the opposite one.
  struct Side {
    double uv[2];
    double distance;
  } sides[2];
  const bool both = torus->axisCos <= 1 && radius * major > tolerance;
  for (int i = 0; i <= both; i++) {
    const dmdVector offset =
        major * ((i == 0 ? radius : -radius) - 1) * dmdVector(torus->unitMajorAxisX) + c.z * z;
    dmdVector m;
    if (!solve(torus->minorAxisX, torus->minorAxisY, torus->minorAxisZ, offset, &m)) return false;
    const double v = std::atan2(m.y, m.x);
    sides[i] = {{dglWrapNear(u + i * kPi, search->near[0], 2 * kPi),
                 dglWrapNear(v, search->near[1], 2 * kPi)},
                length(offset - around(torus->minorAxisX, torus->minorAxisY, v))};
  }
  if (both) {
    const bool farFits = sides[1].distance <= tolerance, nearFits = sides[0].distance <= tolerance;
    const auto isNearerToGuess = [&] {
      return std::fabs(sides[1].uv[0] - search->near[0]) <
             std::fabs(sides[0].uv[0] - search->near[0]);
    };
    const bool takeFar = farFits && nearFits ? search->guided && isNearerToGuess()
                                             : sides[1].distance < sides[0].distance;
    if (takeFar) std::swap(sides[0], sides[1]);
    if (farFits && nearFits) search->flags |= DGL_FIND_SECOND;
    std::copy_n(sides[1].uv, 2, search->uv2);
  }
  std::copy_n(sides[0].uv, 2, search->uv);
  search->rough = !areRound(x, y) || !areRound(torus->minorAxisX, torus->minorAxisY);
  return true;
}

}  // namespace

bool dglProjectPoint(dglProjection* search) {
  search->flags = 0;
  search->rough = false;
  switch (search->surface->type) {
    case DGL_SURFACE_CONE:
      return projectOnCone(search);
    case DGL_SURFACE_CYLINDER:
      return projectOnCylinder(search);
    case DGL_SURFACE_EXTRUSION:
      return dglProjectOnExtrusion(search);
    case DGL_SURFACE_NURB:
      return dglProjectOnNurb(search);
    case DGL_SURFACE_PLANE:
      return projectOnPlane(search);
    case DGL_SURFACE_REVOLVE:
      return dglProjectOnRevolve(search);
    case DGL_SURFACE_RULED:
      return dglProjectOnRuled(search);
    case DGL_SURFACE_SPHERE:
      return projectOnSphere(search);
    case DGL_SURFACE_TORUS:
      return projectOnTorus(search);
  }
  dpgError(9010, 2, "dglSurfaceFindPoint Bad type %d\n", search->surface->type);
  return false;
}
