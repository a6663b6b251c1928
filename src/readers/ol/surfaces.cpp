#include "geometry/dgl/surface.h"

#include <algorithm>
#include <numbers>

#include "foundation/dpg/error.h"
#include "geometry/dgl/spaces/parameter_map.h"
#include "geometry/dnrb/surface.h"
#include "readers/ol/context.h"
#include "structure/dvf/shapes/finite.h"

namespace ol {
namespace {

using Range = std::array<double, 2>;

dglSurface* makeNurb(const NurbSurface& form) {
  if (form.knotsU.empty() || form.knotsV.empty() || form.points.empty()) return nullptr;
  std::vector<double> points(form.points.size());  // u changes fastest
  const double* point = form.points.data();
  for (size_t u = 0; u < static_cast<size_t>(form.countU); u++) {
    for (size_t v = 0; v < static_cast<size_t>(form.countV); v++, point += 4) {
      std::copy_n(point, 4, &points[4 * (v * form.countU + u)]);
    }
  }
  dnrbSurface* nurb = dnrbSurfaceCreate(
      form.orderU, static_cast<int32_t>(form.knotsU.size()), form.knotsU.data(), form.orderV,
      static_cast<int32_t>(form.knotsV.size()), form.knotsV.data(), form.countU, form.countV,
      reinterpret_cast<const double(*)[4]>(points.data()), form.rational != 0, 0);
  return nurb ? dglSurfaceCreateNurb(nurb) : nullptr;
}

dglSurface* create(const SurfaceForm& form, std::span<dglCurve* const, 2> curves) {
  const double *point = form.point.data(), *x = form.axisX.data(), *y = form.axisY.data(),
               *z = form.axisZ.data();
  switch (form.type) {
    case SurfaceForm::CONE:
      return dglSurfaceCreateCone(point, x, y, z, 1, 1, form.scaleZ[0], form.scaleZ[1]);
    case SurfaceForm::CYLINDER:
      return dglSurfaceCreateCylinder(point, x, y, z, 1, 1);
    case SurfaceForm::EXTRUDE:
      return curves[0] ? dglSurfaceCreateExtrusion(curves[0], form.direction.data(), 1) : nullptr;
    case SurfaceForm::NURB:
      return makeNurb(form.nurb);
    case SurfaceForm::PLANE:
      return dglSurfaceCreatePlane(point, x, y, z);
    case SurfaceForm::REVOLVE:
      return curves[0] ? dglSurfaceCreateRevolve(curves[0], point, form.direction.data()) : nullptr;
    case SurfaceForm::RULED:
      return curves[0] && curves[1] ? dglSurfaceCreateRuled(curves[0], curves[1]) : nullptr;
    case SurfaceForm::SPHERE:
      return dglSurfaceCreateSphere(point, x, y, z, 1);
    // The third axis of the torus's tube isn't passed on (nullptr). So the normal of a mirrored
    // torus points inwards, as the faces in the file assume.
    case SurfaceForm::TORUS:
      return dglSurfaceCreateTorus(point, x, y, z, 1, form.minorAxisX.data(),
                                   form.minorAxisY.data(), nullptr, 1);
  }
  return nullptr;
}

bool isSound(const SurfaceForm& form) {
  return dvfAreFinite(form.point, form.axisX, form.axisY, form.axisZ, form.scaleZ, form.minorAxisX,
                      form.minorAxisY, form.minorAxisZ, form.direction, form.nurb.points,
                      Range{form.offset, 0}, form.rangeU, form.rangeV, form.mappingU,
                      form.mappingV) &&
         form.rangeU[0] <= form.rangeU[1] && form.rangeV[0] <= form.rangeV[1];
}

// ---- Ranges

// Returns the range of a parameter, converted from degrees to radians if necessary. With `whole`,
// the surface is closed in this direction. `natural` is then the range of one whole turn, such as 0
// to 2 pi, and a shorter range is extended to that length.
Range rangeOf(const Range& range, bool degrees, bool whole, const double natural[2]) {
  const double unit = degrees ? std::numbers::pi / 180 : 1;
  Range result = {range[0] * unit, range[1] * unit};
  const double missing = natural[1] - natural[0] - (result[1] - result[0]);
  if (!whole || missing <= 0) return result;
  const double before = result[0] == 0 ? 0 : missing / 2;
  return {result[0] - before, result[1] + missing - before};
}

void setRanges(const SurfaceForm& form, dglSurface* surface) {
  const bool hasAngleV = form.type == SurfaceForm::SPHERE || form.type == SurfaceForm::TORUS;
  const bool hasAngleU = hasAngleV || form.type == SurfaceForm::CONE ||
                         form.type == SurfaceForm::CYLINDER || form.type == SurfaceForm::REVOLVE;
  const bool degrees = form.flags & SurfaceForm::DEGREES;
  if (form.flags & SurfaceForm::RANGE_U) {
    const bool whole = form.flags & SurfaceForm::WHOLE_U;
    Range range = rangeOf(form.rangeU, degrees && hasAngleU, whole, surface->rangeU);
    dglSurfaceSetRangeU(surface, range.data());
    if (whole) surface->flags |= DGL_SURFACE_CLOSED_U;
  }
  if (form.flags & SurfaceForm::RANGE_V) {
    const bool whole = form.flags & SurfaceForm::WHOLE_V;
    Range range = rangeOf(form.rangeV, degrees && hasAngleV, whole, surface->rangeV);
    dglSurfaceSetRangeV(surface, range.data());
    if (whole) surface->flags |= DGL_SURFACE_CLOSED_V;
  }
}

// ---- Parameters that run another way

void turnRound(const SurfaceForm& form, dglSurface* surface) {
  const bool hasSide = form.type != SurfaceForm::EXTRUDE && form.type != SurfaceForm::PLANE &&
                       form.type != SurfaceForm::RULED;
  if (form.flags & SurfaceForm::TURNED && hasSide) surface->flags ^= DGL_SURFACE_NORMAL_REVERSED;
  if (form.flags & SurfaceForm::REVERSED_U) dglSurfaceFlipSense(surface);
  if (form.flags & SurfaceForm::REVERSED_V) dglSurfaceFlipSense(surface);
}

// Adds to `map` how the file's values of one parameter of a NURB surface, u or v, are converted to
// those of `surface`. `given` is the range of the parameter in the file, and `range` that in the
// surface; a null `given` means that both are the same. With `reversed`, the parameter runs in the
// opposite direction. `mapRange` is dglSurfaceMapRangeU or dglSurfaceMapRangeV.
void mapDirection(bool reversed, const Range* given, const double range[2], dglSurface* surface,
                  TrimMap* map, void (*mapRange)(double[16], const double[2], const double[2])) {
  Range from = given ? *given : Range{range[0], range[1]};
  if (reversed) {
    std::swap(from[0], from[1]);
    dglSurfaceFlipSense(surface);
    map->reversed = !map->reversed;
  }
  if (reversed || given) mapRange(map->matrix.data(), from.data(), range);
}

void mapNurb(const SurfaceForm& form, dglSurface* surface, TrimMap* map) {
  const auto has = [&](uint16_t flag) { return (form.flags & flag) != 0; };
  mapDirection(has(SurfaceForm::REVERSED_U), has(SurfaceForm::MAPPING_U) ? &form.mappingU : nullptr,
               surface->rangeU, surface, map, dglSurfaceMapRangeU);
  mapDirection(has(SurfaceForm::REVERSED_V), has(SurfaceForm::MAPPING_V) ? &form.mappingV : nullptr,
               surface->rangeV, surface, map, dglSurfaceMapRangeV);
  if (!has(SurfaceForm::TURNED)) return;
  dglMatrixSwapUV(map->matrix.data());
  map->reversed = !map->reversed;
}

}  // namespace

dglSurface* makeSurface(const SurfaceForm& form, std::span<dglCurve* const, 2> curves,
                        TrimMap* map) {
  dglMatrixSetIdentity(map->matrix.data());
  map->reversed = false;
  dglSurface* surface = isSound(form) ? create(form, curves) : nullptr;
  if (!surface) {
    dpgWarning(1, "A surface of type %d can't be made - ignored\n", form.type);
    return nullptr;
  }
  if (form.flags & SurfaceForm::OFFSET) dglSurfaceSetOffset(surface, form.offset);
  setRanges(form, surface);
  if (form.type == SurfaceForm::NURB) {
    mapNurb(form, surface, map);
  } else {
    turnRound(form, surface);
  }
  return surface;
}

}  // namespace ol
