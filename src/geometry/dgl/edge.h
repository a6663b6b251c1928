// An edge is the use of one model-space curve by one loop.
//
// Where two faces meet, each has an edge of its own, and both edges point to the same dglMSCurve.
#pragma once

#include <cstdint>

struct dglCurve;
struct dglCurveCopies;
struct dglFace;
struct dglLoop;
struct dglMSCurve;
struct dotOctree;

enum dglEdgePrefer : uint8_t {
  DGL_PREFER_NONE = 0,  // both curves were given
  DGL_PREFER_PS = 1,    // the model-space curve was made from the parameter-space curve
  DGL_PREFER_MS = 2,    // the parameter-space curve was made from the model-space curve
};

// The use of a curve by one loop. The edge holds a counted reference on each of its curves.
struct dglEdge {
  dglEdge* next;  // in the loop's direction
  dglLoop* loop;  // null while unlinked
  dglMSCurve* edge;
  dglCurve* primaryPSCurve;    // in the parameters of the face's surface; runs with the loop
  dglCurve* secondaryPSCurve;  // in the parameters of the face's secondary surface
  uint8_t edgeSense;           // 1: the loop runs along `edge`, 0: against it
  uint8_t prefer;              // DGL_PREFER_...
  dglEdge* nextFurther;        // next edge in edge->furtherEdges
};

dglEdge* dglEdgeAlloc();

// Creates an edge of a loop and adds a reference on both curves, each of which may be null.
// `msCurve` is its curve in space, and `psCurve` its curve in the surface's parameters u and v.
// `sense` is 1 when the loop runs along `msCurve`, and 0 when it runs against it. Without
// `msCurve`, the edge always gets 1.
dglEdge* dglEdgeCreate(dglMSCurve* msCurve, uint8_t sense, dglCurve* psCurve);

// Copies an edge; its curve in space is transformed by `matrix` unless that is null. The polyline
// of the copy goes into `octree`, the mesh of the shape; when that is null, the copy has none.
// Edges copied with the same `copies` (ms_curve.h) share curves in space as the originals do;
// otherwise each copy has its own.
dglEdge* dglEdgeCopy(dotOctree* octree, const dglEdge* edge, const double matrix[16],
                     dglCurveCopies* copies = nullptr);
void dglEdgeDelete(dglEdge* edge);
void dglEdgeUnlink(dglEdge* edge);  // from its loop

// Each of these setters replaces one curve of the edge; a null pointer removes the curve.
void dglEdgeSetMSCurve(dglEdge* edge, dglMSCurve* msCurve);
void dglEdgeSetPSCurve(dglEdge* edge, dglCurve* curve);
void dglEdgeSetSecondaryPSCurve(dglEdge* edge, dglCurve* curve);
void dglEdgeClearSecondaryPSCurve(dglEdge* edge);

// Exchanges the edge's two curves in parameter planes: the primary one, for the face's surface, and
// the secondary one, for the face's secondary surface (the same shape in another form). Returns 0,
// or -1 without a change when the edge has a primary curve but no secondary one.
int dglEdgeSwapPSCurves(dglEdge* edge);

// Computes an edge's missing curve in space from its curve in the parameter plane. `tolerance` is
// the largest distance between points that count as one, in model units. Returns null, with the
// edge unchanged, when that fails.
dglMSCurve* dglEdgeBuildMSCurve(const dglFace* face, dglEdge* edge, double tolerance);
// Computes an edge's missing curve in the parameter plane from its curve in space. `tolerance` is
// the largest distance between points that count as one, in model units. Returns 0, or -1 after it
// has reported an error; the edge is unchanged then.
int dglEdgeBuildPSCurve(const dglFace* face, dglEdge* edge, double tolerance);

// Computes the edge's curve in the parameters of the face's secondary surface (the same shape in
// another form) from the one for the primary surface. `tolerance` is the largest distance between
// points that count as one, in model units. False when that fails; the edge then has no secondary
// curve.
bool dglEdgeBuildSecondaryPSCurve(const dglFace* face, dglEdge* edge, double tolerance);
