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

void WriteFace(Context* context, const dglFace* face) {
  Record record(&context->output, Tag::face);
  record.Int(Tag::appearance, Reference(context, face->appearance));
  record.Int(Tag::surface, -1);
  record.Byte(Tag::surfaceSense, 0);
  record.Int(Tag::loopCount, 0);
  record.Open();
  context->attributes.WriteUses(&context->output, face->attributes);
  WriteMeshes(context, face->tessellation);
  Close(&context->output, Tag::face);
}

void WriteEdgeList(Context* context, const dvfCurveArray* array,
                   std::vector<const dglMSCurve*>* found) {
  Record record(&context->output, Tag::edgeList);
  record.Int(Tag::appearance, Reference(context, array->appearance));
  record.Int(Tag::edgeCount, array->count);
  for (int32_t i = 0; i < array->count; i++) {
    const auto [number, is_new] =
        context->edges.emplace(array->curves[i], static_cast<int32_t>(context->edges.size()));
    if (is_new) found->push_back(array->curves[i]);
    record.Int(Tag::edge, number->second, i);
  }
  record.Open();
  const auto style = context->lineStyles.find(array->lineStyle);
  if (style != context->lineStyles.end() && style->second >= 0) {
    Record reference(&context->output, Tag::edgelinestyle);
    reference.Int(Tag::lineStyle, style->second);
    reference.Write();
  }
  context->attributes.WriteUses(&context->output, array->attributes);
  Close(&context->output, Tag::edgeList);
}

void WriteEdge(Context* context, const dglMSCurve* edge) {
  const double range[2] = {0, 0};
  Record record(&context->output, Tag::edge, context->edges.at(edge));
  record.Int(Tag::curve, -1);
  record.Singles(Tag::curveRange, range);
  record.Open();
  context->attributes.WriteUses(&context->output, edge->attributes);
  WriteMeshes(context, edge->tessellation);
  Close(&context->output, Tag::edge);
}

void WriteRegion(Context* context, const dvfBodyLod* lod, int32_t number) {
  std::vector<const dglMSCurve*> edges;
  Record region(&context->output, Tag::region, number);
  region.Open();
  for (const dvfContainer* container = lod->containers; container; container = container->next) {
    Record shell(&context->output, Tag::shell);
    shell.Int(Tag::wireframeCount, 0);
    shell.Open();
    for (const dglFace* face = container->faces; face; face = face->next) {
      WriteFace(context, face);
      dpgDriver.progressUpdate();
    }
    for (const dvfCurveArray* a = container->curveArrays; a; a = a->next) {
      WriteEdgeList(context, a, &edges);
      dpgDriver.progressUpdate();
    }
    Close(&context->output, Tag::shell);
  }
  Close(&context->output, Tag::region);
  for (const dglMSCurve* edge : edges) WriteEdge(context, edge);
}

}  // namespace

bool WriteTopology(Context* context) {
  if (!StartSection(context)) return false;
  int32_t number = 0;
  for (const dvfBody* body = context->shape->bodies; body; body = body->next) {
    for (const dvfBodyLod* lod = body->lods; lod; lod = lod->next) {
      WriteRegion(context, lod, number++);
    }
  }
  Close(&context->output, Tag::section);
  return true;
}

}  // namespace ol
