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

// Each curve pointer owns one reference.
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

// Without a model-space curve, the edge's sense is 1 whatever `sense` says.
dglEdge* dglEdgeCreate(dglMSCurve* msCurve, uint8_t sense, dglCurve* psCurve);

// Copies an edge; its model-space curve is transformed by `matrix` unless that is null. The
// polyline of the copy goes into `octree`; when that is null, the copy has none. Edges copied with
// the same `copies` (ms_curve.h) share model-space curves as the originals do; otherwise each copy
// has its own.
dglEdge* dglEdgeCopy(dotOctree* octree, const dglEdge* edge, const double matrix[16],
                     dglCurveCopies* copies = nullptr);
void dglEdgeDelete(dglEdge* edge);
void dglEdgeUnlink(dglEdge* edge);  // from its loop

// The setters replace a curve of the edge; a null pointer removes it.
void dglEdgeSetMSCurve(dglEdge* edge, dglMSCurve* msCurve);
void dglEdgeSetPSCurve(dglEdge* edge, dglCurve* curve);
void dglEdgeSetSecondaryPSCurve(dglEdge* edge, dglCurve* curve);
void dglEdgeClearSecondaryPSCurve(dglEdge* edge);

// Exchanges the primary and the secondary curve. Returns 0, or -1 without a change when the edge
// has a primary curve but no secondary one.
int dglEdgeSwapPSCurves(dglEdge* edge);

// Computes the missing model-space curve from the parameter-space curve. Returns null, with the
// edge unchanged, when that fails.
dglMSCurve* dglEdgeBuildMSCurve(const dglFace* face, dglEdge* edge, double tolerance);
// Computes the missing parameter-space curve from the model-space curve. Returns 0, or -1 after it
// has reported an error; the edge is unchanged then.
int dglEdgeBuildPSCurve(const dglFace* face, dglEdge* edge, double tolerance);

// Computes the secondary parameter-space curve from the primary one. False when that fails; the
// edge then has no secondary curve.
bool dglEdgeBuildSecondaryPSCurve(const dglFace* face, dglEdge* edge, double tolerance);
