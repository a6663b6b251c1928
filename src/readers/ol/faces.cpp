#include "foundation/dpg/error.h"
#include "foundation/drcp/recipe.h"
#include "geometry/dgl/edge.h"
#include "geometry/dgl/face.h"
#include "geometry/dgl/face_check.h"
#include "geometry/dgl/loop.h"
#include "readers/ol/context.h"
#include "structure/dvf/assembly.h"
#include "structure/dvf/shape_walk.h"

namespace ol {
namespace {

bool hasTrims(const dglFace* face, dglCurve* dglEdge::*trim) {
  for (const dglLoop* loop = face->loops; loop; loop = loop->next) {
    for (const dglEdge* edge = loop->edges; edge; edge = edge->next) {
      if (edge->*trim) return true;
    }
  }
  return false;
}

// The curves that the file has are in the parameters of the NURB form.
void makePrimaryTrims(dglFace* face) {
  if (dglFaceSwapSurfaces(face) != 0) return;
  if (dglFaceBuildSecondaryPSCurves(face) == 0) {
    dglFaceSwapSurfaces(face);
  } else {
    dpgWarning(3, "Failed to generate loops from nurb form.\n");
  }
}

void complete(Reader* reader, dglFace* face, bool* sized) {
  if (!face->surface && face->secondarySurface) dglFaceSwapSurfaces(face);
  if (!face->surface) return;
  if (!face->loops) {
    dglFaceAddLoop(face, dglLoopCreate());
    face->defaultLoop = 1;
    return;
  }
  if (!face->secondarySurface || hasTrims(face, &dglEdge::primaryPSCurve) ||
      !hasTrims(face, &dglEdge::secondaryPSCurve)) {
    return;
  }
  dvfFile* file = reader->file;
  if (!*sized && file->toleranceFlags & DVF_TOLERANCE_RELATIVE &&
      !(file->stateFlags & DVF_STATE_SIZE_SET)) {
    dvfAssemblyComputeModelSize(file, reader->node);
  }
  *sized = true;
  makePrimaryTrims(face);
}

}  // namespace

void completeFaces(Reader* reader) {
  if (drcpFileGetInteger(reader->file->recipe->adapter, "olReadFixLoops", 1) == 0) return;
  bool sized = false;
  dvfForEachContainer(reader->shape, [&](const dvfContainer* container) {
    for (dglFace* face = container->faces; face; face = face->next) complete(reader, face, &sized);
  });
}

}  // namespace ol
