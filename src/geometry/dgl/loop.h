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
dglLoop* dglLoopCreateFromEdges(dglEdge* first);    // takes the chain over

// Edges of the loop that share a curve share its copy; those of several loops do with `copies`
// (ms_curve.h).
dglLoop* dglLoopCopy(dotOctree* octree, const dglLoop* loop, const double matrix[16],
                     dglCurveCopies* copies = nullptr);

void dglLoopReverse(dglLoop* loop);
void dglLoopClearSecondaryPSCurves(dglLoop* loop);

// Of every edge or, when one refuses, of none: -1 then.
int dglLoopSwapPSCurves(dglLoop* loop);

// Adds the four sides of the surface's parameter rectangle, in the direction that an outer loop of
// the surface has. The second gives the sides curves in space too: one for both sides of a seam,
// none for a pole. -1 without a surface.
int dglLoopCreateFromRange(const dglFace* face, dglLoop* loop);
int dglLoopBuildDefault(const dglFace* face, dglLoop* loop, double tolerance);
