#include "geometry/dgl/spaces/exact_space.h"

#include <algorithm>
#include <cmath>
#include <numbers>
#include <vector>

#include "geometry/dgl/curve.h"
#include "geometry/dgl/curve_eval.h"
#include "geometry/dgl/search/find.h"
#include "geometry/dgl/search/search.h"
#include "geometry/dgl/spaces/curve_space.h"
#include "geometry/dgl/spaces/frame_copy.h"
#include "geometry/dgl/spaces/parameter_map.h"
#include "geometry/dgl/surface.h"
#include "geometry/dgl/surface_eval.h"
#include "geometry/dmd/vec3.h"

namespace {

constexpr double kOrigin[3] = {0, 0, 0}, kX[3] = {1, 0, 0}, kY[3] = {0, 1, 0}, kZ[3] = {0, 0, 1};

const dglSurfaceFrame* frameOfPlane(const dglSurface* surface) {
  const bool isPlane =
      surface->type == DGL_SURFACE_PLANE && !(surface->flags & DGL_SURFACE_FRAMELESS);
  return isPlane ? static_cast<const dglSurfaceFrame*>(surface->data) : nullptr;
}

// Creates the circle or ellipse that a cone or cylinder has at the height `v`. Its centre is
// halfway between opposite points.
dglCurve* createParallel(const dglSurface* surface, double v, double start, double end) {
  constexpr double kQuarter = 0.5 * std::numbers::pi;
  constexpr double kRounding = 1e-12;  // relative to the size
  dmdVector points[4];
  for (int i = 0; i < 4; i++) {
    const double uv[2] = {i * kQuarter, v};
    double point[3];
    if (dglSurfaceGetPoint(surface, uv, point)) return nullptr;
    points[i] = point;
  }
  const dmdVector middle = 0.5 * (points[0] + points[2]);
  const dmdVector x = points[0] - middle, y = points[1] - middle;
  const double size = length(x) + length(y);
  // On a surface with an offset, every point is moved along the normal by a constant distance. The
  // curve may then not be an ellipse any more.
  const bool isEllipse = length(middle - 0.5 * (points[1] + points[3])) <= kRounding * size;
  const bool isRound = std::fabs(length(x) - length(y)) <= kRounding * size;
  if (!(size > 0) || !isEllipse || (surface->flags & DGL_SURFACE_OFFSET && !isRound))
    return nullptr;

  double centre[3], axisX[3], axisY[3];
  middle.store(centre);
  x.store(axisX);
  y.store(axisY);
  dglCurve* circle = dglCurveCreateEllipse(centre, axisX, axisY, nullptr, 1, 1);
  const double range[2] = {std::min(start, end), std::max(start, end)};
  dglCurveCalculateInfo(circle, range);
  if (end < start) dglCurveFlipSense(circle);
  return circle;
}

}  // namespace

dglCurve* dglCurveToPlanePSCurve(const dglSurface* plane, const dglCurve* curve) {
  const dglSurfaceFrame* frame = frameOfPlane(plane);
  if (!frame) return nullptr;
  double across[3];  // the stored normal may not be perpendicular
  vec3::cross(across, frame->axisX, frame->axisY);
  return dglCurveTransformCopy(DGL_MS_TO_PS, curve, kOrigin, kX, kY, kZ, frame->point, frame->axisX,
                               frame->axisY, across);
}

dglCurve* dglPSCurveFromPlane(const dglSurface* plane, const dglCurve* curve) {
  const dglSurfaceFrame* frame = frameOfPlane(plane);
  const double corner[2] = {0, 0};
  double origin[3];  // includes the plane's offset
  if (!frame || dglSurfaceGetPoint(plane, corner, origin)) return nullptr;
  return dglCurveTransformCopy(DGL_PS_TO_MS, curve, origin, frame->axisX, frame->axisY,
                               frame->axisZ, kOrigin, kX, kY, kZ);
}

dglCurve* dglPSLineToCurve(const dglSurface* surface, const dglCurve* line) {
  double start[3], end[3];
  if (line->type != DGL_CURVE_LINE || dglCurveGetPoint(line, line->range[0], start) ||
      dglCurveGetPoint(line, line->range[1], end) ||
      !std::isfinite(start[0] + start[1] + end[0] + end[1])) {
    return nullptr;
  }
  const uint8_t type = surface->type;
  const bool round = type == DGL_SURFACE_CONE || type == DGL_SURFACE_CYLINDER;
  if (start[0] == end[0] && (round || type == DGL_SURFACE_EXTRUSION || type == DGL_SURFACE_RULED)) {
    // A ruled surface consists of straight lines. With an offset, every point is moved along the
    // normal by a constant distance. The lines are then no longer straight, as the normal turns
    // along each of them.
    if (type == DGL_SURFACE_RULED && surface->flags & DGL_SURFACE_OFFSET) return nullptr;
    double from[3], to[3];
    if (dglSurfaceGetPoint(surface, start, from) || dglSurfaceGetPoint(surface, end, to)) {
      return nullptr;
    }
    (dmdVector(to) - from).store(to);
    return dglCurveCreateLine(from, to);
  }
  return round && start[1] == end[1] ? createParallel(surface, start[1], start[0], end[0])
                                     : nullptr;
}

// Converts a curve from the parameters of one surface to those of another, of which at least one is
// a plane. The conversion is computed from three corners of the surface that isn't a plane (of `to`
// when both are planes), whose parameters are found on both surfaces.
dglCurve* dglPSCurveToPSCurvePlanar(const dglSurface* from, const dglSurface* to,
                                    const dglCurve* curve, double tolerance) {
  if (!frameOfPlane(from) && !frameOfPlane(to)) return nullptr;
  const bool onFrom = frameOfPlane(from);  // if so, `corners` are parameters of `to`
  const dglSurface* plane = onFrom ? from : to;
  const dglSurface* other = onFrom ? to : from;
  const double *u = other->rangeU, *v = other->rangeV;
  constexpr double kInside = 0.4;  // not the middle, where a symmetric error would be 0
  dmdVector corners[4], images[4];
  for (int i = 0; i < 4; i++) {
    // The first three points are corners of the surface. The fourth one is inside the surface. It
    // shows whether the parameters of both surfaces really depend on each other linearly.
    const double share = i == 3 ? kInside : 1;
    const double uv[2] = {i == 1 || i == 3 ? u[0] + share * (u[1] - u[0]) : u[0],
                          i == 2 || i == 3 ? v[0] + share * (v[1] - v[0]) : v[0]};
    double point[3], image[3] = {}, foot[3];
    if (dglSurfaceGetPoint(other, uv, point)) return nullptr;
    if (dglSurfaceFindPoint(plane, nullptr, point, tolerance, image, foot, nullptr, nullptr) !=
        DGL_FIND_FOUND) {
      return nullptr;
    }
    corners[i] = {uv[0], uv[1], 0};
    images[i] = image;
    if (i < 3) continue;
    const dmdVector expected =
        images[0] + kInside * (images[1] - images[0] + images[2] - images[0]);
    double place[3], there[3];
    expected.store(place);
    if (dglSurfaceGetPoint(plane, place, there)) return nullptr;
    if (length(dmdVector(there) - point) > 0.1 * dglFindTolerance(tolerance, point)) return nullptr;
  }
  const dmdVector* a = onFrom ? images : corners;  // in the parameters of `from`
  const dmdVector* b = onFrom ? corners : images;
  double frames[6][3];
  for (int i = 0; i < 3; i++) {
    (i == 0 ? b[0] : b[i] - b[0]).store(frames[i]);
    (i == 0 ? a[0] : a[i] - a[0]).store(frames[3 + i]);
  }
  return dglCurveTransformCopy(DGL_PS_TO_PS, curve, frames[0], frames[1], frames[2], kZ, frames[3],
                               frames[4], frames[5], kZ);
}

dglCurve* dglPSListToPSList(const dglSurface* from, const dglSurface* to, const dglCurve* list,
                            double tolerance) {
  const auto* data = static_cast<const dglCurvePolyline*>(list->data);
  const auto map = [](double t, const double a[2], const double b[2]) {
    return std::clamp(dglMapToRange(t, a, b), b[0], b[1]);
  };
  std::vector<double> places(3 * static_cast<size_t>(data->pointCount));
  auto* p = reinterpret_cast<double(*)[3]>(places.data());
  for (int32_t i = 0; i < data->pointCount; i++) {
    const double* uv = data->points[i];
    const double guess[2] = {map(uv[0], from->rangeU, to->rangeU),
                             map(uv[1], from->rangeV, to->rangeV)};
    double point[3], foot[3];
    if (dglSurfaceGetPoint(from, uv, point)) return nullptr;
    if (dglSurfaceFindPoint(to, guess, point, tolerance, p[i], foot, nullptr, nullptr) < 0) {
      return nullptr;
    }
    if (i == 0) continue;
    const double* before = data->points[i - 1];
    const double middle[2] = {0.5 * (uv[0] + before[0]), 0.5 * (uv[1] + before[1])};
    const double newMiddle[2] = {0.5 * (p[i][0] + p[i - 1][0]), 0.5 * (p[i][1] + p[i - 1][1])};
    if (dglSurfaceGetPoint(from, middle, point) || dglSurfaceGetPoint(to, newMiddle, foot)) {
      return nullptr;
    }
    if (length(dmdVector(foot) - point) > dglFindTolerance(tolerance, point)) return nullptr;
  }
  dglCurve* result = dglCurveCreatePSList(data->pointCount, p);
  result->flags |= list->flags & DGL_CURVE_BACKWARD;
  dglCurveCalculateInfo(result, list->range);
  return result;
}
