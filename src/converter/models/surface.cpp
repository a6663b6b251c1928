#include "converter/models/surface.h"

#include <algorithm>
#include <cmath>
#include <memory>
#include <utility>
#include <vector>

#include "converter/client/host.h"
#include "converter/client/host_data.h"
#include "converter/entry/error.h"
#include "converter/entry/file.h"
#include "converter/entry/monitor.h"
#include "converter/models/curve.h"
#include "converter/models/finite.h"
#include "foundation/dpg/error.h"
#include "geometry/dgl/curve.h"
#include "geometry/dgl/spaces/parameter_map.h"
#include "geometry/dgl/surface.h"
#include "geometry/dgl/surface_eval.h"
#include "geometry/dgl/transform.h"
#include "geometry/dmd/matrix.h"
#include "geometry/dmd/vector.h"
#include "geometry/dnrb/surface.h"

namespace {

constexpr double kSameParameter = 1e-10;

// Deleter for `Curve`, which holds a reference to a curve until the end of its scope.
struct Release {
  void operator()(dglCurve* curve) const { dglCurveRelease(curve); }
};
using Curve = std::unique_ptr<dglCurve, Release>;

Curve convertCurve(dtarnFile* job, const ZemCurvedata* data) {
  dglCurve* curve = dtarnFileConvertZokCurve(job, data);
  if (curve) curve->refCount++;
  return Curve(curve);
}

constexpr double kOrigin[3] = {0, 0, 0};
constexpr double kAlongX[3] = {1, 0, 0}, kAlongY[3] = {0, 1, 0}, kAlongZ[3] = {0, 0, 1};

// ---- What the host says

// Returns whether the face's parameter range is finite and not empty.
bool hasRange(const ZemSurfacedata* data) {
  return dtarnAreFinite(data->uvMin, data->uvMax) && data->uvMin[0] < data->uvMax[0] &&
         data->uvMin[1] < data->uvMax[1];
}

// Returns 1 if the axes in `data` are right-handed, -1 if they are left-handed, and 0 if they lie
// in a plane.
int handOf(const ZemSurfacedata* data) {
  constexpr double kFlat = 1e-9;
  const auto& frame = data->frame;
  if (!dtarnAreFinite(frame.origin, frame.e1, frame.e2, frame.e3)) return 0;
  const dmdVector x = frame.e1, y = frame.e2, z = frame.e3;
  const double volume = dot(cross(x, y), z);
  if (!(std::fabs(volume) > kFlat * length(x) * length(y) * length(z))) return 0;
  return volume > 0 ? 1 : -1;
}

// Moves a surface that was created at the origin into the coordinate frame of `data`. A left-handed
// frame mirrors the surface. Its orientation is reversed in this case, so that the normal is still
// the cross product of the derivatives by u and by v.
void place(dglSurface* surface, const ZemSurfacedata* data) {
  const auto& f = data->frame;
  double matrix[16] = {};
  int row = 0;
  for (const double* axis : {f.e1, f.e2, f.e3, f.origin}) std::copy_n(axis, 3, matrix + 4 * row++);
  matrix[15] = 1;
  dglSurfaceTransform(surface, matrix, 0);
  if (!dglSurfaceIsForward(surface)) dglSurfaceFlipSense(surface);
}

// Compares the converted surface with the host's at one point inside the face. Returns the distance
// between them, or 0 if the host can't compute the point.
double distanceToHost(ZemSurface host, const ZemSurfacedata* data, const dglSurface* surface,
                      const dtarnMapping& mapping) {
  constexpr double kShare[2] = {0.3, 0.4};  // avoids the middle and other special points
  double uv[2], mapped[2], expected[3], point[3];
  for (int i = 0; i < 2; i++) uv[i] = std::lerp(data->uvMin[i], data->uvMax[i], kShare[i]);
  if (ZemSurfaceXyzdataEval(host, uv, expected) != 0) return 0;
  if (!dtarnMapParameters(host, mapping, uv, mapped) ||
      dglSurfaceGetPoint(surface, mapped, point) != 0) {
    return HUGE_VAL;
  }
  return length(dmdVector(point) - expected);
}

// ---- Surfaces of a frame and a few numbers

dglSurface* createCylinder(const ZemSurfacedata* data) {
  const auto& f = data->frame;
  if (!std::isfinite(f.values[0]) || !(f.values[0] > 0)) return nullptr;
  return dglSurfaceCreateCylinder(f.origin, f.e1, f.e2, f.e3, f.values[0], 1);
}

// Creates a cone. Its apex is the origin of the coordinate frame in `data`.
dglSurface* createCone(const ZemSurfacedata* data) {
  const auto& f = data->frame;
  const double slope = std::tan(f.values[0]);
  if (!std::isfinite(slope) || slope == 0) return nullptr;
  return dglSurfaceCreateCone(f.origin, f.e1, f.e2, f.e3, slope, 1, 0, 1);
}

// Creates a torus, or a sphere if the first radius is 0.
dglSurface* createTorus(const ZemSurfacedata* data) {
  const auto& f = data->frame;
  if (!dtarnIsFinite(f.values) || !(f.values[0] >= 0) || !(f.values[1] > 0)) return nullptr;
  return dglSurfaceCreateTorus(f.origin, f.e1, f.e2, f.e3, f.values[0], f.e1, f.e3, nullptr,
                               f.values[1]);
}

dglSurface* createFromFrame(const ZemSurfacedata* data) {
  const auto& f = data->frame;
  switch (data->type) {
    case ZEM_SURFACE_CYLINDER:
      return createCylinder(data);
    case ZEM_SURFACE_CONE:
      return createCone(data);
    case ZEM_SURFACE_TORUS:
      return createTorus(data);
    default:
      return dglSurfaceCreatePlane(f.origin, f.e1, f.e2, f.e3);
  }
}

// Creates a surface in the coordinate frame of `data`. The geometry kernel can do this only in
// right-handed frames. For a left-handed one, the surface is created at the origin and then
// mirrored into the frame.
dglSurface* createInFrame(const ZemSurfacedata* data) {
  if (handOf(data) > 0) return createFromFrame(data);
  ZemSurfacedata upright = *data;
  std::copy_n(kAlongX, 3, upright.frame.e1);
  std::copy_n(kAlongY, 3, upright.frame.e2);
  std::copy_n(kAlongZ, 3, upright.frame.e3);
  std::copy_n(kOrigin, 3, upright.frame.origin);
  dglSurface* surface = createFromFrame(&upright);
  if (surface) place(surface, data);
  return surface;
}

// ---- Surfaces made from curves, which lie in the frame

dglSurface* createRuled(dtarnFile* job, const ZemSurfacedata* data) {
  for (const ZemCurvedata& curve : data->frame.curves) {
    int type = ZEM_CURVE_NONE;
    if (ZemCurvedataTypeGet(&curve, &type) == 0 && type == ZEM_CURVE_ELLIPSE) return nullptr;
  }
  const Curve curve1 = convertCurve(job, &data->frame.curves[0]);
  const Curve curve2 = convertCurve(job, &data->frame.curves[1]);
  if (!curve1 || !curve2) {
    dpgError(56275, 3, "dtarnConvertRuledSurface failed\n");
    return nullptr;
  }
  // A surface between two curves ends where they end if one of them is a NURB curve. If the face is
  // larger than this surface, null tells the caller to create another kind of surface.
  const bool endsThere = curve1->type == DGL_CURVE_NURB || curve2->type == DGL_CURVE_NURB;
  const bool goesBeyond = data->uvMin[0] < -kSameParameter || data->uvMax[0] > 1 + kSameParameter;
  if (endsThere && goesBeyond) return nullptr;
  dglSurface* surface = dglSurfaceCreateRuled(curve1.get(), curve2.get());
  place(surface, data);
  return surface;
}

// For a surface that is made from a curve: sets `mapping`, which converts the host's surface
// parameters to ours. `direction` is 0 if the curve runs along u, and 1 if it runs along v. Returns
// false if the curve doesn't cover the whole face.
bool dtarnSurfaceCheckCurveRange(const dglCurve* curve, const ZemSurfacedata* data, int direction,
                                 dtarnMapping* mapping) {
  if (curve->type == DGL_CURVE_NURB) {
    return curve->range[0] <= data->uvMin[direction] + kSameParameter &&
           curve->range[1] >= data->uvMax[direction] - kSameParameter;
  }
  if (curve->type != DGL_CURVE_CIRCLE && curve->type != DGL_CURVE_ELLIPSE) return true;
  constexpr double kShare[2] = {0, 1};  // the host's parameter runs from 0 to 1
  mapping->byMatrix = true;
  dglMatrixSetIdentity(mapping->matrix);
  (direction == 0 ? dglSurfaceMapRangeU : dglSurfaceMapRangeV)(mapping->matrix, kShare,
                                                               curve->range);
  return true;
}

dglSurface* createRevolved(dtarnFile* job, const ZemSurfacedata* data, dtarnMapping* mapping) {
  const Curve curve = convertCurve(job, &data->frame.curves[0]);
  if (!curve) {
    dpgError(56273, 2, "dtarnConvertRevolveSurface failed\n");
    return nullptr;
  }
  if (!dtarnSurfaceCheckCurveRange(curve.get(), data, 1, mapping)) return nullptr;
  dglSurface* surface = dglSurfaceCreateRevolve(curve.get(), kOrigin, kAlongZ);
  place(surface, data);
  return surface;
}

bool looksDownwards(const dglCurve* curve) {
  constexpr double kDownwards = -0.001;
  return (curve->type == DGL_CURVE_CIRCLE || curve->type == DGL_CURVE_ELLIPSE) &&
         static_cast<const dglCurveEllipse*>(curve->data)->axisZ[2] < kDownwards;
}

void turnOver(dglCurve* curve) {
  auto* ellipse = static_cast<dglCurveEllipse*>(curve->data);
  for (double* axis : {ellipse->axisY, ellipse->axisZ}) {
    for (int i = 0; i < 3; i++) axis[i] = -axis[i];
  }
}

dglSurface* extrude(dglCurve* curve, const ZemSurfacedata* data) {
  dglSurface* surface = dglSurfaceCreateExtrusion(curve, kAlongZ, 1);
  place(surface, data);
  return surface;
}

dglSurface* createExtruded(dtarnFile* job, ZemSurface host, const ZemSurfacedata* data,
                           dtarnMapping* mapping) {
  const Curve curve = convertCurve(job, &data->frame.curves[0]);
  if (!curve) {
    dpgError(56274, 2, "dtarnConvertTabCyl failed\n");
    return nullptr;
  }
  if (!dtarnSurfaceCheckCurveRange(curve.get(), data, 0, mapping)) return nullptr;
  if (!looksDownwards(curve.get())) return extrude(curve.get(), data);
  // The normal of the curve, a circle or ellipse, points downwards. Some hosts measure the angles
  // of such a curve about the z axis, others about its normal. So a surface is made for each of the
  // two cases, and the one that is closer to the host's surface is kept.
  const Curve other = convertCurve(job, &data->frame.curves[0]);
  turnOver(other.get());
  dglSurface* plain = extrude(curve.get(), data);
  dglSurface* turned = extrude(other.get(), data);
  if (distanceToHost(host, data, plain, *mapping) < distanceToHost(host, data, turned, *mapping)) {
    std::swap(plain, turned);
  }
  dglSurfaceRelease(plain);
  return turned;
}

// ---- NURB surfaces

// Creates a NURB surface. Its parameter ranges are given by its knot vectors. Returns null after it
// has reported an error.
dglSurface* dtarnConvertNurbSurface(const ZemSurfacedata* data) {
  const auto& nurbs = data->nurbs;
  const int64_t countU = int64_t{nurbs.uKnotCount} - nurbs.uDegree - 1;
  const int64_t countV = int64_t{nurbs.vKnotCount} - nurbs.vDegree - 1;
  if (nurbs.pointCount < 1 || countU < 1 || countV < 1 || nurbs.pointCount != countU * countV ||
      !nurbs.points || !nurbs.uKnots || !nurbs.vKnots) {
    dpgError(56276, 1, "dtarnConvertNurbSurface failed to convert Surface\n");
    return nullptr;
  }
  std::vector<double> values;  // homogeneous points; u varies fastest
  values.reserve(4 * static_cast<size_t>(nurbs.pointCount));
  for (int64_t j = 0; j < countV; j++) {
    for (int64_t i = 0; i < countU; i++) {
      const int64_t place = i * countV + j;
      const double weight = nurbs.weights ? nurbs.weights[place] : 1;
      for (const double value : nurbs.points[place]) values.push_back(weight * value);
      values.push_back(weight);
    }
  }
  if (!dtarnIsFinite(values)) {
    dpgError(56276, 1, "Bad Vertex data, dtarnConvertNurbSurface failed to convert Surface\n");
    return nullptr;
  }
  dnrbSurface* nurb = dnrbSurfaceCreate(
      static_cast<uint32_t>(nurbs.uDegree) + 1, nurbs.uKnotCount, nurbs.uKnots,
      static_cast<uint32_t>(nurbs.vDegree) + 1, nurbs.vKnotCount, nurbs.vKnots,
      static_cast<int32_t>(countU), static_cast<int32_t>(countV),
      reinterpret_cast<const double(*)[4]>(values.data()), nurbs.weights != nullptr, 0);
  if (nurb) return dglSurfaceCreateNurb(nurb);
  dpgError(56276, 1, "dtarnConvertNurbSurf failed\n");
  return nullptr;
}

// Returns whether the knot vectors of the surface cover the parameter range of the face.
bool coversFace(const dglSurface* nurb, const ZemSurfacedata* data) {
  const auto covers = [data](const double range[2], int i) {
    return range[0] - data->uvMin[i] < kSameParameter && data->uvMax[i] - range[1] < kSameParameter;
  };
  return covers(nurb->rangeU, 0) && covers(nurb->rangeV, 1);
}

bool differs(const double a[2], const double b[2]) { return a[0] != b[0] || a[1] != b[1]; }

// Lets the host convert a surface to a NURB surface. Also finds the `mapping` between the
// parameters, because the knot vectors may have another range than the face.
dglSurface* convertByHost(ZemSurface surface, const ZemSurfacedata* data, dtarnMapping* mapping) {
  const int type = data ? data->type : 0;
  dpgMonitor(DPG_MONITOR_APPLICATION, DTARN_MONITOR_FACE,
             "Converting Tarn surface (type %d) to NURBS\n", type);
  *mapping = {};
  dtarnHostData<ZemSurfacedata> nurb;
  const int status = ZemSurfaceToNURBS(surface, &nurb.record);
  if (status != 0 || !nurb.record) {
    dpgError(56277, 1, "ZemSurfaceToNURBS failed to convert surface (type %d, err %d)\n", type,
             status);
    return nullptr;
  }
  dglSurface* converted = dtarnConvertNurbSurface(nurb.record);
  if (!converted) return nullptr;
  if (data) {
    double boxU[2] = {data->uvMin[0], data->uvMax[0]};
    double boxV[2] = {data->uvMin[1], data->uvMax[1]};
    const bool differsU = differs(boxU, converted->rangeU);
    const bool differsV = differs(boxV, converted->rangeV);
    mapping->byMatrix = differsU || differsV;
    dglMatrixSetIdentity(mapping->matrix);
    if (differsU) dglSurfaceMapRangeU(mapping->matrix, boxU, converted->rangeU);
    if (differsV) dglSurfaceMapRangeV(mapping->matrix, boxV, converted->rangeV);
    // The mapping assumes that the NURB surface ends where the face ends. But the surface may also
    // extend beyond the face and use the face's parameters unchanged, so that no mapping is needed.
    // The assumption that puts the surface closer to the host's is used.
    if (mapping->byMatrix && distanceToHost(surface, data, converted, {}) <
                                 distanceToHost(surface, data, converted, *mapping)) {
      *mapping = {};
      dglSurfaceSetRange(converted, boxU, boxV);
    }
  }
  if (nurb.record->orientation < 0) dglSurfaceFlipSense(converted);
  return converted;
}

// ---- All of them

// Converts a surface that the host describes by a coordinate frame and a few numbers or curves.
// Returns null if only the host can convert it.
dglSurface* convertInFrame(dtarnFile* job, ZemSurface host, const ZemSurfacedata* data,
                           dtarnMapping* mapping) {
  const bool hasFrame = handOf(data) != 0;
  // Whether the functions here can convert surfaces that are made from curves. They can't if the
  // job uses the host's edges, because these lie on the host's NURB surfaces.
  const bool takesCurves = hasFrame && !job->useTarnEdge;
  switch (data->type) {
    case ZEM_SURFACE_PLANE:
    case ZEM_SURFACE_CYLINDER:
    case ZEM_SURFACE_CONE:
    case ZEM_SURFACE_TORUS:
      return hasFrame ? createInFrame(data) : nullptr;
    case ZEM_SURFACE_RULED:
      return takesCurves ? createRuled(job, data) : nullptr;
    case ZEM_SURFACE_REVOLVED:
      return takesCurves ? createRevolved(job, data, mapping) : nullptr;
    case ZEM_SURFACE_TABULATED_CYLINDER:
      return takesCurves ? createExtruded(job, host, data, mapping) : nullptr;
    // These are the host's numbers for types of surfaces that can't be converted here. When the
    // result is null, the caller asks the host to convert the surface to a NURB surface.
    case -3:
    case 39:
    case 40:
    case 41:
    case 46:
    case 48:
      return nullptr;
    default:
      dpgWarning(1, "Unexpected surface type %d\n", data->type);
      return nullptr;
  }
}

void setRange(dglSurface* surface, ZemSurface host, const ZemSurfacedata* data,
              const dtarnMapping& mapping) {
  double corners[2][2];
  dtarnMapParameters(host, mapping, data->uvMin, corners[0]);
  dtarnMapParameters(host, mapping, data->uvMax, corners[1]);
  double rangeU[2] = {corners[0][0], corners[1][0]}, rangeV[2] = {corners[0][1], corners[1][1]};
  if (rangeU[0] > rangeU[1]) std::swap(rangeU[0], rangeU[1]);
  if (rangeV[0] > rangeV[1]) std::swap(rangeV[0], rangeV[1]);
  dglSurfaceSetRange(surface, rangeU, rangeV);
}

}  // namespace

dglSurface* dtarnConvertSurface(dtarnFile* job, ZemSurface surface, const ZemSurfacedata* data,
                                dtarnMapping* mapping) {
  *mapping = {};
  if (!data) return convertByHost(surface, data, mapping);
  dpgMonitor(DPG_MONITOR_APPLICATION, DTARN_MONITOR_FACE, "Converting surface of type %d\n",
             data->type);
  if (!hasRange(data)) {
    dpgError(DTARN_ERROR_SURFACE, 1, "A surface (type %d) has an empty range\n", data->type);
    return nullptr;
  }
  int isBetterKnown = 0;
  mapping->byHost = ZemSurfaceNeedsreparamGet(surface, &isBetterKnown) == 0 && isBetterKnown;
  dglSurface* converted = nullptr;
  if (data->type == ZEM_SURFACE_NURBS) {
    converted = dtarnConvertNurbSurface(data);
    if (!converted) return nullptr;  // invalid data, which has been reported
    if (!coversFace(converted, data)) {
      dglSurfaceRelease(converted);
      converted = nullptr;
    }
  } else {
    converted = convertInFrame(job, surface, data, mapping);
  }
  if (!converted) return convertByHost(surface, data, mapping);
  setRange(converted, surface, data, *mapping);
  if (data->orientation < 0) dglSurfaceFlipSense(converted);
  return converted;
}

bool dtarnMapParameters(ZemSurface surface, const dtarnMapping& mapping, const double uv[2],
                        double mapped[2]) {
  double point[3] = {uv[0], uv[1], 0}, better[2] = {};
  if (mapping.byHost && ZemSurfaceUvReparameterize(surface, uv, better) == 0) {
    std::copy_n(better, 2, point);
  }
  if (mapping.byMatrix) dmdMatrixTransformPoint(point, point, mapping.matrix);
  std::copy_n(point, 2, mapped);
  return dtarnIsFinite(point);
}
