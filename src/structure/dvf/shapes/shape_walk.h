// Functions that visit the content of a shape.
#pragma once

#include "geometry/dgl/edge_list.h"
#include "geometry/dgl/face.h"
#include "geometry/dgl/ms_curve.h"
#include "structure/dvf/markup/markup.h"
#include "structure/dvf/shapes/body.h"
#include "structure/dvf/shapes/curve_array.h"
#include "structure/dvf/shapes/shape.h"

// Calls `visit` for each container, which holds faces, curves, datums and annotations (body.h).
// `visit` may delete these, but not the container itself.
template <class Visit>
void dvfForEachContainer(const dvfBody* body, Visit visit) {
  for (const dvfBodyLod* lod = body->lods; lod; lod = lod->next) {
    for (dvfContainer* container = lod->containers; container; container = container->next) {
      visit(container);
    }
  }
}

template <class Visit>
void dvfForEachContainer(const dvfShape* shape, Visit visit) {
  for (const dvfBody* body = shape->bodies; body; body = body->next) {
    dvfForEachContainer(body, visit);
  }
}

// Calls `visit` for each annotation of the shape, until it returns true. Returns whether it did.
template <class Visit>
bool dvfShapeVisitAnnotations(const dvfShape* shape, Visit visit) {
  for (const dvfBody* body = shape->bodies; body; body = body->next) {
    for (const dvfBodyLod* lod = body->lods; lod; lod = lod->next) {
      for (const dvfContainer* at = lod->containers; at; at = at->next) {
        for (dvfMarkup* markup = at->annotations; markup; markup = markup->next) {
          if (visit(markup)) return true;
        }
      }
    }
  }
  return false;
}

// Calls `visit` for the meshes of each face and curve in a body. The body's own meshes, which were
// gathered from all faces, are left out.
template <class Visit>
void dvfForEachElementMesh(const dvfBody* body, Visit visit) {
  const auto visitCurves = [&](const auto* list) {
    for (; list; list = list->next) {
      for (int32_t i = 0; i < list->count; i++) {
        if (list->curves[i]->tessellation) visit(list->curves[i]->tessellation);
      }
    }
  };
  dvfForEachContainer(body, [&](const dvfContainer* container) {
    visitCurves(container->curveArrays);
    visitCurves(container->edgeLists);
    for (const dglFace* face = container->faces; face; face = face->next) {
      if (face->tessellation) visit(face->tessellation);
    }
  });
}
