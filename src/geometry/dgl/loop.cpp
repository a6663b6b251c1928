#include "geometry/dgl/loop.h"

#include "foundation/dpg/error.h"
#include "foundation/dpg/pool.h"
#include "geometry/dgl/curve.h"
#include "geometry/dgl/edge.h"
#include "geometry/dgl/face.h"
#include "geometry/dgl/ms_curve.h"
#include "geometry/dgl/surface.h"

dglLoop* dglLoopCreate() { return dpgPoolNew<dglLoop>(); }

void dglLoopDelete(dglLoop* loop) {
  dglLoopUnlink(loop);
  while (loop->edges) dglEdgeDelete(loop->edges);
  dpgPoolDelete(loop);
}

void dglLoopUnlink(dglLoop* loop) {
  if (dglFace* face = loop->face) {
    dglLoop** link = &face->loops;
    while (*link && *link != loop) link = &(*link)->next;
    if (*link) *link = loop->next;
    if (!face->loops) {
      face->defaultLoop = 1;
    } else if (face->surface) {
      face->surface->flags &= ~DGL_SURFACE_FITTED;
    }
  }
  loop->face = nullptr;
  loop->next = nullptr;
}

void dglLoopAddEdge(dglLoop* loop, dglEdge* edge) {
  dglEdgeUnlink(edge);
  dglEdge** link = &loop->edges;
  while (*link) link = &(*link)->next;
  *link = edge;
  edge->loop = loop;
}

dglLoop* dglLoopCreateFromEdges(dglEdge* first) {
  dglLoop* loop = dglLoopCreate();
  dglEdge** link = &loop->edges;
  for (dglEdge *edge = first, *next; edge; edge = next) {
    next = edge->next;
    dglEdgeUnlink(edge);
    edge->loop = loop;
    *link = edge;
    link = &edge->next;
  }
  return loop;
}

dglLoop* dglLoopCopy(dotOctree* octree, const dglLoop* loop, const double matrix[16],
                     dglCurveCopies* copies) {
  dglCurveCopies own;
  if (!copies) copies = &own;
  dglEdge *first = nullptr, **link = &first;
  for (const dglEdge* edge = loop->edges; edge; edge = edge->next) {
    *link = dglEdgeCopy(octree, edge, matrix, copies);
    link = &(*link)->next;
  }
  dglLoop* copy = dglLoopCreateFromEdges(first);
  copy->type = loop->type;
  return copy;
}

void dglLoopReverse(dglLoop* loop) {
  dglEdge* reversed = nullptr;
  while (dglEdge* edge = loop->edges) {
    loop->edges = edge->next;
    edge->next = reversed;
    reversed = edge;
  }
  loop->edges = reversed;

  for (dglEdge* edge = loop->edges; edge; edge = edge->next) {
    if (edge->edge) edge->edgeSense = !edge->edgeSense;
    if (edge->primaryPSCurve) {
      if (edge->primaryPSCurve->refCount > 1) {
        dpgWarning(1, "Reversed PS curve used multiple times\n");
      }
      dglCurveFlipSense(edge->primaryPSCurve);
    }
    if (edge->secondaryPSCurve) dglCurveFlipSense(edge->secondaryPSCurve);
  }
}

void dglLoopClearSecondaryPSCurves(dglLoop* loop) {
  for (dglEdge* edge = loop->edges; edge; edge = edge->next) dglEdgeClearSecondaryPSCurve(edge);
}

int dglLoopSwapPSCurves(dglLoop* loop) {
  for (dglEdge* edge = loop->edges; edge; edge = edge->next) {
    if (dglEdgeSwapPSCurves(edge) == 0) continue;
    for (dglEdge* done = loop->edges; done != edge; done = done->next) dglEdgeSwapPSCurves(done);
    return -1;
  }
  return 0;
}

namespace {

// Adds one edge for each side of the surface's parameter rectangle, and stores the new edges in
// `sides`. `corners` has the four corners in the order of the loop, each as two numbers: 0 for the
// start and 1 for the end of the range in u, and the same for v.
void addSides(const dglFace* face, dglLoop* loop, const int (*corners)[2], dglEdge* sides[4]) {
  const dglSurface* surface = face->surface;
  for (int i = 0; i < 4; i++) {
    const int *from = corners[i], *to = corners[(i + 1) % 4];
    const double start[3] = {surface->rangeU[from[0]], surface->rangeV[from[1]], 0};
    const double direction[3] = {surface->rangeU[to[0]] - start[0],
                                 surface->rangeV[to[1]] - start[1], 0};
    sides[i] = dglEdgeCreate(nullptr, 1, dglCurveCreateLine(start, direction));
    dglLoopAddEdge(loop, sides[i]);
  }
}

// Gives the edges `start` and `end`, two opposite sides of the surface's parameter rectangle, their
// curves in space: the same curve when the surface is closed there, none for a side that is a pole
// (a single point in space). `startPole`, `endPole` and `closed` are the flags by which the surface
// shows these cases.
void buildSideCurves(const dglFace* face, dglEdge* start, dglEdge* end, uint32_t startPole,
                     uint32_t endPole, uint32_t closed, double tolerance) {
  const uint32_t flags = face->surface->flags;
  if (flags & startPole) {
    start->primaryPSCurve->flags |= DGL_CURVE_POLE;
  } else {
    dglEdgeBuildMSCurve(face, start, tolerance);
  }
  if (flags & endPole) {
    end->primaryPSCurve->flags |= DGL_CURVE_POLE;
  } else if (flags & closed && start->edge) {
    dglEdgeSetMSCurve(end, start->edge);
    end->edgeSense = 0;
    end->prefer = DGL_PREFER_PS;
  } else {
    dglEdgeBuildMSCurve(face, end, tolerance);
  }
}

constexpr int kCounterClockwise[4][2] = {{0, 0}, {1, 0}, {1, 1}, {0, 1}};

}  // namespace

int dglLoopCreateFromRange(const dglFace* face, dglLoop* loop) {
  static constexpr int kClockwise[4][2] = {{0, 0}, {0, 1}, {1, 1}, {1, 0}};
  if (!face->surface) return -1;
  dglEdge* sides[4];
  addSides(face, loop, dglSurfaceIsForward(face->surface) ? kClockwise : kCounterClockwise, sides);
  return 0;
}

int dglLoopBuildDefault(const dglFace* face, dglLoop* loop, double tolerance) {
  static constexpr int kClockwise[4][2] = {{1, 0}, {0, 0}, {0, 1}, {1, 1}};
  if (!face->surface) return -1;
  const bool forward = dglSurfaceIsForward(face->surface);
  dglEdge* sides[4];
  addSides(face, loop, forward ? kClockwise : kCounterClockwise, sides);
  buildSideCurves(face, sides[0], sides[2], DGL_SURFACE_POLE_V_START, DGL_SURFACE_POLE_V_END,
                  DGL_SURFACE_CLOSED_V, tolerance);
  buildSideCurves(face, sides[forward ? 1 : 3], sides[forward ? 3 : 1], DGL_SURFACE_POLE_U_START,
                  DGL_SURFACE_POLE_U_END, DGL_SURFACE_CLOSED_U, tolerance);
  return 0;
}
