// Prepares the loops of a face: afterwards each is a closed outline in the parameter plane.

#include <algorithm>
#include <cinttypes>
#include <cmath>

#include "foundation/dpg/error.h"
#include "geometry/dgl/curve.h"
#include "geometry/dgl/dump.h"
#include "geometry/dgl/edge.h"
#include "geometry/dgl/edge_list.h"
#include "geometry/dgl/edge_split.h"
#include "geometry/dgl/face.h"
#include "geometry/dgl/face_check.h"
#include "geometry/dgl/loop.h"
#include "geometry/dgl/loops/loop_info.h"
#include "geometry/dgl/loops/loop_seam.h"
#include "geometry/dgl/ms_curve.h"
#include "geometry/dgl/settings.h"
#include "geometry/dgl/surface_eval.h"

namespace {

// Splits the edges that pass through a pole, where many parameters are one point in space, since
// their curves would jump there in the parameter plane.
void splitAtPoles(const dglFace* face, const dglLoopPlane& plane) {
  for (int direction = 0; direction < 2; direction++) {
    for (const double value : plane.poles[direction]) {
      double uv[2], point[3];
      uv[1 - direction] = value;
      uv[direction] = plane.origin[direction];
      if (dglSurfaceGetPoint(face->surface, uv, point)) continue;
      for (dglLoop* loop = face->loops; loop; loop = loop->next) {
        dglLoopOrientInSpace(loop, plane.limits.tolerance);
        for (dglEdge* edge = loop->edges; edge; edge = edge->next) {
          if (edge->primaryPSCurve || !edge->edge || !edge->edge->curve) continue;
          if (dglEdgeSplitAtPoint(face, edge, point, plane.limits.tolerance)) edge = edge->next;
        }
      }
    }
  }
}

double extent(const dglLoopInfo& info, int direction) {
  return info.box[direction + 2] - info.box[direction];
}

double middleOf(const dglLoopInfo& info, int direction) {
  return 0.5 * (info.box[direction] + info.box[direction + 2]);
}

// If the surface is closed in u (`direction` 0) or v (1), moves all loops by whole periods of this
// parameter: the widest one into the first period, the others next to it. If any loop encloses the
// others, it is the widest one.
void unitePeriods(std::vector<dglLoopInfo>* infos, int direction) {
  if (!infos->front().plane->closed[direction]) return;
  const auto widest = std::max_element(infos->begin(), infos->end(),
                                       [=](const dglLoopInfo& a, const dglLoopInfo& b) {
                                         return extent(a, direction) < extent(b, direction);
                                       });
  dglLoopInfoShift(&*widest, direction, -std::floor(middleOf(*widest, direction)));
  const double middle = middleOf(*widest, direction);
  for (dglLoopInfo& info : *infos) {
    dglLoopInfoShift(&info, direction, std::round(middle - middleOf(info, direction)));
  }
}

// Moves all loops into the same period of a closed surface, and closes the gaps of those that don't
// go round the surface.
void settleLoops(const dglFace* face, std::vector<dglLoopInfo>* infos) {
  for (int direction = 0; direction < 2; direction++) unitePeriods(infos, direction);
  for (dglLoopInfo& info : *infos) {
    if (dglLoopInfoGoesRound(info, 0) || dglLoopInfoGoesRound(info, 1)) continue;
    dglLoopInfoCloseGaps(face, &info);
  }
}

// If any edge has a curve in the parameters of the secondary surface (the same shape in another
// form), gives one to all edges.
void completeSecondary(const dglFace* face, double tolerance) {
  bool any = false;
  std::vector<dglEdge*> lacking;
  for (const dglLoop* loop = face->loops; loop; loop = loop->next) {
    for (dglEdge* edge = loop->edges; edge; edge = edge->next) {
      any |= edge->secondaryPSCurve != nullptr;
      if (!edge->secondaryPSCurve && edge->primaryPSCurve) lacking.push_back(edge);
    }
  }
  if (!any || !face->secondarySurface) return;
  for (dglEdge* edge : lacking) dglEdgeBuildSecondaryPSCurve(face, edge, tolerance);
}

void publishEdges(dglFace* face) {
  dglEdgeList* list = face->publishEdges ? dglFaceGetEdgeList(face) : nullptr;
  if (!list) return;
  dglEdgeListAddFaceEdges(list, face);
  face->publishEdges = 0;
}

}  // namespace

int dglFaceResolveLoops(dglFace* face, const dglSettings& limits) {
  if (!face->surface) return -1;
  if (!face->loops) {
    dglLoop* loop = dglLoopCreate();
    dglFaceAddLoop(face, loop);
    if (!loop->face) {
      dglLoopDelete(loop);
      return -1;
    }
  }
  const dglLoopPlane plane(face->surface, limits);
  splitAtPoles(face, plane);
  std::vector<dglLoopInfo> infos;
  for (dglLoop* loop = face->loops; loop; loop = loop->next) {
    dglLoopInfo info;
    if (dglLoopInfoCreate(face, &plane, loop, &info) == 0) {
      infos.push_back(std::move(info));
    } else {
      dpgError(9064, 1, "Failed to generate required loop edge information for face %" PRIxPTR "\n",
               reinterpret_cast<uintptr_t>(face));
      dglFaceDump(face, limits, 4);
    }
  }
  if (infos.empty()) return -1;

  settleLoops(face, &infos);
  for (int direction = 0; direction < 2; direction++) {
    if (!dglFaceNeedsSeam(infos, direction)) continue;
    const double x = dglLoopInfoFindSeamPosition(infos, direction);
    if (dglFaceJoinSeamLoops(face, &infos, direction, x)) return -1;
    settleLoops(face, &infos);
  }
  completeSecondary(face, limits.tolerance);
  publishEdges(face);
  return 0;
}
