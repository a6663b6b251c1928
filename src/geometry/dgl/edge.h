// Edges: one loop's use of a model-space curve.
//
// Where two faces meet, both have an edge, and both edges name the same dglMSCurve.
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
  DGL_PREFER_MS = 2,    // the other way round
};

// Each curve pointer owns one reference.
struct dglEdge {
  dglEdge* next;  // in the loop's direction
  dglLoop* loop;  // null while unlinked
  dglMSCurve* edge;
  dglCurve* primaryPSCurve;    // in the parameters of the face's surface; runs with the loop
  dglCurve* secondaryPSCurve;  // ... of its secondary surface
  uint8_t edgeSense;           // 1: the loop runs along `edge`, 0: against it
  uint8_t prefer;              // DGL_PREFER_...
  dglEdge* nextFurther;        // in the chain of `edge`
};

dglEdge* dglEdgeAlloc();

// Without a model-space curve the sense is 1 whatever was given.
dglEdge* dglEdgeCreate(dglMSCurve* msCurve, uint8_t sense, dglCurve* psCurve);

// `octree` takes the copy of the polyline; it and `matrix` may be null. With `copies` (ms_curve.h)
// the model-space curve is shared with other copies; otherwise it is the edge's own.
dglEdge* dglEdgeCopy(dotOctree* octree, const dglEdge* edge, const double matrix[16],
                     dglCurveCopies* copies = nullptr);
void dglEdgeDelete(dglEdge* edge);
void dglEdgeUnlink(dglEdge* edge);  // from its loop

// The new curve may be null.
void dglEdgeSetMSCurve(dglEdge* edge, dglMSCurve* msCurve);
void dglEdgeSetPSCurve(dglEdge* edge, dglCurve* curve);
void dglEdgeSetSecondaryPSCurve(dglEdge* edge, dglCurve* curve);
void dglEdgeClearSecondaryPSCurve(dglEdge* edge);

// -1 when only the primary curve is there: nothing changes then.
int dglEdgeSwapPSCurves(dglEdge* edge);

// The curve that the edge lacks, from the one that it has, on the face's surface. The first returns
// the new curve or null, the second 0 or -1 after a report; the edge stays as it was then.
dglMSCurve* dglEdgeBuildMSCurve(const dglFace* face, dglEdge* edge, double tolerance);
int dglEdgeBuildPSCurve(const dglFace* face, dglEdge* edge, double tolerance);

// The secondary curve, from the primary one. False when there is none; the edge has none then.
bool dglEdgeBuildSecondaryPSCurve(const dglFace* face, dglEdge* edge, double tolerance);
