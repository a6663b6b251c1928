/*
 * Finds the annotations of a shape by id through an index stored in the shape. Single changes
 * update the index, large ones drop it, and a search passes along a walk over the annotations from
 * which it can be rebuilt.
 */
#include "structure/dvf/assembly/annotation_ids.h"

#include "foundation/dpg/string_table.h"
#include "structure/dvf/assembly/assembly.h"
#include "structure/dvf/lookup.h"
#include "structure/dvf/shapes/shape_add.h"
#include "structure/dvf/shapes/shape_walk.h"

namespace {

// Returns the key by which an annotation is found. Equal ids are stored only once in memory, so the
// address of the id serves as the key.
size_t idKeyOf(const dvfMarkup* annotation) {
  return reinterpret_cast<size_t>(dpgAttrListGetId(&annotation->attributes));
}

// Climbs from the annotation through its container, LOD and body to the shape. Returns null if a
// link up to the body is missing, and the index is then left alone.
dvfShape* shapeOf(const dvfMarkup* annotation) {
  const dvfBodyLod* lod = annotation->owner ? annotation->owner->owner : nullptr;
  return lod && lod->owner ? lod->owner->owner : nullptr;
}

}  // namespace

void dvfAnnotationIdEnter(dvfMarkup* annotation) {
  dvfShape* shape = shapeOf(annotation);
  if (shape) dvfLookupEnter(shape->annotationsById, idKeyOf(annotation), annotation);
}

void dvfAnnotationIdForget(const dvfMarkup* annotation) {
  // The annotation must still have its owner and its old id here, since they lead to the shape and
  // the key.
  dvfShape* shape = shapeOf(annotation);
  if (shape) dvfLookupForget(&shape->annotationsById, idKeyOf(annotation), annotation);
}

void dvfAnnotationIdsDrop(const dvfBody* body) {
  if (body && body->owner) dvfLookupDrop(&body->owner->annotationsById);
}

dvfMarkup* dvfAssemblyFindAnnotationById(const dvfAssembly* node, const char* id) {
  const char* shared = dpgStringShare(id, false);
  // An id without a shared string can't belong to an annotation, so no search is needed.
  if (!node->shape || (id && !shared)) return nullptr;
  const auto walk = [=](auto visit) { dvfShapeVisitAnnotations(node->shape, visit); };
  const auto matches = [=](const dvfMarkup* markup) {
    return dpgAttrListGetId(&markup->attributes) == shared;
  };
  return dvfLookupFind(&node->shape->annotationsById, reinterpret_cast<size_t>(shared), walk,
                       idKeyOf, matches);
}
