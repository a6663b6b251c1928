#include "foundation/dpg/error.h"
#include "foundation/drcp/recipe.h"
#include "geometry/dgl/curve.h"
#include "geometry/dgl/curve_eval.h"
#include "geometry/dgl/edge.h"
#include "geometry/dgl/face.h"
#include "geometry/dgl/face_check.h"
#include "geometry/dgl/loop.h"
#include "geometry/dgl/surface.h"
#include "geometry/dgl/surface_eval.h"
#include "geometry/dmd/vector.h"
#include "readers/ol/context.h"
#include "structure/dvf/assembly/assembly.h"
#include "structure/dvf/shapes/shape_walk.h"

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

// Computes the curves that bound a face in the parameters of its own surface. The file has them
// only for the equivalent NURB surface. When that fails, the NURB surface becomes the face's first
// surface.
void makePrimaryTrims(dglFace* face, double tolerance) {
  if (dglFaceSwapSurfaces(face) != 0) return;
  if (dglFaceBuildSecondaryPSCurves(face, tolerance) == 0) {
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
  makePrimaryTrims(face, file->limits.tolerance);
}

// Marks bounding curves that are a single point in space, such as the pole of a sphere, with
// DGL_CURVE_POLE. Such a curve has no edge.
void markPoles(const dglFace* face) {
  constexpr double kRounding = 1e-6;  // some steps of single precision, for a surface of size 1
  const dglSurface* surface = face->surface;
  if (!surface) return;
  const auto at = [surface](const double uv[2]) {
    double point[3] = {};
    dglSurfaceGetPoint(surface, uv, point);
    return dmdVector(point);
  };
  const double middle[] = {(surface->rangeU[0] + surface->rangeU[1]) / 2,
                           (surface->rangeV[0] + surface->rangeV[1]) / 2};
  for (const dglLoop* loop = face->loops; loop; loop = loop->next) {
    for (const dglEdge* edge = loop->edges; edge; edge = edge->next) {
      dglCurve* trim = edge->primaryPSCurve;
      if (edge->edge || !trim) continue;
      const auto along = [&](double share) {
        double uv[3] = {};
        dglCurveGetPoint(trim, trim->range[0] + share * (trim->range[1] - trim->range[0]), uv);
        return at(uv);
      };
      const dmdVector start = along(0);
      const double limit = kRounding * length(at(middle) - start);
      if (length(along(0.5) - start) <= limit && length(along(1) - start) <= limit) {
        trim->flags |= DGL_CURVE_POLE;
      }
    }
  }
}

}  // namespace

void completeFaces(Reader* reader) {
  const bool fixes = drcpFileGetInteger(reader->file->recipe->adapter, "olReadFixLoops", 1) != 0;
  bool sized = false;
  dvfForEachContainer(reader->shape, [&](const dvfContainer* container) {
    for (dglFace* face = container->faces; face; face = face->next) {
      if (fixes) complete(reader, face, &sized);
      markPoles(face);
    }
  });
}

}  // namespace ol
