/*
 * Changes faces of the model in place for writing, and notes with each change the function that
 * undoes it.
 */
#include "writers/ol/face_forms.h"

#include "geometry/dgl/face.h"
#include "geometry/dgl/face_check.h"
#include "geometry/dgl/loop.h"
#include "geometry/dgl/surface.h"

namespace ol {
namespace {

void reverseLoops(dglFace* face) {
  for (dglLoop* loop = face->loops; loop; loop = loop->next) dglLoopReverse(loop);
}

void swapSurfaces(dglFace* face) { dglFaceSwapSurfaces(face); }

}  // namespace

FaceForms::~FaceForms() {
  // Goes backwards because replaceByNurb() can note two changes for a face: the surfaces must be
  // swapped back before the second one is cleared, or the face would lose its own surface.
  for (auto change = changes_.rbegin(); change != changes_.rend(); change++) {
    change->undo(change->face);
  }
}

void FaceForms::turnLoops(dglFace* face) {
  if (!dglSurfaceIsForward(face->surface)) return;
  reverseLoops(face);
  changes_.push_back({face, reverseLoops});
}

void FaceForms::addNurb(dglFace* face, const dglSettings& limits) {
  if (face->secondarySurface) return;
  dglFaceEnsureNurbSurface(face, limits);
  if (face->secondarySurface) changes_.push_back({face, dglFaceClearSecondary});
}

void FaceForms::replaceByNurb(dglFace* face, const dglSettings& limits) {
  addNurb(face, limits);
  if (dglFaceSwapSurfaces(face) == 0) changes_.push_back({face, swapSurfaces});
}

}  // namespace ol
