// Writes section 1, the regions with their shells, faces and edges, and section 2, the wireframes.
//
// An edge gets its number when a record first refers to it, and is written directly after that
// record.
#include "writers/ol/records/topology.h"

#include <algorithm>

#include "foundation/dpg/driver_hooks.h"
#include "foundation/dpg/monitor.h"
#include "geometry/dgl/curve.h"
#include "geometry/dgl/dump.h"
#include "geometry/dgl/edge_list.h"
#include "geometry/dgl/face.h"
#include "geometry/dgl/loop.h"
#include "geometry/dgl/ms_curve.h"
#include "geometry/dgl/surface.h"
#include "structure/dvf/file.h"
#include "structure/dvf/module.h"
#include "structure/dvf/shapes/body.h"
#include "structure/dvf/shapes/curve_array.h"
#include "structure/dvf/shapes/shape.h"
#include "writers/ol/context.h"
#include "writers/ol/records/tables.h"

namespace ol {
namespace {

// Returns the numbers of `count` edges. An edge without a number gets the next one and is appended
// to `added`, so that the caller writes its record.
std::vector<int32_t> numbersOf(Context* context, dglMSCurve* const* edges, int32_t count,
                               std::vector<const dglMSCurve*>* added) {
  std::vector<int32_t> numbers;
  for (int32_t i = 0; i < count; i++) numbers.push_back(numberOf(context, edges[i], added));
  return numbers;
}

// Writes a face. *loops is the number for the next loop (closed border), and is increased by the
// number of loops that the face has.
void writeFace(Context* context, const dglFace* face, int32_t* loops) {
  if (dpgMonitorIsOn(dvfModule, DVF_MONITOR_SHAPE_RECORDS)) {
    dpgMonitor(dvfModule, DVF_MONITOR_SHAPE_RECORDS, "Writing face:\n");
    dglFaceDump(face, context->file->limits, 2);
  }
  FaceRecord record;
  record.appearance = reference(context, face->appearance);
  if (face->surface) {
    const auto next = static_cast<int32_t>(context->surfaces.size());
    record.surface = context->surfaces.emplace(face->surface, next).first->second;
    record.surfaceSense = dglSurfaceIsForward(face->surface);
  }
  record.loops.resize(loopsOf(face).size());
  for (int32_t& loop : record.loops) loop = (*loops)++;
  open(&context->output, std::move(record));
  context->attributes.writeUses(&context->output, face->attributes);
  writeMeshes(context, face->tessellation);
  close(&context->output);
}

void writeEdgeList(Context* context, const dvfCurveArray* array,
                   std::vector<const dglMSCurve*>* added) {
  EdgeListRecord record;
  record.appearance = reference(context, array->appearance);
  record.edges = numbersOf(context, array->curves, array->count, added);
  open(&context->output, std::move(record));
  writeLineStyleUse(context, array->lineStyle);
  context->attributes.writeUses(&context->output, array->attributes);
  close(&context->output);
}

void writeEdge(Context* context, const dglMSCurve* edge) {
  EdgeRecord record;
  if (edge->curve) {
    record.curve = context->curves.numberOf(edge->curve);
    record.range = std::to_array(edge->curve->range);
  }
  open(&context->output, record, context->edges.at(edge));
  context->attributes.writeUses(&context->output, edge->attributes);
  writeMeshes(context, edge->tessellation);
  close(&context->output);
}

// The numbers that the next records get. A region contains the faces and edges of a body, a
// wireframe is a list of edges, and a loop is the closed border of a face. Regions refer by number
// to wireframes and loops, which later sections of the file contain.
struct Counters {
  int32_t region = 0;
  int32_t wireframe = 0;
  int32_t loop = 0;
};

void writeRegion(Context* context, const dvfBodyLod* lod, Counters* next) {
  std::vector<const dglMSCurve*> edges;
  open(&context->output, RegionRecord(), next->region++);
  for (const dvfContainer* container = lod->containers; container; container = container->next) {
    ShellRecord shell;
    for (const dglEdgeList* list = container->edgeLists; list; list = list->next) {
      shell.wireframes.push_back(next->wireframe++);
    }
    open(&context->output, std::move(shell));
    for (const dglFace* face = container->faces; face; face = face->next) {
      writeFace(context, face, &next->loop);
      dpgDriver.progressUpdate();
    }
    for (const dvfCurveArray* a = container->curveArrays; a; a = a->next) {
      writeEdgeList(context, a, &edges);
      dpgDriver.progressUpdate();
    }
    writeDatums(context, container);
    writeMarkups(context, container);
    close(&context->output);
  }
  close(&context->output);
  writeEdges(context, edges);
}

}  // namespace

int32_t numberOf(Context* context, const dglMSCurve* edge, std::vector<const dglMSCurve*>* added) {
  const auto next = static_cast<int32_t>(context->edges.size());
  const auto [number, isNew] = context->edges.emplace(edge, next);
  if (isNew) added->push_back(edge);
  return number->second;
}

void writeEdges(Context* context, const std::vector<const dglMSCurve*>& edges) {
  for (const dglMSCurve* edge : edges) {
    writeEdge(context, edge);
    dpgDriver.progressUpdate();
  }
}

std::vector<const dglLoop*> loopsOf(const dglFace* face) {
  std::vector<const dglLoop*> loops;
  if (!face->surface || face->defaultLoop) return loops;
  for (const dglLoop* loop = face->loops; loop; loop = loop->next) loops.push_back(loop);
  const auto first = std::find_if(loops.begin(), loops.end(),
                                  [](const dglLoop* loop) { return loop->type != DGL_LOOP_INNER; });
  if (first != loops.end()) std::rotate(loops.begin(), first, first + 1);
  return loops;
}

void writeTopology(Context* context) {
  startSection(context);
  Counters next;
  for (const dvfBody* body = context->shape->bodies; body; body = body->next) {
    for (const dvfBodyLod* lod = body->lods; lod; lod = lod->next) writeRegion(context, lod, &next);
  }
  close(&context->output);
}

void writeWireframes(Context* context) {
  startSection(context);
  int32_t number = 0;
  for (const dvfContainer* container : context->containers) {
    for (const dglEdgeList* list = container->edgeLists; list; list = list->next) {
      std::vector<const dglMSCurve*> added;
      WireframeRecord record{numbersOf(context, list->curves, list->count, &added)};
      write(&context->output, std::move(record), number++);
      writeEdges(context, added);
      dpgDriver.progressUpdate();
    }
  }
  close(&context->output);
}

}  // namespace ol
