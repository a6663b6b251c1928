// Faces: an exact surface trimmed by loops, its triangles, or both.
//
// Meshes that a host hands over live in faces without a surface. Making an exact face ready and
// turning it into triangles: face_check.h.
#pragma once

#include <cstdint>

#include "foundation/dpg/attributes.h"

struct dappAppearance;
struct dglCurveCopies;
struct dglLoop;
struct dglSettings;
struct dglSurface;
struct dotLodSet;
struct dotOctree;
struct dvfContainer;

struct dglFace {
  dglFace* next;
  dvfContainer* owner;  // null while unlinked
  dglFace** list;       // the owner's list that holds it
  dappAppearance* appearance;
  dglSurface* surface;           // one reference
  dglSurface* secondarySurface;  // another form of it, mostly NURB; one reference
  dglLoop* loops;
  dotLodSet* tessellation;  // owned
  dpgAttrList attributes;
  uint32_t marks;        // 0x1 marked, 0x2 the mark's value, and those of passes (transform.h)
  uint8_t defaultLoop;   // 1: no loop has edges; the whole surface counts
  uint8_t publishEdges;  // 1: the boundary curves are wanted in the owner's edge list
  uint8_t kind;          // 0, 1 or 2: the owner's affair
};

dglFace* dglFaceCreate();
void dglFaceDelete(dglFace* face);

// Into the front of an owner's list of faces, out of any other first; out of the list.
void dglFaceLink(dglFace** list, dvfContainer* owner, dglFace* face);
void dglFaceUnlink(dglFace* face);

// At the end. A second loop without edges is refused with error 9026, any on a plane that has no
// frame yet with 9027; the loop stays the caller's then.
void dglFaceAddLoop(dglFace* face, dglLoop* loop);

// Null clears. The face holds surfaces by a reference; it owns the LOD set.
void dglFaceSetSurface(dglFace* face, dglSurface* surface);
void dglFaceSetSecondarySurface(dglFace* face, dglSurface* surface);
void dglFaceSetTessellation(dglFace* face, dotLodSet* set);

// The face's surface, to be fitted to it: a copy takes the place of one that others hold too.
dglSurface* dglFaceTakeSurface(dglFace* face);

void dglFaceClearSecondary(dglFace* face);  // surface and parameter-space curves

// With everything on the edges. 0, or -1 when something has no counterpart: nothing changes then.
int dglFaceSwapSurfaces(dglFace* face);

// The copy's triangles go to `octree`; without one they aren't copied. `matrix` may be null. Faces
// that share edges still do when they are copied with the same `copies` (ms_curve.h).
dglFace* dglFaceCopy(dotOctree* octree, const dglFace* face, const double matrix[16],
                     dglCurveCopies* copies = nullptr);

void dglFaceSetMark(dglFace* face, uint8_t value);  // null is ignored

// Gives a plane without a frame the one of a closed polygon, whose last point repeats the first.
// -1 when the polygon has no area.
int dglPlaneFitPolygon(dglSurface* plane, int32_t count, const double (*points)[3]);

// ... of the face's first loop. -1 for any other surface, and for a boundary that gives no plane.
int dglFaceFitPlane(dglFace* face, const dglSettings& limits);

// The surface's ranges become the extents of the face's outer loops in the parameter plane, once.
// 0, or -1 after a report.
int dglFaceSetSurfacePSRange(dglFace* face, double tolerance);
