#include <algorithm>
#include <cmath>

#include "geometry/dgl/curve.h"
#include "geometry/dgl/curve_eval.h"
#include "geometry/dgl/edge.h"
#include "geometry/dgl/face.h"
#include "geometry/dgl/loops/loop_info.h"
#include "geometry/dgl/ms_curve.h"
#include "geometry/dgl/settings.h"
#include "geometry/dgl/surface_eval.h"
#include "geometry/dmd/vector.h"

namespace {

// Whether a gap between two edges is negligible, either in the parameter plane or in space. In
// space, each of the two curves may miss the corner by a tolerance.
bool isClosed(const dglSurface* surface, const dglLoopPlace& gap, const double from[3],
              const double to[3], double tolerance) {
  // A gap up to this share of the surface's parameter range is negligible if its two ends are the
  // same point in space. If that is so for a larger gap, the point is a pole, and the gap needs an
  // edge.
  constexpr double kSmall = 0.01;
  const double size = std::max(std::fabs(gap[0]), std::fabs(gap[1]));
  if (size <= kLoopNear) return true;
  double a[3], b[3];
  return size <= kSmall && dglSurfaceGetPoint(surface, from, a) == 0 &&
         dglSurfaceGetPoint(surface, to, b) == 0 &&
         squaredLength(dmdVector(b) - dmdVector(a)) <= 4 * (tolerance * tolerance);
}

// Moves one end of an edge that runs along a pole (a line of the parameter plane that is one point
// in space) to `place`, so that the edge also fills the gap beside it. False, without a change, for
// an edge that isn't at a pole.
bool stretch(dglCurve* list, bool atEnd, const double place[3]) {
  if (list->type != DGL_CURVE_PSLIST || !(list->flags & DGL_CURVE_POLE)) return false;
  const auto* data = static_cast<const dglCurvePolyline*>(list->data);
  const bool isLast = atEnd == dglCurveIsForward(list);
  std::copy_n(place, 3, data->points[isLast ? data->pointCount - 1 : 0]);
  list->flags &= ~DGL_CURVE_POINT;
  return true;
}

}  // namespace

void dglLoopInfoCloseGaps(const dglFace* face, dglLoopInfo* info) {
  const double tolerance = info->plane->limits.tolerance;
  const size_t count = info->edges.size();
  bool isChanged = false;
  for (size_t i = 0; i < count; i++) {
    dglEdge *edge = info->edges[i], *next = info->edges[(i + 1) % count];
    dglCurve *curve = edge->primaryPSCurve, *nextCurve = next->primaryPSCurve;
    const dglLoopPlace &end = info->ends[i], &start = info->starts[(i + 1) % count];
    double points[2][3];
    if (dglCurveGetPoint(curve, curve->range[1], points[0]) ||
        dglCurveGetPoint(nextCurve, nextCurve->range[0], points[1])) {
      continue;
    }
    if (isClosed(face->surface, {start[0] - end[0], start[1] - end[1]}, points[0], points[1],
                 tolerance)) {
      continue;
    }
    isChanged = true;
    int pole = -1;
    for (int k = 0; k < 2; k++) {
      if (info->plane->isPole(k, end) && info->plane->isPole(k, start)) pole = k;
    }
    if (pole >= 0 && (stretch(curve, true, points[1]) || stretch(nextCurve, false, points[0]))) {
      continue;
    }
    dglEdge* bridge = dglEdgeCreate(nullptr, 1, dglCurveCreatePSList(2, points));
    bridge->loop = edge->loop;
    bridge->next = edge->next;
    edge->next = bridge;
    if (pole >= 0) {
      dglCurveMarkPole(bridge->primaryPSCurve, pole);
    } else if (dglMSCurve* made = dglEdgeBuildMSCurve(face, bridge, tolerance)) {
      made->flags |= DGL_MSCURVE_FROM_PS;
    }
  }
  if (isChanged && dglLoopInfoUpdate(info)) dglLoopInfoCompute(info);
}
