// Writes section 3, or section 4 with double precision: exact surfaces, the loops that bound faces
// on them, and curves.
//
// Surfaces and loops keep the numbers that section 1 gave them. Curves come last, since surfaces
// and loops may add further ones.
#include "writers/ol/records/geometry.h"

#include <algorithm>

#include "foundation/dpg/driver_hooks.h"
#include "geometry/dgl/edge.h"
#include "geometry/dgl/face.h"
#include "geometry/dgl/loop.h"
#include "geometry/dgl/surface.h"
#include "structure/dvf/file.h"
#include "structure/dvf/shapes/body.h"
#include "writers/ol/context.h"
#include "writers/ol/records/topology.h"

namespace ol {
namespace {

// The file can contain two surfaces of the same shape for a face, such as a cylinder and an
// equivalent NURB surface. Returns true if this face gets the second one, together with the curves
// that bound the face in the parameter plane of that surface.
bool hasSecondary(const Context* context, const dglFace* face) {
  if (!face->secondarySurface) return false;
  if (!(context->file->outputFlags & DVF_OUTPUT_ANALYTICAL)) return true;
  return face->surface->type != DGL_SURFACE_NURB && !face->defaultLoop && !context->oneForm;
}

// The file can contain two surfaces of the same shape for a face. Returns true if it gets the
// curves that bound the face in the parameter plane of the first one.
bool hasPrimaryTrims(const Context* context, const dglFace* face) {
  return !hasSecondary(context, face) || !(context->file->outputFlags & DVF_OUTPUT_ANALYTICAL) ||
         (context->file->optionFlags & DVF_OPTION_HOST_EDGES);
}

void writeLoop(Context* context, const dglFace* face, const dglLoop* loop, LoopRecord record,
               int32_t number) {
  const bool primary = hasPrimaryTrims(context, face), secondary = hasSecondary(context, face);
  std::vector<CoedgeRecord> coedges;
  std::vector<const dglMSCurve*> added;
  for (const dglEdge* edge = loop->edges; edge; edge = edge->next) {
    CoedgeRecord& coedge = coedges.emplace_back();
    if (edge->edge) {
      coedge.edge = numberOf(context, edge->edge, &added);
      coedge.edgeSense = edge->edgeSense;
    }
    if (primary) coedge.primaryPSCurve = context->trims.numberOf(edge->primaryPSCurve);
    if (secondary) coedge.secondaryPSCurve = context->trims.numberOf(edge->secondaryPSCurve);
  }
  writeEdges(context, added);
  open(&context->output, record, number);
  for (const CoedgeRecord& coedge : coedges) write(&context->output, coedge);
  close(&context->output);
}

// Writes the loops (closed borders) of a face. The first one gets the number `number`. Returns the
// number for the next loop.
int32_t writeLoops(Context* context, const dglFace* face, int32_t number) {
  const std::vector<const dglLoop*> loops = loopsOf(face);
  const auto outer = std::find_if(loops.begin(), loops.end(),
                                  [](const dglLoop* loop) { return loop->type == DGL_LOOP_OUTER; });
  const int32_t outerNumber =
      outer == loops.end() ? -1 : number + static_cast<int32_t>(outer - loops.begin());
  for (const dglLoop* loop : loops) {
    LoopRecord record;
    if (loop->type == DGL_LOOP_OUTER) record.outerLoop = LoopRecord::OUTER;
    if (loop->type == DGL_LOOP_INNER) record.outerLoop = outerNumber;
    writeLoop(context, face, loop, record, number++);
  }
  return number;
}

void writeSurface(Context* context, const dglFace* face, int32_t number) {
  SurfaceRecord record;
  record.primary = surfaceForm(&context->curves, face->surface);
  if (hasSecondary(context, face)) {
    record.secondary = surfaceForm(&context->curves, face->secondarySurface);
  }
  write(&context->output, std::move(record), number);
}

void writeCurves(Output* output, CurveTable* table, Tag tag) {
  int32_t number = 0;
  for (const dglCurve* curve : table->list()) {
    CurveRecord record{tag, curveForm(table, curve, tag == Tag::pscurve), {}};
    write(output, std::move(record), number++);
    dpgDriver.progressUpdate();
  }
}

}  // namespace

void writeGeometry(Context* context) {
  startSection(context);
  int32_t surfaces = 0, loops = 0;
  for (const dvfContainer* container : context->containers) {
    for (const dglFace* face = container->faces; face; face = face->next) {
      dpgDriver.progressUpdate();
      if (!face->surface) continue;
      if (context->surfaces.at(face->surface) == surfaces) writeSurface(context, face, surfaces++);
      loops = writeLoops(context, face, loops);
    }
  }
  writeCurves(&context->output, &context->curves, Tag::curve);
  writeCurves(&context->output, &context->trims, Tag::pscurve);
  close(&context->output);
}

}  // namespace ol
