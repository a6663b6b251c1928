// Faces: an exact surface trimmed by loops, its triangles, or both.
//
// A mesh that the host (the CAD program) hands over is a face without a surface. face_check.h
// prepares exact faces and turns them into triangles.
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

// Puts the face at the front of `list`, the faces of the body `owner`, after removing it from any
// other list.
void dglFaceLink(dglFace** list, dvfContainer* owner, dglFace* face);
void dglFaceUnlink(dglFace* face);

// Appends a loop. A loop without edges is refused when it is the second one (error 9026) or the
// surface is a plane that has no origin and axes yet (error 9027); it then still belongs to the
// caller.
void dglFaceAddLoop(dglFace* face, dglLoop* loop);

// Each of these setters replaces a value of the face; null removes it. The face adds a reference on
// a surface, but takes ownership of a LOD set (its triangles).
void dglFaceSetSurface(dglFace* face, dglSurface* surface);
void dglFaceSetSecondarySurface(dglFace* face, dglSurface* surface);
void dglFaceSetTessellation(dglFace* face, dotLodSet* set);

// Returns the face's surface so that the caller can change it for this face only. When other faces
// use the surface too, the face gets a copy of its own first.
dglSurface* dglFaceTakeSurface(dglFace* face);

void dglFaceClearSecondary(dglFace* face);  // surface and parameter-space curves

// Exchanges the face's surface and the secondary surface, which has the same shape in another form
// (mostly NURB), and the curves of all edges with them. Returns 0, or -1 without a change when a
// secondary surface or curve is missing.
int dglFaceSwapSurfaces(dglFace* face);

// Copies a face, transformed by `matrix` unless that is null. The triangles of the copy go into
// `octree`, the mesh of the shape; when that is null, the copy has none. Faces that are copied with
// the same `copies` (ms_curve.h) share edges as the originals do.
dglFace* dglFaceCopy(dotOctree* octree, const dglFace* face, const double matrix[16],
                     dglCurveCopies* copies = nullptr);

void dglFaceSetMark(dglFace* face, uint8_t value);  // a null face is ignored

// Computes the frame of a plane (its origin and axes) from a closed polygon, whose last point
// repeats the first. Returns 0, or -1 when the polygon has no area.
int dglPlaneFitPolygon(dglSurface* plane, int32_t count, const double (*points)[3]);

// Computes the frame (origin and axes) of a plane that was created without one, from the first loop
// of its face. Returns 0 on success. Returns -1 when the face's surface isn't a plane, when it
// already has a frame, or when the loop doesn't define a plane.
int dglFaceFitPlane(dglFace* face, const dglSettings& limits);

// Sets the ranges of the surface to the extents of the face's outer loops in the parameter plane,
// unless that has been done already. `tolerance` is the largest distance between points that count
// as one. Returns 0, or -1 after it has reported an error.
int dglFaceSetSurfacePSRange(dglFace* face, double tolerance);
