/*
 * Creates, copies, unlinks and frees edges, and derives an edge's missing curve from the one it
 * has. The curve in space changes only through dglEdgeSetMSCurve, which keeps two things in step:
 * the curve's reference count and its list of the edges that use it. That list is spread over
 * firstEdge, secondEdge and the chain furtherEdges, and it is filled in this order without gaps.
 */
#include "geometry/dgl/edge.h"

#include <cassert>
#include <utility>

#include "foundation/dpg/error.h"
#include "foundation/dpg/pool.h"
#include "geometry/dgl/curve.h"
#include "geometry/dgl/face.h"
#include "geometry/dgl/loop.h"
#include "geometry/dgl/ms_curve.h"
#include "geometry/dgl/spaces/curve_space.h"
#include "geometry/dgl/surface.h"

dglEdge* dglEdgeAlloc() {
  dglEdge* edge = dpgPoolNew<dglEdge>();
  edge->edgeSense = 1;
  return edge;
}

dglEdge* dglEdgeCreate(dglMSCurve* msCurve, uint8_t sense, dglCurve* psCurve) {
  dglEdge* edge = dglEdgeAlloc();
  if (msCurve) {
    dglEdgeSetMSCurve(edge, msCurve);
    edge->edgeSense = sense;
  }
  dglEdgeSetPSCurve(edge, psCurve);
  return edge;
}

dglEdge* dglEdgeCopy(dotOctree* octree, const dglEdge* edge, const double matrix[16],
                     dglCurveCopies* copies) {
  // `matrix` goes only to the curve in space; the curves in parameter planes are copied without
  // it. The copy isn't put into the original's loop.
  const auto copyCurve = [](const dglCurve* c) { return c ? dglCurveCopy(c, nullptr) : nullptr; };
  dglEdge* copy = dglEdgeAlloc();
  if (edge->edge) dglEdgeSetMSCurve(copy, dglMSCurveCopy(octree, edge->edge, matrix, copies));
  dglEdgeSetPSCurve(copy, copyCurve(edge->primaryPSCurve));
  dglEdgeSetSecondaryPSCurve(copy, copyCurve(edge->secondaryPSCurve));
  copy->edgeSense = edge->edgeSense;
  copy->prefer = edge->prefer;
  return copy;
}

void dglEdgeDelete(dglEdge* edge) {
  // The loop and the curve in space both point back to the edge, so it must leave both before its
  // memory is freed.
  dglEdgeUnlink(edge);
  dglEdgeSetMSCurve(edge, nullptr);
  dglEdgeSetPSCurve(edge, nullptr);
  dglEdgeSetSecondaryPSCurve(edge, nullptr);
  dpgPoolDelete(edge);
}

void dglEdgeUnlink(dglEdge* edge) {
  if (edge->loop) {
    dglEdge** link = &edge->loop->edges;
    while (*link && *link != edge) link = &(*link)->next;
    if (*link) *link = edge->next;
  }
  edge->loop = nullptr;
  edge->next = nullptr;
}

namespace {

void addUse(dglMSCurve* curve, dglEdge* edge) {
  // Takes the first free place. A fourth edge, for example, finds both fields taken and is hung on
  // the nextFurther of the third.
  dglEdge** place = !curve->firstEdge    ? &curve->firstEdge
                    : !curve->secondEdge ? &curve->secondEdge
                                         : &curve->furtherEdges;
  while (*place) place = &(*place)->nextFurther;
  *place = edge;
}

// A curve in space has a list of the edges that use it. Removes an edge from this list. The edges
// after it move up by one place.
void removeUse(dglMSCurve* curve, dglEdge* edge) {
  if (edge != curve->firstEdge && edge != curve->secondEdge) {
    dglEdge** place = &curve->furtherEdges;
    while (*place && *place != edge) place = &(*place)->nextFurther;
    if (*place) *place = std::exchange(edge->nextFurther, nullptr);
    return;
  }
  // With the uses A, B, C and D, removing A leaves B as first, C as second and D in the chain.
  // Removing B leaves A first and moves C and D up in the same way. The edge that moves out of the
  // chain must lose its nextFurther, or it would carry the old chain along when it is added to
  // another curve.
  if (edge == curve->firstEdge) curve->firstEdge = curve->secondEdge;
  curve->secondEdge = curve->furtherEdges;
  if (dglEdge* moved = curve->secondEdge) {
    curve->furtherEdges = std::exchange(moved->nextFurther, nullptr);
  }
}

}  // namespace

void dglEdgeSetMSCurve(dglEdge* edge, dglMSCurve* msCurve) {
  if (msCurve) msCurve->refCount++;  // before the release, as `msCurve` may be the old one
  if (dglMSCurve* old = edge->edge) {
    // The edge leaves the list before the release, which may drop the last reference to the curve.
    removeUse(old, edge);
    dglMSCurveRelease(old);
  }
  edge->edge = msCurve;
  if (msCurve) addUse(msCurve, edge);
}

void dglEdgeSetPSCurve(dglEdge* edge, dglCurve* curve) {
  dglCurveReplace(&edge->primaryPSCurve, curve);
}

void dglEdgeSetSecondaryPSCurve(dglEdge* edge, dglCurve* curve) {
  dglCurveReplace(&edge->secondaryPSCurve, curve);
}

void dglEdgeClearSecondaryPSCurve(dglEdge* edge) { dglEdgeSetSecondaryPSCurve(edge, nullptr); }

int dglEdgeSwapPSCurves(dglEdge* edge) {
  if (!edge->secondaryPSCurve) return edge->primaryPSCurve ? -1 : 0;
  // The references move with the pointers, so no count changes. Without a primary curve, the edge
  // has no secondary one afterwards.
  std::swap(edge->primaryPSCurve, edge->secondaryPSCurve);
  return 0;
}

dglMSCurve* dglEdgeBuildMSCurve(const dglFace* face, dglEdge* edge, double tolerance) {
  assert(edge->primaryPSCurve && !(edge->edge && edge->edge->curve));
  dglCurve* curve = dglMSCurveFromPSCurve(face->surface, edge->primaryPSCurve, tolerance);
  if (!curve) return nullptr;
  curve->flags |= face->surface->flags & (DGL_PASS_PLACEMENT | DGL_PASS_UNITS);
  dglEdgeSetMSCurve(edge, dglMSCurveCreate(curve));
  // The primary curve runs with the loop, and so does the curve just made from it.
  edge->edgeSense = 1;
  edge->prefer = DGL_PREFER_PS;
  return edge->edge;
}

int dglEdgeBuildPSCurve(const dglFace* face, dglEdge* edge, double tolerance) {
  assert(edge->edge && edge->edge->curve && !edge->primaryPSCurve);
  dglCurve* curve = edge->edge->curve;
  // The new curve must run with the loop, so a curve that runs against it is turned round for the
  // computation. Other edges may share that curve and rely on its direction, so it is turned back
  // before the result is checked, on failure too.
  if (!edge->edgeSense) dglCurveFlipSense(curve);
  dglCurve* psCurve = dglPSCurveFromMSCurve(face->surface, curve, tolerance);
  if (!edge->edgeSense) dglCurveFlipSense(curve);
  if (!psCurve) return dpgError(9066, 1, "Failed to generate a PS curve from an Edge\n");
  dglEdgeSetPSCurve(edge, psCurve);
  edge->prefer = DGL_PREFER_MS;
  return 0;
}

bool dglEdgeBuildSecondaryPSCurve(const dglFace* face, dglEdge* edge, double tolerance) {
  assert(face->secondarySurface && edge->primaryPSCurve);
  dglCurve* curve =
      dglPSCurveToSurface(face->surface, edge->primaryPSCurve, face->secondarySurface, tolerance);
  // A null result is set as well, so that no old secondary curve stays beside a primary one that
  // it may no longer match.
  dglEdgeSetSecondaryPSCurve(edge, curve);
  return curve;
}
