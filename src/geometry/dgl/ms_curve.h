// Model-space curves: the edge between two faces, or a free curve of a shape, with its polyline.
//
// Counted like curves (curve.h). Records that an upper layer keeps of them go by the same rule.
#pragma once

#include <cstdint>
#include <unordered_map>

#include "foundation/dpg/attributes.h"

struct dappAppearance;
struct dglCurve;
struct dglEdge;
struct dglSettings;
struct dotLodSet;
struct dotOctree;

enum dglMSCurveFlag : uint8_t {
  DGL_MSCURVE_FROM_PS = 0x1,  // made from the parameter-space curve of an edge
  DGL_MSCURVE_LISTED = 0x2,   // is in an edge list
};

struct dglMSCurve {
  dglEdge* firstEdge;  // the faces' uses of it
  dglEdge* secondEdge;
  dglCurve* curve;          // one reference; may be null
  dotLodSet* tessellation;  // owned; null until built
  dpgAttrList attributes;
  uint8_t flags;  // DGL_MSCURVE_...
  int32_t refCount;
  dglEdge* furtherEdges;  // a chain, where more than two faces meet
};

dglMSCurve* dglMSCurveCreate(dglCurve* curve);  // null gives an empty record
dglMSCurve* dglMSCurveAlloc();

// Records that share curves share the copies as well when they are copied with one of these, into
// one octree and by one matrix. The originals have to live as long.
struct dglCurveCopies {
  std::unordered_map<const dglMSCurve*, dglMSCurve*> made;  // one reference on each copy

  dglCurveCopies() = default;
  dglCurveCopies(const dglCurveCopies&) = delete;
  ~dglCurveCopies();
};

// With the polyline when `octree` is given; it goes there. `matrix` may be null. With `copies` a
// curve is copied once and then found there.
dglMSCurve* dglMSCurveCopy(dotOctree* octree, const dglMSCurve* msCurve, const double matrix[16],
                           dglCurveCopies* copies = nullptr);

void dglMSCurveRelease(dglMSCurve* msCurve);

// The curve as points in an array for free(). Their number, or -1.
int32_t dglMSCurveTessellate(const dglMSCurve* msCurve, const dglSettings& limits,
                             double (**points)[3]);

// The polyline, made in `octree` when there is none yet. Null when it can't be made. Without an
// appearance it gets the default one.
dotLodSet* dglMSCurveBuildTessellation(dotOctree* octree, dappAppearance* appearance,
                                       dglMSCurve* msCurve, const dglSettings& limits);
