/*
 * Creates, links, copies and deletes faces and keeps track of what they own. A face holds counted
 * references on its two surfaces, while its loops and triangles belong to it alone.
 * dglFaceSwapSurfaces and dglFaceClearSecondary treat the secondary surface and the edges' curves
 * on it as one unit, so that curves and surface keep matching.
 */
#include "geometry/dgl/face.h"

#include <algorithm>
#include <utility>

#include "foundation/dpg/error.h"
#include "foundation/dpg/pool.h"
#include "geometry/dgl/loop.h"
#include "geometry/dgl/ms_curve.h"
#include "geometry/dgl/surface.h"
#include "geometry/dmd/matrix.h"
#include "mesh/dot/lod.h"

dglFace* dglFaceCreate() {
  dglFace* face = dpgPoolNew<dglFace>();
  face->defaultLoop = 1;
  return face;
}

void dglFaceDelete(dglFace* face) {
  // Unlinks first, so that the owner's list doesn't keep a pointer to a freed face. The loop below
  // relies on dglLoopDelete to take each loop off `face->loops`.
  dglFaceUnlink(face);
  while (face->loops) dglLoopDelete(face->loops);
  dglSurfaceRelease(face->surface);
  dglSurfaceRelease(face->secondarySurface);
  dotLodSetDelete(face->tessellation);
  dpgAttrListFree(&face->attributes);
  dpgPoolDelete(face);
}

void dglFaceLink(dglFace** list, dvfContainer* owner, dglFace* face) {
  dglFaceUnlink(face);
  // Read after the unlink: if the face was already the head of this list, it would otherwise
  // become its own successor.
  face->next = *list;
  face->list = list;
  face->owner = owner;
  *list = face;
}

void dglFaceUnlink(dglFace* face) {
  if (face->list) {
    dglFace** link = face->list;
    while (*link && *link != face) link = &(*link)->next;
    if (*link) *link = face->next;
  }
  face->next = nullptr;
  face->list = nullptr;
  face->owner = nullptr;
}

void dglFaceAddLoop(dglFace* face, dglLoop* loop) {
  // A new face has `defaultLoop` 1 but no loops, so its first loop without edges passes.
  if (!loop->edges && face->defaultLoop && face->loops) {
    dpgError(9026, 1, "Internal dglFaceAddLoop: Second default loop added\n");
    return;
  }
  if (!loop->edges && face->surface && face->surface->flags & DGL_SURFACE_FRAMELESS) {
    dpgError(9027, 1,
             "Internal dglFaceAddLoop: Cannot use Default MS trim when calculating info\n");
    return;
  }
  dglLoopUnlink(loop);  // sets defaultLoop when it takes away the only loop of this face
  // Follows the unlink, which may have set the field to 1 if the loop came from this same face.
  if (loop->edges) face->defaultLoop = 0;
  dglLoop** link = &face->loops;
  while (*link) link = &(*link)->next;
  *link = loop;
  loop->face = face;
}

namespace {

void setSurface(dglSurface** field, dglSurface* surface) {
  if (surface) surface->refCount++;  // before the release, as `surface` may be the old one
  dglSurfaceRelease(*field);
  *field = surface;
}

}  // namespace

void dglFaceSetSurface(dglFace* face, dglSurface* surface) { setSurface(&face->surface, surface); }

void dglFaceSetSecondarySurface(dglFace* face, dglSurface* surface) {
  setSurface(&face->secondarySurface, surface);
}

dglSurface* dglFaceTakeSurface(dglFace* face) {
  if (face->surface && face->surface->refCount > 1) {
    if (dglSurface* copy = dglSurfaceCopy(face->surface, nullptr)) {
      // The flag says that the ranges were fitted to a face's loops. Without it,
      // dglFaceSetSurfacePSRange measures them again for this face.
      copy->flags &= ~DGL_SURFACE_FITTED;
      dglFaceSetSurface(face, copy);
    }
  }
  return face->surface;
}

void dglFaceSetTessellation(dglFace* face, dotLodSet* set) {
  if (face->tessellation != set) dotLodSetDelete(face->tessellation);
  face->tessellation = set;
}

void dglFaceClearSecondary(dglFace* face) {
  dglFaceSetSecondarySurface(face, nullptr);
  for (dglLoop* loop = face->loops; loop; loop = loop->next) dglLoopClearSecondaryPSCurves(loop);
}

int dglFaceSwapSurfaces(dglFace* face) {
  if (!face->secondarySurface) return -1;
  for (dglLoop* loop = face->loops; loop; loop = loop->next) {
    if (dglLoopSwapPSCurves(loop) == 0) continue;
    // A second swap restores the earlier loops. The surfaces are exchanged last, so they need no
    // undo.
    for (dglLoop* done = face->loops; done != loop; done = done->next) dglLoopSwapPSCurves(done);
    return -1;
  }
  std::swap(face->surface, face->secondarySurface);
  return 0;
}

dglFace* dglFaceCopy(dotOctree* octree, const dglFace* face, const double matrix[16],
                     dglCurveCopies* copies) {
  dglCurveCopies own;
  if (!copies) copies = &own;
  dglFace* copy = dglFaceCreate();
  copy->appearance = face->appearance;
  copy->defaultLoop = face->defaultLoop;
  copy->publishEdges = face->publishEdges;
  copy->kind = face->kind;
  dpgAttrListCopy(&copy->attributes, &face->attributes);
  // Set before the loops are added, as dglFaceAddLoop checks the surface's flags.
  if (face->surface) dglFaceSetSurface(copy, dglSurfaceCopy(face->surface, matrix));
  if (face->secondarySurface) {
    dglFaceSetSecondarySurface(copy, dglSurfaceCopy(face->secondarySurface, matrix));
  }
  for (const dglLoop* loop = face->loops; loop; loop = loop->next) {
    dglLoop* loopCopy = dglLoopCopy(octree, loop, matrix, copies);
    // Mirroring turns clockwise into counterclockwise, so the loops change direction too.
    if (matrix && dmdMatrixIsMirror(matrix)) dglLoopReverse(loopCopy);
    dglFaceAddLoop(copy, loopCopy);
    if (!loopCopy->face) dglLoopDelete(loopCopy);  // the face refused the loop
  }
  if (face->tessellation && octree) {
    float single[16];
    if (matrix) std::copy_n(matrix, 16, single);
    copy->tessellation = dotLodSetCopy(octree, face->tessellation, matrix ? single : nullptr);
  }
  return copy;
}

void dglFaceSetMark(dglFace* face, uint8_t value) {
  constexpr uint32_t kMarked = 0x1, kValue = 0x2;
  // Other bits stay. With marks 0x3, value 0 gives 0x1: still marked, but with the value bit
  // cleared. Values other than 1 count as 0.
  if (face) face->marks = (face->marks & ~kValue) | kMarked | (value == 1 ? kValue : 0);
}
