#include "geometry/dgl/transform.h"

#include <cassert>
#include <cmath>
#include <cstddef>
#include <initializer_list>

#include "foundation/dpg/error.h"
#include "geometry/dgl/curve.h"
#include "geometry/dgl/edge.h"
#include "geometry/dgl/face.h"
#include "geometry/dgl/frame.h"
#include "geometry/dgl/loop.h"
#include "geometry/dgl/ms_curve.h"
#include "geometry/dgl/surface.h"
#include "geometry/dmd/matrix.h"
#include "geometry/dmd/vec3.h"
#include "geometry/dnrb/curve.h"
#include "geometry/dnrb/surface.h"

namespace {

// Marks curves as changed during one call, when the caller gives no mask for that. A curve can be
// reached several times, for example when two edges of a face share it or when a composite curve
// contains it twice. The mark makes sure that it is changed only once.
constexpr uint32_t kOnce = 0x80000000;

// One change of a shape, either a uniform scaling or a transform by a matrix. direction() changes a
// vector together with its length; unit() changes only its direction.
struct Pass {
  double scale = 1;
  const double* matrix = nullptr;
  bool inParameters = false;  // of a surface, where normals can't be mapped

  void point(double p[3]) const {
    matrix ? dmdMatrixTransformPoint(p, p, matrix) : vec3::scale(p, scale);
  }
  void direction(double v[3]) const {
    matrix ? dmdMatrixTransformDirection(v, v, matrix) : vec3::scale(v, scale);
  }
  void unit(double v[3]) const {
    if (!matrix) return;
    dmdMatrixTransformDirection(v, v, matrix);
    vec3::normalise(v);
  }
  void controlPoint(double p[4], bool rational) const {
    if (!matrix || !rational || p[3] == 1 || p[3] == 0) return point(p);
    vec3::scale(p, 1 / p[3]);
    point(p);
    vec3::scale(p, p[3]);
  }
  bool isMirror() const { return matrix ? dmdMatrixIsMirror(matrix) : scale < 0; }
  double meanScale() const {
    if (!matrix) return std::fabs(scale);
    double s[3];
    dmdMatrixDecompose(nullptr, nullptr, s, matrix);
    // Return the mean of the scales along x, y and z. When the matrix mirrors, the one along z is
    // negative, so its absolute value is taken.
    return (s[0] + s[1] + std::fabs(s[2])) / 3;
  }
};

bool isDone(uint32_t flags, uint32_t mask) {
  if (flags & mask) return true;
  assert(!(mask & DGL_PASS_PLACEMENT && flags & DGL_PASS_UNITS));
  return false;
}

// Scales or transforms a curve, unless its flags already have a bit of `mask`. Then sets these
// bits, so that a curve that several edges share is changed only once. Ignores null pointers and
// curves without geometry.
void apply(const Pass& pass, dglCurve* curve, uint32_t mask) {
  if (!curve || !curve->data || isDone(curve->flags, mask)) return;
  curve->flags |= mask;
  switch (curve->type) {
    case DGL_CURVE_CIRCLE:
    case DGL_CURVE_ELLIPSE: {
      auto* ellipse = static_cast<dglCurveEllipse*>(curve->data);
      pass.point(ellipse->point);
      pass.direction(ellipse->axisX);
      pass.direction(ellipse->axisY);
      if (pass.inParameters) {
        dglFrameFromAxes(ellipse->axisZ, nullptr, 1, ellipse->axisX, ellipse->axisY, 0);
      } else {
        pass.unit(ellipse->axisZ);
      }
      break;
    }
    case DGL_CURVE_COMPOSITE: {
      auto* composite = static_cast<dglCurveComposite*>(curve->data);
      for (int32_t i = 0; i < composite->curveCount; i++) apply(pass, composite->curves[i], mask);
      break;
    }
    case DGL_CURVE_DEGENERATE:
      pass.point(static_cast<dglCurvePoint*>(curve->data)->point);
      break;
    case DGL_CURVE_LINE: {
      auto* line = static_cast<dglCurveLine*>(curve->data);
      pass.point(line->point);
      pass.direction(line->direction);
      break;
    }
    case DGL_CURVE_NURB: {
      auto* nurb = static_cast<dnrbCurve*>(curve->data);
      for (int32_t i = 0; i < nurb->polygon->controlPointCount; i++) {
        pass.controlPoint(nurb->polygon->controlPoints[i], nurb->rational);
      }
      dnrbCurveForgetSamples(nurb);
      break;
    }
    case DGL_CURVE_POLYLINE:
    case DGL_CURVE_PSLIST: {
      auto* list = static_cast<dglCurvePolyline*>(curve->data);
      for (int32_t i = 0; i < list->pointCount; i++) pass.point(list->points[i]);
      break;
    }
    default:
      dpgError(pass.matrix ? 9059 : 9058, 1, "Unknown curve type!\n");
  }
}

void applyToTorus(const Pass& pass, dglSurfaceTorus* torus) {
  pass.point(torus->point);
  for (double* axis :
       {torus->majorAxisX, torus->majorAxisY, torus->minorAxisX, torus->minorAxisY}) {
    pass.direction(axis);
  }
  pass.unit(torus->majorAxisZ);
  pass.unit(torus->minorAxisZ);
  vec3::copy(torus->unitMajorAxisX, torus->majorAxisX);
  vec3::copy(torus->unitMajorAxisY, torus->majorAxisY);
  vec3::normalise(torus->unitMajorAxisX);
  vec3::normalise(torus->unitMajorAxisY);
}

// Corrects a surface after a transform that mirrors. (Derivative by u) x (derivative by v) then
// points to the other side of the surface. So the flag for its direction is reversed, and the
// offset, a distance along the normals, changes its sign. Axes of right-handed rotations are
// reversed as well.
void turnOver(dglSurface* surface) {
  surface->flags ^= DGL_SURFACE_BACKWARD;
  surface->offset = -surface->offset;
  switch (surface->type) {
    case DGL_SURFACE_PLANE: {
      auto* frame = static_cast<dglSurfaceFrame*>(surface->data);
      vec3::scale(frame->axisZ, -1);
      break;
    }
    case DGL_SURFACE_REVOLVE:
      vec3::scale(static_cast<dglSurfaceRevolve*>(surface->data)->axis, -1);
      break;
    case DGL_SURFACE_TORUS:
      vec3::scale(static_cast<dglSurfaceTorus*>(surface->data)->majorAxisZ, -1);
      [[fallthrough]];
    case DGL_SURFACE_SPHERE:
      surface->flags ^= DGL_SURFACE_NORMAL_REVERSED;
  }
}

void apply(const Pass& pass, dglSurface* surface, uint32_t mask) {
  if (!surface || !surface->data || isDone(surface->flags, mask)) return;
  switch (surface->type) {
    case DGL_SURFACE_CONE:
    case DGL_SURFACE_CYLINDER:
    case DGL_SURFACE_SPHERE:
    case DGL_SURFACE_PLANE: {
      static_assert(offsetof(dglSurfaceCone, frame) == 0);
      auto* frame = static_cast<dglSurfaceFrame*>(surface->data);
      pass.point(frame->point);
      pass.direction(frame->axisX);
      pass.direction(frame->axisY);
      surface->type == DGL_SURFACE_PLANE ? pass.unit(frame->axisZ) : pass.direction(frame->axisZ);
      break;
    }
    case DGL_SURFACE_EXTRUSION: {
      auto* extrusion = static_cast<dglSurfaceExtrusion*>(surface->data);
      apply(pass, extrusion->curve, mask);
      pass.direction(extrusion->direction);
      break;
    }
    case DGL_SURFACE_NURB: {
      auto* nurb = static_cast<dnrbSurface*>(surface->data);
      for (int32_t u = 0; u < nurb->net->controlPointCountU; u++) {
        for (int32_t v = 0; v < nurb->net->controlPointCountV; v++) {
          pass.controlPoint(nurb->net->rows[u][v], nurb->rational);
        }
      }
      dnrbSurfaceForgetSamples(nurb);
      break;
    }
    case DGL_SURFACE_REVOLVE: {
      auto* revolve = static_cast<dglSurfaceRevolve*>(surface->data);
      apply(pass, revolve->curve, mask);
      pass.point(revolve->point);
      pass.unit(revolve->axis);
      pass.unit(revolve->planeNormal);
      break;
    }
    case DGL_SURFACE_RULED: {
      auto* ruled = static_cast<dglSurfaceRuled*>(surface->data);
      apply(pass, ruled->curve1, mask);
      apply(pass, ruled->curve2, mask);
      break;
    }
    case DGL_SURFACE_TORUS:
      applyToTorus(pass, static_cast<dglSurfaceTorus*>(surface->data));
      break;
    default:
      dpgError(pass.matrix ? 9061 : 9060, 1, "Unknown surface type!\n");
  }
  if (surface->flags & DGL_SURFACE_OFFSET) surface->offset *= pass.meanScale();
  if (pass.isMirror()) turnOver(surface);
  surface->flags |= mask;
}

void apply(const Pass& pass, dglMSCurve* msCurve, uint32_t mask) {
  if (msCurve) apply(pass, msCurve->curve, mask);
}

void apply(const Pass& pass, dglEdge* edge, uint32_t mask) { apply(pass, edge->edge, mask); }

void apply(const Pass& pass, dglLoop* loop, uint32_t mask) {
  for (dglEdge* edge = loop->edges; edge; edge = edge->next) apply(pass, edge, mask);
}

void apply(const Pass& pass, dglFace* face, uint32_t mask) {
  apply(pass, face->surface, mask);
  apply(pass, face->secondarySurface, mask);
  for (dglLoop* loop = face->loops; loop; loop = loop->next) {
    apply(pass, loop, mask);
    if (pass.isMirror() && !(face->marks & mask)) dglLoopReverse(loop);
  }
  face->marks |= mask;
}

// Clears the flag kOnce, which says that a curve was already changed in this call, in a curve and
// in all curves that it contains.
void forget(dglCurve* curve) {
  if (!curve || !(curve->flags & kOnce)) return;
  curve->flags &= ~kOnce;
  if (curve->type != DGL_CURVE_COMPOSITE) return;
  const auto* composite = static_cast<const dglCurveComposite*>(curve->data);
  for (int32_t i = 0; i < composite->curveCount; i++) forget(composite->curves[i]);
}

void forget(dglSurface* surface) {
  if (!surface || !(surface->flags & kOnce)) return;
  surface->flags &= ~kOnce;
  if (surface->type == DGL_SURFACE_EXTRUSION) {
    forget(static_cast<dglSurfaceExtrusion*>(surface->data)->curve);
  } else if (surface->type == DGL_SURFACE_REVOLVE) {
    forget(static_cast<dglSurfaceRevolve*>(surface->data)->curve);
  } else if (surface->type == DGL_SURFACE_RULED) {
    forget(static_cast<dglSurfaceRuled*>(surface->data)->curve1);
    forget(static_cast<dglSurfaceRuled*>(surface->data)->curve2);
  }
}

void forget(dglMSCurve* msCurve) {
  if (msCurve) forget(msCurve->curve);
}

void forget(dglEdge* edge) { forget(edge->edge); }

void forget(dglLoop* loop) {
  for (dglEdge* edge = loop->edges; edge; edge = edge->next) forget(edge);
}

void forget(dglFace* face) {
  face->marks &= ~kOnce;
  forget(face->surface);
  forget(face->secondarySurface);
  for (dglLoop* loop = face->loops; loop; loop = loop->next) forget(loop);
}

template <class Record>
void run(const Pass& pass, Record* record, uint32_t mask) {
  apply(pass, record, mask ? mask : kOnce);
  if (!mask) forget(record);
}

// Scales or transforms the point and the axes of a datum (a reference point, axis or plane), unless
// `flags` already has a bit of `mask`, which says that this was done before.
void applyToDatum(const Pass& pass, double point[3], std::initializer_list<double*> axes,
                  uint32_t* flags, uint32_t mask) {
  constexpr uint32_t kAxesHaveLength = 0x1;
  if (*flags & mask) return;
  pass.point(point);
  for (double* axis : axes) {
    if (*flags & kAxesHaveLength) {
      pass.direction(axis);
    } else {
      const double length = vec3::length(axis);
      pass.unit(axis);
      if (pass.matrix) vec3::scale(axis, length);
    }
  }
  *flags |= mask;
}

}  // namespace

void dglCurveScale(dglCurve* curve, double scale, uint32_t mask) { run({scale}, curve, mask); }

void dglCurveTransform(dglCurve* curve, const double matrix[16], uint32_t mask) {
  run({1, matrix}, curve, mask);
}

void dglSurfaceScale(dglSurface* surface, double scale, uint32_t mask) {
  run({scale}, surface, mask);
}

uint32_t dglSurfaceTransform(dglSurface* surface, const double matrix[16], uint32_t mask) {
  run({1, matrix}, surface, mask);
  return surface->flags;
}

void dglEdgeScale(dglEdge* edge, double scale, uint32_t mask) { run({scale}, edge, mask); }

void dglEdgeTransform(dglEdge* edge, const double matrix[16], uint32_t mask) {
  run({1, matrix}, edge, mask);
}

void dglMSCurveScale(dglMSCurve* msCurve, double scale, uint32_t mask) {
  run({scale}, msCurve, mask);
}

void dglMSCurveTransform(dglMSCurve* msCurve, const double matrix[16], uint32_t mask) {
  run({1, matrix}, msCurve, mask);
}

void dglLoopScale(dglLoop* loop, double scale, uint32_t mask) { run({scale}, loop, mask); }

void dglLoopTransform(dglLoop* loop, const double matrix[16], uint32_t mask) {
  run({1, matrix}, loop, mask);
}

void dglFaceScale(dglFace* face, double scale, uint32_t mask) { run({scale}, face, mask); }

void dglFaceTransform(dglFace* face, const double matrix[16], uint32_t mask) {
  run({1, matrix}, face, mask);
}

void dglPSCurveTransform(dglCurve* curve, const double matrix[16]) {
  run({1, matrix, true}, curve, 0);
}

void dglFaceTransformPSCurves(dglFace* face, const double matrix[16]) {
  const Pass pass = {1, matrix, true};
  const auto forEachCurve = [face](auto action) {
    for (dglLoop* loop = face->loops; loop; loop = loop->next) {
      for (dglEdge* edge = loop->edges; edge; edge = edge->next) {
        action(edge->primaryPSCurve);
        action(edge->secondaryPSCurve);
      }
    }
  };
  forEachCurve([&](dglCurve* curve) { apply(pass, curve, kOnce); });
  forEachCurve([](dglCurve* curve) { forget(curve); });
}

void dglPointScale(double point[3], uint32_t* flags, double scale, uint32_t mask) {
  applyToDatum({scale}, point, {}, flags, mask);
}

void dglPointTransform(double point[3], uint32_t* flags, const double matrix[16], uint32_t mask) {
  applyToDatum({1, matrix}, point, {}, flags, mask);
}

void dglDatumAxisScale(double point[3], double axis[3], uint32_t* flags, double scale,
                       uint32_t mask) {
  applyToDatum({scale}, point, {axis}, flags, mask);
}

void dglDatumAxisTransform(double point[3], double axis[3], uint32_t* flags,
                           const double matrix[16], uint32_t mask) {
  applyToDatum({1, matrix}, point, {axis}, flags, mask);
}

void dglDatumCsysScale(double point[3], double axisX[3], double axisZ[3], uint32_t* flags,
                       double scale, uint32_t mask) {
  applyToDatum({scale}, point, {axisX, axisZ}, flags, mask);
}

void dglDatumCsysTransform(double point[3], double axisX[3], double axisZ[3], uint32_t* flags,
                           const double matrix[16], uint32_t mask) {
  applyToDatum({1, matrix}, point, {axisX, axisZ}, flags, mask);
}
