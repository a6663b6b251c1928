#include "geometry/dgl/loops/loop_info.h"

#include <algorithm>
#include <cassert>
#include <cmath>
#include <utility>

#include "foundation/dpg/error.h"
#include "geometry/dgl/box.h"
#include "geometry/dgl/breaks.h"
#include "geometry/dgl/curve.h"
#include "geometry/dgl/curve_eval.h"
#include "geometry/dgl/edge.h"
#include "geometry/dgl/face.h"
#include "geometry/dgl/init.h"
#include "geometry/dgl/loop.h"
#include "geometry/dgl/ms_curve.h"
#include "geometry/dgl/period.h"
#include "geometry/dgl/pole.h"
#include "geometry/dgl/settings.h"
#include "geometry/dgl/spaces/parameter_map.h"
#include "geometry/dgl/surface.h"
#include "geometry/dgl/surface_eval.h"
#include "geometry/dgl/transform.h"
#include "geometry/dmd/vector.h"

// ---- The plane

dglLoopPlane::dglLoopPlane(const dglSurface* surface, const dglSettings& limits)
    : surface(surface), limits(limits) {
  const double* const ranges[2] = {surface->rangeU, surface->rangeV};
  for (int i = 0; i < 2; i++) {
    const double period = dglSurfaceGetPeriod(surface, i);
    const double span = ranges[i][1] - ranges[i][0];
    closed[i] = period > 0;
    origin[i] = ranges[i][0];
    unit[i] = closed[i] ? period : span == 0 ? 1 : span;
    poles[i] = dglSurfaceFindPoles(surface, i, limits.tolerance);
  }
}

bool dglLoopPlane::isPole(int direction, const dglLoopPlace& place) const {
  const int across = 1 - direction;
  return dglSurfaceIsPole(surface, direction, toSurface(across, place[across]), limits.tolerance);
}

bool dglLoopPlane::isBelow(int direction) const {
  return dglSurfaceIsForward(surface) == (direction == 0);
}

// ---- Records

dglEdge* dglEdgeGetPartner(const dglEdge* edge) {
  if (!edge->edge) return nullptr;
  return edge->edge->firstEdge == edge ? edge->edge->secondEdge : edge->edge->firstEdge;
}

void dglCurveMarkPole(dglCurve* curve, int direction) {
  curve->flags |= DGL_CURVE_POLE | (direction == 0 ? DGL_CURVE_POLE_V_START | DGL_CURVE_POLE_V_END
                                                   : DGL_CURVE_POLE_U_START | DGL_CURVE_POLE_U_END);
}

namespace {

dglCurve* curveInSpace(const dglEdge* edge) { return edge->edge ? edge->edge->curve : nullptr; }

bool readPlace(const dglLoopPlane* plane, const dglCurve* curve, double t, dglLoopPlace* place) {
  double point[3];
  if (dglCurveGetPoint(curve, t, point)) return false;
  for (int i = 0; i < 2; i++) (*place)[i] = (point[i] - plane->origin[i]) / plane->unit[i];
  return std::isfinite((*place)[0]) && std::isfinite((*place)[1]);
}

// Makes sure that no other edge shares this edge's curve in the parameter plane, since the curve
// will be moved: a shared curve is replaced by a copy. False when the copy fails.
bool ownPsCurve(dglEdge* edge) {
  if (edge->primaryPSCurve->refCount <= 1) return true;
  dglCurve* copy = dglCurveCopy(edge->primaryPSCurve, nullptr);
  if (!copy) return false;
  dglEdgeSetPSCurve(edge, copy);
  return true;
}

// At a pole, every u (or v) leads to the same point in space, so the ends of a list of points may
// have any value there. Gives them that of the point beside them, with which the edge runs straight
// into the pole. Returns false if the list has nothing but its ends, at two different poles.
bool straightenAtPoles(const dglLoopPlane& plane, dglCurve* curve) {
  if (curve->type != DGL_CURVE_PSLIST || curve->flags & DGL_CURVE_POLE) return true;
  const auto* list = static_cast<const dglCurvePolyline*>(curve->data);
  const int last = list->pointCount - 1;
  if (last < 1) return true;
  const auto placeOf = [&](int i) {
    const double* point = list->points[i];
    return dglLoopPlace{(point[0] - plane.origin[0]) / plane.unit[0],
                        (point[1] - plane.origin[1]) / plane.unit[1]};
  };
  for (int direction = 0; direction < 2; direction++) {
    if (plane.poles[direction].empty()) continue;
    const int across = 1 - direction;
    for (const auto& [end, beside] : {std::pair(0, 1), {last, last - 1}}) {
      if (!plane.isPole(direction, placeOf(end))) continue;
      if (!plane.isPole(direction, placeOf(beside))) {
        list->points[end][direction] = list->points[beside][direction];
      } else if (last == 1) {
        return std::fabs(placeOf(end)[across] - placeOf(beside)[across]) < kLoopNear;
      }
    }
  }
  return true;
}

// Whether a list of points in the parameter plane goes round a closed surface more than once from
// one point to the next. That only happens where the surface nearly is a single point, next to a
// pole, and such a list doesn't tell how the edge runs.
bool jumps(const dglLoopPlane& plane, const dglCurve* curve) {
  constexpr double kMost = 1.5;  // in periods
  if (curve->type != DGL_CURVE_PSLIST) return false;
  const auto* list = static_cast<const dglCurvePolyline*>(curve->data);
  for (int i = 1; i < list->pointCount; i++) {
    for (int k = 0; k < 2; k++) {
      const double step = std::fabs(list->points[i][k] - list->points[i - 1][k]);
      if (plane.closed[k] && !(step <= kMost * std::fabs(plane.unit[k]))) return true;
    }
  }
  return false;
}

// An edge can have a list of points in the parameter plane and a curve in space. Both should have
// the same ends in space. Whether any end of the list is further than `tolerance` away from that of
// the curve.
bool missesEnds(const dglSurface* surface, const dglEdge* edge, double tolerance) {
  const dglCurve *curve = curveInSpace(edge), *list = edge->primaryPSCurve;
  if (!curve || list->type != DGL_CURVE_PSLIST || list->flags & DGL_CURVE_POLE) return false;
  for (int end = 0; end < 2; end++) {
    double corner[3], uv[3], point[3];
    if (dglCurveGetPoint(curve, curve->range[edge->edgeSense ? end : !end], corner) ||
        dglCurveGetPoint(list, list->range[end], uv) || dglSurfaceGetPoint(surface, uv, point)) {
      return false;
    }
    if (squaredLength(dmdVector(point) - corner) > tolerance * tolerance) return true;
  }
  return false;
}

// In the parameter plane, an edge may have only a list of points. Near the apex of a cone, the ends
// of such a list can be far from where the edges meet. Where that leaves a wide gap between two
// edges, computes their curves in the parameter plane again from those in space. False after a
// reported error.
bool mendCorners(const dglFace* face, dglLoopInfo* info) {
  constexpr double kWide = 0.01;  // in periods
  const dglLoopPlane& plane = *info->plane;
  const size_t count = info->edges.size();
  bool isChanged = false;
  for (size_t i = 0; i < count; i++) {
    const size_t next = (i + 1) % count;
    const dglLoopPlace &end = info->ends[i], &start = info->starts[next];
    bool isWide = false;
    for (int k = 0; k < 2; k++) {
      const double gap = start[k] - end[k];
      isWide |= std::fabs(plane.closed[k] ? gap - std::round(gap) : gap) > kWide &&
                !(plane.isPole(k, start) && plane.isPole(k, end));
    }
    if (!isWide) continue;
    for (dglEdge* edge : {info->edges[i], info->edges[next]}) {
      if (!missesEnds(face->surface, edge, plane.limits.tolerance)) continue;
      isChanged |= dglEdgeProjectAgain(face, edge, plane.limits.tolerance);
    }
  }
  if (!isChanged) return true;
  if (!dglLoopInfoUpdate(info)) return false;
  dglLoopInfoChainPSCurves(info);
  return true;
}

}  // namespace

bool dglEdgeProjectAgain(const dglFace* face, dglEdge* edge, double tolerance) {
  dglCurve* before = edge->primaryPSCurve;
  const uint8_t prefer = edge->prefer;
  before->refCount++;
  dglEdgeSetPSCurve(edge, nullptr);
  const bool isDone = dglEdgeBuildPSCurve(face, edge, tolerance) == 0;
  if (!isDone) dglEdgeSetPSCurve(edge, before);
  edge->prefer = prefer;
  dglCurveRelease(before);
  return isDone;
}

bool dglLoopInfoUpdate(dglLoopInfo* info) {
  info->edges.clear();
  for (dglEdge* edge = info->loop->edges; edge; edge = edge->next) info->edges.push_back(edge);
  info->starts.resize(info->edges.size());
  info->ends.resize(info->edges.size());
  for (size_t i = 0; i < info->edges.size(); i++) {
    const dglCurve* curve = info->edges[i]->primaryPSCurve;
    assert(curve && curve->refCount == 1);
    if (!readPlace(info->plane, curve, curve->range[0], &info->starts[i]) ||
        !readPlace(info->plane, curve, curve->range[1], &info->ends[i])) {
      dpgError(DGL_ERROR_GEOMETRY, 1, "An edge doesn't lie in its surface's parameters\n");
      return false;
    }
  }
  return true;
}

int dglLoopInfoCreate(const dglFace* face, const dglLoopPlane* plane, dglLoop* loop,
                      dglLoopInfo* info) {
  const double tolerance = plane->limits.tolerance;
  if (!loop->edges && dglLoopBuildDefault(face, loop, tolerance)) return -1;
  bool anyInSpace = false, anyInPlane = false;
  for (const dglEdge* edge = loop->edges; edge; edge = edge->next) {
    if (!curveInSpace(edge) && !edge->primaryPSCurve) {
      return dpgError(9065, 1, "Coedge has no Edge or PS curve\n");
    }
    anyInSpace |= curveInSpace(edge) != nullptr;
    anyInPlane |= edge->primaryPSCurve != nullptr;
  }
  for (dglEdge* edge = loop->edges; edge; edge = edge->next) {
    if (!edge->primaryPSCurve && dglEdgeBuildPSCurve(face, edge, tolerance)) return -1;
    if (!ownPsCurve(edge)) return -1;
    const bool isUsable =
        !jumps(*plane, edge->primaryPSCurve) && straightenAtPoles(*plane, edge->primaryPSCurve);
    if (!isUsable && curveInSpace(edge)) dglEdgeProjectAgain(face, edge, tolerance);
    if (curveInSpace(edge) || edge->primaryPSCurve->flags & DGL_CURVE_POLE) continue;
    dglMSCurve* made = dglEdgeBuildMSCurve(face, edge, tolerance);
    if (made && anyInSpace) made->flags |= DGL_MSCURVE_FROM_PS;
  }
  info->plane = plane;
  info->loop = loop;
  if (!dglLoopInfoUpdate(info)) return -1;
  if (!anyInPlane) dglLoopInfoOrient(info);
  dglLoopInfoChainPSCurves(info);
  return mendCorners(face, info) ? 0 : -1;
}

void dglLoopInfoCompute(dglLoopInfo* info) {
  double box[6], place[3];
  dglBoxClear(box);
  for (const dglEdge* edge : info->edges) {
    const dglCurve* curve = edge->primaryPSCurve;
    for (const double t : dglCurveSampleParameters(curve)) {
      if (dglCurveGetPoint(curve, t, place) == 0) dglBoxAddPoint(box, place);
    }
  }
  const size_t count = info->edges.size();
  for (int i = 0; i < 2; i++) {
    info->box[i] = (box[i] - info->plane->origin[i]) / info->plane->unit[i];
    info->box[i + 2] = (box[i + 3] - info->plane->origin[i]) / info->plane->unit[i];
    info->maxGap[i] = 0;
    for (size_t k = 0; k < count; k++) {
      const double gap = info->starts[k][i] - info->ends[(k + count - 1) % count][i];
      if (std::fabs(gap) > std::fabs(info->maxGap[i])) info->maxGap[i] = gap;
    }
  }
}

void dglLoopInfoReverse(dglLoopInfo* info) {
  dglLoopReverse(info->loop);
  std::reverse(info->edges.begin(), info->edges.end());
  std::swap(info->starts, info->ends);
  std::reverse(info->starts.begin(), info->starts.end());
  std::reverse(info->ends.begin(), info->ends.end());
  for (double& gap : info->maxGap) gap = -gap;
}

void dglLoopInfoShiftEdge(dglLoopInfo* info, size_t index, int direction, double periods) {
  if (periods == 0) return;
  assert(info->plane->closed[direction] && periods == std::round(periods));
  double matrix[16];
  dglMatrixSetIdentity(matrix);
  matrix[12 + direction] = periods * info->plane->unit[direction];
  dglPSCurveTransform(info->edges[index]->primaryPSCurve, matrix);
  info->starts[index][direction] += periods;
  info->ends[index][direction] += periods;
}

void dglLoopInfoShift(dglLoopInfo* info, int direction, double periods) {
  for (size_t i = 0; i < info->edges.size(); i++) {
    dglLoopInfoShiftEdge(info, i, direction, periods);
  }
  info->box[direction] += periods;
  info->box[direction + 2] += periods;
}

bool dglLoopInfoFindPartnerType(const dglLoopInfo& info, uint8_t* type) {
  *type = DGL_LOOP_UNKNOWN;
  for (size_t i = info.edges.size(); i-- > 0;) {
    const dglEdge* partner = dglEdgeGetPartner(info.edges[i]);
    if (!partner) continue;
    if (partner->loop) *type = partner->loop->type;
    return true;
  }
  return false;
}
