// Faces: an exact surface trimmed by loops, its triangles, or both.
//
// A mesh that the host hands over is a face without a surface. face_check.h prepares exact faces
// and turns them into triangles.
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
  dglFace** list;       // the owner's list that contains this face
  dappAppearance* appearance;
  dglSurface* surface;           // one reference
  dglSurface* secondarySurface;  // the same shape in another form, mostly NURB; one reference
  dglLoop* loops;
  dotLodSet* tessellation;  // owned
  dpgAttrList attributes;
  uint32_t marks;        // 0x1: marked, 0x2: value of the mark; also DGL_PASS_... (transform.h)
  uint8_t defaultLoop;   // 1: no loop has edges, so the face covers the whole surface
  uint8_t publishEdges;  // 1: the boundary curves go into the owner's edge list
  uint8_t kind;          // 0, 1 or 2; the owner gives it a meaning
};

dglFace* dglFaceCreate();
void dglFaceDelete(dglFace* face);

// Puts the face at the front of an owner's list, after removing it from any other list.
void dglFaceLink(dglFace** list, dvfContainer* owner, dglFace* face);
void dglFaceUnlink(dglFace* face);

// Appends a loop. A loop without edges is refused when it is the second one (error 9026) or the
// surface is a plane without a frame (error 9027); it then still belongs to the caller.
void dglFaceAddLoop(dglFace* face, dglLoop* loop);

// The setters replace the old value; null removes it. The face adds a reference to a surface, but
// takes ownership of a LOD set.
void dglFaceSetSurface(dglFace* face, dglSurface* surface);
void dglFaceSetSecondarySurface(dglFace* face, dglSurface* surface);
void dglFaceSetTessellation(dglFace* face, dotLodSet* set);

// Returns the face's surface for a change that suits this face only. When others hold the surface
// too, the face gets a copy of its own first.
dglSurface* dglFaceTakeSurface(dglFace* face);

void dglFaceClearSecondary(dglFace* face);  // surface and parameter-space curves

// Exchanges the primary and the secondary surface, and the curves of all edges with them. Returns
// 0, or -1 without a change when a secondary surface or curve is missing.
int dglFaceSwapSurfaces(dglFace* face);

// Copies a face, transformed by `matrix` unless that is null. The triangles of the copy go into
// `octree`; when that is null, the copy has none. Faces that are copied with the same `copies`
// (ms_curve.h) share edges as the originals do.
dglFace* dglFaceCopy(dotOctree* octree, const dglFace* face, const double matrix[16],
                     dglCurveCopies* copies = nullptr);

void dglFaceSetMark(dglFace* face, uint8_t value);  // a null face is ignored

// Computes the frame of a plane from a closed polygon, whose last point repeats the first. Returns
// 0, or -1 when the polygon has no area.
int dglPlaneFitPolygon(dglSurface* plane, int32_t count, const double (*points)[3]);

// Computes the frame of a face's plane from its first loop. Returns 0, or -1 when the surface isn't
// a plane without a frame or the loop doesn't give a plane.
int dglFaceFitPlane(dglFace* face, const dglSettings& limits);

// Sets the ranges of the surface to the extents of the face's outer loops in the parameter plane,
// unless that has been done already. Returns 0, or -1 after it has reported an error.
int dglFaceSetSurfacePSRange(dglFace* face, double tolerance);
