// Section 1: regions with their shells, faces and edges.
//
// Edges are numbered where an edge list first names them and written after the region that did.
#include "writers/ol/records/topology.h"
#include "foundation/dpg/driver_hooks.h"
#include "geometry/dgl/face.h"
#include "geometry/dgl/ms_curve.h"
#include "structure/dvf/body.h"
#include "structure/dvf/curve_array.h"
#include "structure/dvf/shape.h"
#include "writers/ol/context.h"
#include "writers/ol/records/tables.h"

namespace ol {
namespace {

void writeFace(Context* context, const dglFace* face) {
  FaceRecord record;
  record.appearance = reference(context, face->appearance);
  open(&context->output, record);
  context->attributes.writeUses(&context->output, face->attributes);
  writeMeshes(context, face->tessellation);
  close(&context->output);
}

void writeEdgeList(Context* context, const dvfCurveArray* array,
                   std::vector<const dglMSCurve*>* found) {
  EdgeListRecord record;
  record.appearance = reference(context, array->appearance);
  for (int32_t i = 0; i < array->count; i++) {
    const auto [number, isNew] =
        context->edges.emplace(array->curves[i], static_cast<int32_t>(context->edges.size()));
    if (isNew) found->push_back(array->curves[i]);
    record.edges.push_back(number->second);
  }
  open(&context->output, std::move(record));
  const auto style = context->lineStyles.find(array->lineStyle);
  if (style != context->lineStyles.end() && style->second >= 0) {
    write(&context->output, LineStyleUseRecord{style->second});
  }
  context->attributes.writeUses(&context->output, array->attributes);
  close(&context->output);
}

void writeEdge(Context* context, const dglMSCurve* edge) {
  open(&context->output, EdgeRecord(), context->edges.at(edge));
  context->attributes.writeUses(&context->output, edge->attributes);
  writeMeshes(context, edge->tessellation);
  close(&context->output);
}

void writeRegion(Context* context, const dvfBodyLod* lod, int32_t number) {
  std::vector<const dglMSCurve*> edges;
  open(&context->output, RegionRecord(), number);
  for (const dvfContainer* container = lod->containers; container; container = container->next) {
    open(&context->output, ShellRecord());
    for (const dglFace* face = container->faces; face; face = face->next) {
      writeFace(context, face);
      dpgDriver.progressUpdate();
    }
    for (const dvfCurveArray* a = container->curveArrays; a; a = a->next) {
      writeEdgeList(context, a, &edges);
      dpgDriver.progressUpdate();
    }
    close(&context->output);
  }
  close(&context->output);
  for (const dglMSCurve* edge : edges) writeEdge(context, edge);
}

}  // namespace

bool writeTopology(Context* context) {
  if (!startSection(context)) return false;
  int32_t number = 0;
  for (const dvfBody* body = context->shape->bodies; body; body = body->next) {
    for (const dvfBodyLod* lod = body->lods; lod; lod = lod->next) {
      writeRegion(context, lod, number++);
    }
  }
  close(&context->output);
  return true;
}

}  // namespace ol
