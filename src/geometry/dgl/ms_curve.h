// Model-space curves: the edge between two faces, or a free curve of a shape, with its polyline.
//
// References are counted as for dglCurve (curve.h), and the objects of other modules that keep a
// dglMSCurve are counted, too.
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
  dglEdge* firstEdge;  // edges that use this curve, one in each face
  dglEdge* secondEdge;
  dglCurve* curve;          // one reference; may be null
  dotLodSet* tessellation;  // owned; null until built
  dpgAttrList attributes;
  uint8_t flags;  // DGL_MSCURVE_...
  int32_t refCount;
  dglEdge* furtherEdges;  // edges beyond the second, linked by nextFurther
};

dglMSCurve* dglMSCurveCreate(dglCurve* curve);  // `curve` may be null
dglMSCurve* dglMSCurveAlloc();

// Several faces and edge lists can use the same curve in space (dglMSCurve). This record remembers
// which of these curves have been copied. When all are copied with the same dglCurveCopies, the
// copies share their curves as the originals do. They must be copied into one octree and by one
// matrix. The originals must not be freed before this object.
struct dglCurveCopies {
  std::unordered_map<const dglMSCurve*, dglMSCurve*> made;  // one reference on each copy

  dglCurveCopies() = default;
  dglCurveCopies(const dglCurveCopies&) = delete;
  ~dglCurveCopies();
};

// Copies a curve, transformed by `matrix` unless that is null. The polyline of the copy goes into
// `octree`, the mesh of the shape; when that is null, the copy has none. With `copies`, a curve is
// copied once, and later calls return the same copy.
dglMSCurve* dglMSCurveCopy(dotOctree* octree, const dglMSCurve* msCurve, const double matrix[16],
                           dglCurveCopies* copies = nullptr);

void dglMSCurveRelease(dglMSCurve* msCurve);

// Sets `points` to an array of points along the curve, which the caller releases with free(). The
// points are so close that the polyline through them stays within `limits`. Returns their number,
// or -1 on failure.
int32_t dglMSCurveTessellate(const dglMSCurve* msCurve, const dglSettings& limits,
                             double (**points)[3]);

// Returns the polyline that stands for the curve in the mesh of the shape, `octree`. Makes it when
// there is none yet. Returns null when that fails. A null `appearance` stands for the default one.
dotLodSet* dglMSCurveBuildTessellation(dotOctree* octree, dappAppearance* appearance,
                                       dglMSCurve* msCurve, const dglSettings& limits);
