// Section 1: regions with their shells, faces and edges.
//
// Edges are numbered where an edge list first names them and written after the region that did.
#include "foundation/dpg/driver_hooks.h"
#include "geometry/dgl/face.h"
#include "geometry/dgl/ms_curve.h"
#include "structure/dvf/body.h"
#include "structure/dvf/curve_array.h"
#include "structure/dvf/shape.h"
#include "writers/ol/context.h"

namespace ol {
namespace {

void writeFace(Context* context, const dglFace* face) {
  Record record(&context->output, Tag::face);
  record.integer(Tag::appearance, reference(context, face->appearance));
  record.integer(Tag::surface, -1);
  record.byte(Tag::surfaceSense, 0);
  record.integer(Tag::loopCount, 0);
  record.open();
  context->attributes.writeUses(&context->output, face->attributes);
  writeMeshes(context, face->tessellation);
  close(&context->output, Tag::face);
}

void writeEdgeList(Context* context, const dvfCurveArray* array,
                   std::vector<const dglMSCurve*>* found) {
  Record record(&context->output, Tag::edgeList);
  record.integer(Tag::appearance, reference(context, array->appearance));
  record.integer(Tag::edgeCount, array->count);
  for (int32_t i = 0; i < array->count; i++) {
    const auto [number, isNew] =
        context->edges.emplace(array->curves[i], static_cast<int32_t>(context->edges.size()));
    if (isNew) found->push_back(array->curves[i]);
    record.integer(Tag::edge, number->second, i);
  }
  record.open();
  const auto style = context->lineStyles.find(array->lineStyle);
  if (style != context->lineStyles.end() && style->second >= 0) {
    Record reference(&context->output, Tag::edgelinestyle);
    reference.integer(Tag::lineStyle, style->second);
    reference.write();
  }
  context->attributes.writeUses(&context->output, array->attributes);
  close(&context->output, Tag::edgeList);
}

void writeEdge(Context* context, const dglMSCurve* edge) {
  const double range[2] = {0, 0};
  Record record(&context->output, Tag::edge, context->edges.at(edge));
  record.integer(Tag::curve, -1);
  record.singles(Tag::curveRange, range);
  record.open();
  context->attributes.writeUses(&context->output, edge->attributes);
  writeMeshes(context, edge->tessellation);
  close(&context->output, Tag::edge);
}

void writeRegion(Context* context, const dvfBodyLod* lod, int32_t number) {
  std::vector<const dglMSCurve*> edges;
  Record region(&context->output, Tag::region, number);
  region.open();
  for (const dvfContainer* container = lod->containers; container; container = container->next) {
    Record shell(&context->output, Tag::shell);
    shell.integer(Tag::wireframeCount, 0);
    shell.open();
    for (const dglFace* face = container->faces; face; face = face->next) {
      writeFace(context, face);
      dpgDriver.progressUpdate();
    }
    for (const dvfCurveArray* a = container->curveArrays; a; a = a->next) {
      writeEdgeList(context, a, &edges);
      dpgDriver.progressUpdate();
    }
    close(&context->output, Tag::shell);
  }
  close(&context->output, Tag::region);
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
  close(&context->output, Tag::section);
  return true;
}

}  // namespace ol
