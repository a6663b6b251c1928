// Loops: the closed boundaries of a face.
#pragma once

#include <cstdint>

struct dglCurveCopies;
struct dglEdge;
struct dglFace;
struct dotOctree;

enum dglLoopType : uint8_t { DGL_LOOP_UNKNOWN = 0, DGL_LOOP_OUTER = 1, DGL_LOOP_INNER = 2 };

// A loop without edges stands for the whole parameter rectangle of the face's surface.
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

// Copies a loop. Edges that share a model-space curve share its copy. For edges of different loops
// this needs the same `copies` (ms_curve.h).
dglLoop* dglLoopCopy(dotOctree* octree, const dglLoop* loop, const double matrix[16],
                     dglCurveCopies* copies = nullptr);

void dglLoopReverse(dglLoop* loop);
void dglLoopClearSecondaryPSCurves(dglLoop* loop);

// Exchanges the primary and secondary curves of all edges. Returns 0, or -1 without a change when
// an edge has no secondary curve.
int dglLoopSwapPSCurves(dglLoop* loop);

// Adds four edges along the sides of the surface's parameter rectangle, in the direction of an
// outer loop. Returns 0, or -1 when the face has no surface.
int dglLoopCreateFromRange(const dglFace* face, dglLoop* loop);
// Like dglLoopCreateFromRange, and also gives the edges curves in space: the same curve for both
// sides of a seam, none for a side that is a pole.
int dglLoopBuildDefault(const dglFace* face, dglLoop* loop, double tolerance);
