#include "geometry/dgl/box.h"

#include <algorithm>
#include <cmath>
#include <numbers>

#include "geometry/dgl/curve.h"
#include "geometry/dgl/curve_eval.h"
#include "geometry/dgl/edge.h"
#include "geometry/dgl/face.h"
#include "geometry/dgl/loop.h"
#include "geometry/dgl/ms_curve.h"
#include "geometry/dgl/settings.h"
#include "geometry/dgl/surface.h"
#include "geometry/dgl/surface_eval.h"
#include "geometry/dnrb/curve.h"

void dglBoxClear(double box[6]) {
  std::fill_n(box, 3, kNoLimit);
  std::fill_n(box + 3, 3, -kNoLimit);
}

void dglBoxAddPoint(double box[6], const double point[3]) {
  for (int k = 0; k < 3; k++) {
    box[k] = std::min(box[k], point[k]);
    box[k + 3] = std::max(box[k + 3], point[k]);
  }
}

// ---- By kind of curve

namespace {

bool addAt(const dglCurve* curve, double t, double box[6]) {
  double point[3];
  if (dglCurveGetPoint(curve, t, point)) return false;
  dglBoxAddPoint(box, point);
  return true;
}

bool addEnds(const dglCurve* curve, double box[6]) {
  return addAt(curve, curve->range[0], box) && addAt(curve, curve->range[1], box);
}

}  // namespace

// Widens the box by an arc of a circle or ellipse. Each coordinate of the arc is a cosine of the
// parameter, so its extremes are at the ends of the range or at peaks within the range. Returns 0,
// or -1 when an end of the arc can't be computed.
int dglBoxAddArc(const dglCurve* curve, double box[6]) {
  const auto* arc = static_cast<const dglCurveEllipse*>(curve->data);
  const double *range = curve->range, pi = std::numbers::pi;
  for (int k = 0; k < 3; k++) {
    const double peak = std::atan2(arc->axisY[k], arc->axisX[k]);
    const double reach = std::hypot(arc->axisX[k], arc->axisY[k]);
    const auto isPassed = [&](double angle) {
      return angle + 2 * pi * std::ceil((range[0] - angle) / (2 * pi)) <= range[1];
    };
    if (isPassed(peak)) box[k + 3] = std::max(box[k + 3], arc->point[k] + reach);
    if (isPassed(peak + pi)) box[k] = std::min(box[k], arc->point[k] - reach);
  }
  return addEnds(curve, box) ? 0 : -1;
}

int dglBoxAddLineCurve(const dglCurve* curve, double box[6]) {
  return addEnds(curve, box) ? 0 : -1;
}

// Widens the box by the part of a polyline that the curve's range covers. Segments that the range
// covers only partly count as a whole. Always returns 0.
int dglBoxAddPointList(const dglCurve* curve, double box[6]) {
  const auto* list = static_cast<const dglCurvePolyline*>(curve->data);
  const double last = list->pointCount - 1;
  const auto first = static_cast<int32_t>(std::floor(std::clamp(curve->range[0], 0.0, last)));
  const auto end = static_cast<int32_t>(std::ceil(std::clamp(curve->range[1], 0.0, last)));
  for (int32_t i = first; i <= end; i++) dglBoxAddPoint(box, list->points[i]);
  return 0;
}

int dglPointCurveAddBox(const dglCurve* curve, double box[6]) {
  dglBoxAddPoint(box, static_cast<const dglCurvePoint*>(curve->data)->point);
  return 0;
}

void dglBoxAddControlPolygon(const dnrbControlPolygon* polygon, double box[6]) {
  for (int32_t i = 0; i < polygon->controlPointCount; i++) {
    const double* p = polygon->controlPoints[i];
    const double point[3] = {p[0] / p[3], p[1] / p[3], p[2] / p[3]};
    dglBoxAddPoint(box, point);
  }
}

int dglBoxAddNurbCurve(const dnrbCurve* curve, double box[6]) {
  dglBoxAddControlPolygon(curve->polygon, box);
  return 0;
}

namespace {

bool addExact(const dglCurve* curve, int32_t depth, double box[6]);

bool addMembers(const dglCurve* curve, int32_t depth, double box[6]) {
  const auto* composite = static_cast<const dglCurveComposite*>(curve->data);
  if (depth >= DGL_MAX_NESTING) return false;
  const double last = composite->curveCount;
  const auto first = static_cast<int32_t>(std::clamp(std::floor(curve->range[0]), 0.0, last));
  const auto end = static_cast<int32_t>(std::clamp(std::ceil(curve->range[1]), 0.0, last));
  for (int32_t i = first; i < end; i++) {
    const dglCurve* member = composite->curves[i];
    if (!member || !addExact(member, depth + 1, box)) return false;
  }
  return first < end;
}

// Widens the box by the exact extents of the curve. `depth` is the number of composite curves that
// contain this one. False when a part of the curve can't be measured or the type of the curve is
// unknown.
bool addExact(const dglCurve* curve, int32_t depth, double box[6]) {
  switch (curve->type) {
    case DGL_CURVE_CIRCLE:
    case DGL_CURVE_ELLIPSE:
      return dglBoxAddArc(curve, box) == 0;
    case DGL_CURVE_COMPOSITE:
      return addMembers(curve, depth, box);
    case DGL_CURVE_DEGENERATE:
      return dglPointCurveAddBox(curve, box) == 0;
    case DGL_CURVE_LINE:
      return dglBoxAddLineCurve(curve, box) == 0;
    case DGL_CURVE_NURB:
      return dglBoxAddNurbCurve(static_cast<const dnrbCurve*>(curve->data), box) == 0;
    case DGL_CURVE_POLYLINE:
    case DGL_CURVE_PSLIST:
      return dglBoxAddPointList(curve, box) == 0;
  }
  return false;
}

}  // namespace

int dglCompositeCurveCheckBoxes(const dglCurve* curve, double box[6]) {
  return addMembers(curve, 0, box) ? 0 : -1;
}

int dglCurveGetBoundingBox(const dglCurve* curve, uint32_t mode, double box[6]) {
  if (mode & DGL_BOX_EXACT && addExact(curve, 0, box)) return 0;
  const bool isConic = curve->type == DGL_CURVE_CIRCLE || curve->type == DGL_CURVE_ELLIPSE;
  if (mode & DGL_BOX_CONICS && isConic) return dglBoxAddArc(curve, box);
  const double start = curve->range[0], span = curve->range[1] - start;
  if (!addAt(curve, start + 0.5 * span, box)) return -1;
  if (mode & DGL_BOX_SAMPLES && !addEnds(curve, box)) return -1;
  if (!(mode & (DGL_BOX_QUARTERS | DGL_BOX_EXACT))) return 0;
  const bool added =
      addAt(curve, start + 0.25 * span, box) && addAt(curve, start + 0.75 * span, box);
  return added ? 0 : -1;
}

int dglCurveGetBox(const dglCurve* curve, uint32_t mode, double box[6]) {
  return dglCurveGetBoundingBox(curve, mode, box);
}

int dglMSCurveAddBox(const dglMSCurve* msCurve, uint32_t mode, double box[6]) {
  return msCurve->curve ? dglCurveGetBoundingBox(msCurve->curve, mode, box) : -1;
}

// ---- Surfaces, loops, faces

namespace {

bool addSurfacePoint(const dglSurface* surface, const double uv[2], double box[6]) {
  double point[3];
  if (dglSurfaceGetPoint(surface, uv, point)) return false;
  dglBoxAddPoint(box, point);
  return true;
}

bool addAlongPsCurve(const dglSurface* surface, const dglCurve* curve, uint32_t mode,
                     double box[6]) {
  const double start = curve->range[0], end = curve->range[1];
  const auto add = [&](double t) {
    double uv[3];
    return dglCurveGetPoint(curve, t, uv) == 0 && addSurfacePoint(surface, uv, box);
  };
  return add(0.5 * (start + end)) && (!(mode & DGL_BOX_SAMPLES) || (add(start) && add(end)));
}

}  // namespace

int dglSurfaceAddToBox(const dglSurface* surface, uint32_t mode, double box[6]) {
  if (surface->flags & DGL_SURFACE_FRAMELESS) return -1;
  const double *u = surface->rangeU, *v = surface->rangeV;
  const double middle[2] = {0.5 * (u[0] + u[1]), 0.5 * (v[0] + v[1])};
  if (!addSurfacePoint(surface, middle, box)) return -1;
  if (!(mode & DGL_BOX_SAMPLES)) return 0;
  for (int corner = 0; corner < 4; corner++) {
    const double uv[2] = {u[corner & 1], v[corner >> 1]};
    if (!addSurfacePoint(surface, uv, box)) return -1;
  }
  return 0;
}

int dglLoopAddToBox(const dglFace* face, const dglLoop* loop, uint32_t mode, double box[6]) {
  int status = -1;
  for (const dglEdge* edge = loop->edges; edge; edge = edge->next) {
    if (edge->edge && edge->edge->curve) {
      if (dglMSCurveAddBox(edge->edge, mode, box)) continue;
    } else if (edge->primaryPSCurve && face->surface) {
      if (!addAlongPsCurve(face->surface, edge->primaryPSCurve, mode, box)) continue;
    } else {
      continue;
    }
    // `mode` can ask to add the ends of an edge, or the exact extents of a circle or ellipse. To
    // save time, that is only done for the first edge of the loop. The other edges then add just
    // their middle points.
    mode &= ~(DGL_BOX_ENDS | DGL_BOX_CONICS);
    status = 0;
  }
  return status;
}

int dglLoopAddBox(const dglLoop* loop, uint32_t mode, double box[6]) {
  return loop->face ? dglLoopAddToBox(loop->face, loop, mode, box) : -1;
}

int dglFaceAddBox(const dglFace* face, uint32_t mode, double box[6]) {
  if (!face->surface) return -1;
  int status = -1;
  uint32_t loopMode = mode;
  for (const dglLoop* loop = mode & DGL_BOX_SAMPLES ? face->loops : nullptr; loop;
       loop = loop->next) {
    if (loop->edges && loop->type == DGL_LOOP_INNER && !(mode & DGL_BOX_EXACT)) continue;
    if (loop->edges ? dglLoopAddToBox(face, loop, loopMode, box)
                    : dglSurfaceAddToBox(face->surface, loopMode, box)) {
      continue;
    }
    status = 0;
    loopMode &= ~(DGL_BOX_ENDS | DGL_BOX_CONICS);
    if (!(mode & (DGL_BOX_QUARTERS | DGL_BOX_EXACT))) break;
  }
  return status == 0 ? 0 : dglSurfaceAddToBox(face->surface, mode, box);
}
