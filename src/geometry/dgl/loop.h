// Loops: the closed boundaries of a face.
#pragma once

#include <cstdint>

struct dglCurveCopies;
struct dglEdge;
struct dglFace;
struct dotOctree;

enum dglLoopType : uint8_t { DGL_LOOP_UNKNOWN = 0, DGL_LOOP_OUTER = 1, DGL_LOOP_INNER = 2 };

// A closed boundary of a face. A loop without edges stands for the whole parameter rectangle of the
// face's surface.
struct dglLoop {
  dglLoop* next;
  dglFace* face;  // null while unlinked
  dglEdge* edges;
  uint8_t type;  // DGL_LOOP_...
};

dglLoop* dglLoopCreate();
void dglLoopDelete(dglLoop* loop);  // with its edges
void dglLoopUnlink(dglLoop* loop);  // from its face

void dglLoopAddEdge(dglLoop* loop, dglEdge* edge);  // at the end
dglLoop* dglLoopCreateFromEdges(dglEdge* first);    // takes over all edges linked by `next`

// Copies a loop, transformed by `matrix` unless that is null. Edges of the loop that share a curve
// in space share its copy too. So do edges of different loops, if the loops are copied with the
// same `copies` (ms_curve.h).
dglLoop* dglLoopCopy(dotOctree* octree, const dglLoop* loop, const double matrix[16],
                     dglCurveCopies* copies = nullptr);

void dglLoopReverse(dglLoop* loop);
void dglLoopClearSecondaryPSCurves(dglLoop* loop);

// Each edge can have a curve in the parameters of the face's surface, and another one in those of
// the secondary surface, the same shape in another form. Exchanges them for all edges. Returns 0,
// or -1 without a change when an edge has no second curve.
int dglLoopSwapPSCurves(dglLoop* loop);

// Adds four edges along the sides of the surface's parameter rectangle, in the direction of an
// outer loop. Returns 0, or -1 when the face has no surface.
int dglLoopCreateFromRange(const dglFace* face, dglLoop* loop);
// Adds four edges along the sides of the surface's parameter rectangle, like
// dglLoopCreateFromRange, but also gives them curves in space. Two sides that are the same line in
// space, as on a closed surface, share one curve. A side that is a single point in space gets none.
// Returns 0, or -1 when the face has no surface.
int dglLoopBuildDefault(const dglFace* face, dglLoop* loop, double tolerance);
