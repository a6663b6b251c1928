#include "geometry/dgl/edge_split.h"

#include <algorithm>
#include <cassert>
#include <cstdlib>
#include <string>
#include <vector>

#include "foundation/dpg/error.h"
#include "geometry/dgl/box.h"
#include "geometry/dgl/curve.h"
#include "geometry/dgl/curve_eval.h"
#include "geometry/dgl/curve_part.h"
#include "geometry/dgl/dump.h"
#include "geometry/dgl/edge.h"
#include "geometry/dgl/edge_list.h"
#include "geometry/dgl/face.h"
#include "geometry/dgl/loop.h"
#include "geometry/dgl/loops/loop_info.h"
#include "geometry/dgl/ms_curve.h"
#include "geometry/dgl/search/find.h"
#include "geometry/dgl/search/search.h"
#include "geometry/dgl/surface_eval.h"
#include "mesh/dot/lod.h"

namespace {

enum class Part { FIRST, SECOND };

double parameterAt(const dglCurve* curve, double share) {
  return curve->range[0] + share * (curve->range[1] - curve->range[0]);
}

// Trims a curve at `t` to its first or second part, in the direction in which it runs. A flag can
// say that an end of the curve lies at a pole, where a whole side of the surface is one point. For
// the cut end it is cleared, unless the whole curve lies at the pole.
void keep(dglCurve* curve, double t, Part part) {
  constexpr uint32_t kStarts = DGL_CURVE_POLE_U_START | DGL_CURVE_POLE_V_START;
  constexpr uint32_t kEnds = DGL_CURVE_POLE_U_END | DGL_CURVE_POLE_V_END;
  const double cut = dglCurveOwnParameter(curve, t);
  const bool isUpper = (part == Part::SECOND) == dglCurveIsForward(curve);
  const double range[2] = {isUpper ? cut : curve->range[0], isUpper ? curve->range[1] : cut};
  if (!(curve->flags & DGL_CURVE_POLE)) curve->flags &= isUpper ? ~kStarts : ~kEnds;
  dglCurveCalculateInfo(curve, range);
}

// Cuts the curves that two neighbouring edges have in the parameter plane at their parameter `t`.
// Before the call, both edges have a copy of the whole curve; afterwards `first`, which comes first
// in the loop, has the first part and `second` the other one.
void cutPsCurves(const dglFace* face, dglEdge* first, dglEdge* second, double t, double tolerance) {
  keep(first->primaryPSCurve, t, Part::FIRST);
  keep(second->primaryPSCurve, t, Part::SECOND);
  if (!first->secondaryPSCurve && !second->secondaryPSCurve) return;
  dglEdgeBuildSecondaryPSCurve(face, first, tolerance);
  dglEdgeBuildSecondaryPSCurve(face, second, tolerance);
}

void insert(dglEdge** link, dglLoop* loop, dglEdge* edge) {
  edge->next = *link;
  edge->loop = loop;
  *link = edge;
}

// Numbers the pieces of a curve that was cut. They keep the curve's id, so the new piece `rest`
// gets a second number (the sub-id) that no other piece with this id has.
void numberPieces(const dglFace* face, dglMSCurve* curve, dglMSCurve* rest) {
  const char* id = dpgAttrListGetId(&curve->attributes);
  if (!id) return;
  int last = 0;
  if (!dpgAttrListGetSId(&curve->attributes)) dpgAttrListSetSId(&curve->attributes, "0");
  for (const dglLoop* loop = face->loops; loop; loop = loop->next) {
    for (const dglEdge* edge = loop->edges; edge; edge = edge->next) {
      if (!edge->edge || dpgAttrListGetId(&edge->edge->attributes) != id) continue;
      const char* number = dpgAttrListGetSId(&edge->edge->attributes);
      if (number) last = std::max(last, atoi(number));
    }
  }
  dpgAttrListSetSId(&rest->attributes, std::to_string(last + 1).c_str());
}

// Two faces that meet have an edge each on the same curve in space. `partner` is one of these
// edges. Finds the parameter `t` at which its curve in the parameter plane passes `point`, a point
// in space. `share` is the approximate position on that curve, from 0 to 1. Returns false after a
// warning when there is no such parameter. Returns true, with `t` unchanged, when the partner has
// no curve in the parameter plane.
bool findOnPartner(const dglEdge* partner, double share, const double point[3], double tolerance,
                   double* t) {
  const dglFace* face = partner->loop ? partner->loop->face : nullptr;
  const dglCurve* curve = partner->primaryPSCurve;
  if (!face || !face->surface) {
    dpgWarning(1, "Failed to split second coedge - no surface\n");
    return false;
  }
  if (!curve) return true;
  const double guess = parameterAt(curve, share);
  double near[3], uv[3] = {}, foot[3];
  if (dglCurveGetPoint(curve, guess, near) ||
      dglSurfaceFindPoint(face->surface, near, point, tolerance, uv, foot, nullptr, nullptr) < 1) {
    dpgWarning(1, "Failed to split second coedge - failed to find surface point\n");
    return false;
  }
  if (dglCurveFindPoint(curve, &guess, uv, tolerance, t, foot) < 1 || *t <= curve->range[0] ||
      *t >= curve->range[1]) {
    dpgWarning(1, "Failed to split second coedge - failed to find pscurve point\n");
    return false;
  }
  return true;
}

// Two faces that meet have an edge each on the same curve in space. When that curve was cut for one
// edge, this function cuts the other edge, `partner`, in two. The new edge uses `rest`, the cut-off
// part of the curve. It comes before the partner in the loop when `isRestFirst` is true, else after
// it.
void splitPartner(dglEdge* partner, bool isRestFirst, dglMSCurve* rest, double t,
                  double tolerance) {
  const dglFace* face = partner->loop->face;
  dglEdge* added = dglEdgeCreate(rest, partner->edgeSense, nullptr);
  added->prefer = partner->prefer;
  if (partner->primaryPSCurve) {
    dglEdgeSetPSCurve(added, dglCurveCopy(partner->primaryPSCurve, nullptr));
    isRestFirst ? cutPsCurves(face, added, partner, t, tolerance)
                : cutPsCurves(face, partner, added, t, tolerance);
  }
  dglEdge** link = isRestFirst ? &partner->loop->edges : &partner->next;
  while (isRestFirst && *link != partner) link = &(*link)->next;
  insert(link, partner->loop, added);
}

// Returns all edges that use the curve.
std::vector<dglEdge*> listUses(const dglMSCurve* curve) {
  std::vector<dglEdge*> uses = {curve->firstEdge};
  if (curve->secondEdge) uses.push_back(curve->secondEdge);
  for (dglEdge* edge = curve->furtherEdges; edge; edge = edge->nextFurther) uses.push_back(edge);
  return uses;
}

// Cuts the curve in space that an edge uses at the parameter `t`, and with it all other edges that
// use this curve. `rest` is the new edge that follows `edge` in the loop. It comes with a copy of
// the whole curve, which is cut down to the second part.
void cutMsCurve(const dglFace* face, dglEdge* edge, dglEdge* rest, double t, const double point[3],
                double tolerance) {
  dglMSCurve* curve = edge->edge;
  const bool along = edge->edgeSense;
  for (dglEdge* partner : listUses(curve)) {
    if (partner == edge) continue;
    const bool isSameWay = partner->edgeSense == edge->edgeSense;
    const double share =
        (t - curve->curve->range[0]) / (curve->curve->range[1] - curve->curve->range[0]);
    double tPartner = 0;
    if (findOnPartner(partner, partner->edgeSense ? share : 1 - share, point, tolerance,
                      &tPartner)) {
      splitPartner(partner, !isSameWay, rest->edge, tPartner, tolerance);
    } else {  // the partner gets a whole curve of its own
      dglEdgeSetMSCurve(partner, dglMSCurveCopy(nullptr, curve, nullptr));
      partner->prefer = DGL_PREFER_PS;
    }
  }
  keep(curve->curve, t, along ? Part::FIRST : Part::SECOND);
  keep(rest->edge->curve, t, along ? Part::SECOND : Part::FIRST);
  dotLodSetDelete(curve->tessellation);
  curve->tessellation = nullptr;
  numberPieces(face, curve, rest->edge);
  if (curve->flags & DGL_MSCURVE_LISTED && !face->publishEdges) {
    if (dglEdgeList* list = dglFaceGetEdgeList(face)) dglEdgeListAdd(list, rest->edge);
  }
}

dglEdge* addCopy(dglEdge* edge) {
  dglEdge* rest = dglEdgeCopy(nullptr, edge, nullptr);
  insert(&edge->next, edge->loop, rest);
  return rest;
}

}  // namespace

void dglEdgeSplit(const dglFace* face, dglEdge* edge, double t, const dglSettings& limits) {
  const dglCurve* psCurve = edge->primaryPSCurve;
  assert(psCurve->range[0] < t && t < psCurve->range[1]);
  const double tolerance = limits.tolerance;
  double uv[3], point[3], foot[3], tInSpace;
  const double share = (t - psCurve->range[0]) / (psCurve->range[1] - psCurve->range[0]);
  bool found = edge->edge && edge->edge->curve && dglCurveGetPoint(psCurve, t, uv) == 0 &&
               dglSurfaceGetPoint(face->surface, uv, point) == 0;
  if (found) {
    const dglCurve* curve = edge->edge->curve;
    const double guess = parameterAt(curve, edge->edgeSense ? share : 1 - share);
    found = dglCurveFindPoint(curve, &guess, point, tolerance, &tInSpace, foot) > 0 &&
            curve->range[0] < tInSpace && tInSpace < curve->range[1];
  }
  dglEdge* rest = addCopy(edge);
  cutPsCurves(face, edge, rest, t, tolerance);
  if (found) {
    cutMsCurve(face, edge, rest, tInSpace, point, tolerance);
  } else if (edge->edge) {
    dpgWarning(1, "Failed to get edge point during coedge split\n");
    dglFaceDump(face, limits, 4);
    edge->prefer = DGL_PREFER_PS;
    dglEdgeSetMSCurve(rest, nullptr);
    rest->primaryPSCurve->flags |= DGL_CURVE_POLE;
  }
}

bool dglEdgeSplitAtPoint(const dglFace* face, dglEdge* edge, const double point[3],
                         double tolerance) {
  assert(!edge->primaryPSCurve);
  const dglCurve* curve = edge->edge->curve;
  const double reach = dglFindTolerance(tolerance, point);
  double t, foot[3], box[6];
  // An edge is only cut if `point` lies on its curve and isn't one of the ends. Two quick tests
  // find most of the other cases: whether the point is outside the curve's bounding box, and
  // whether it is at an end.
  dglBoxClear(box);
  if (dglCurveGetBoundingBox(curve, DGL_BOX_EXACT, box) == 0) {
    for (int i = 0; i < 3; i++) {
      if (point[i] < box[i] - reach || point[i] > box[i + 3] + reach) return false;
    }
  }
  for (const double end : curve->range) {
    if (dglCurveGetPoint(curve, end, foot)) return false;
    if (length(dmdVector(foot) - point) <= reach) return false;
  }
  if (dglCurveFindPoint(curve, nullptr, point, tolerance, &t, foot) < 1) return false;
  if (length(dmdVector(foot) - point) > reach) return false;
  cutMsCurve(face, edge, addCopy(edge), t, point, tolerance);
  return true;
}
