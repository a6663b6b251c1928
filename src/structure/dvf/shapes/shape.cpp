#include "structure/dvf/shapes/shape.h"

#include <algorithm>
#include <array>
#include <cassert>
#include <cstdio>
#include <map>

#include "foundation/dpg/memory.h"
#include "foundation/dpg/pool.h"
#include "foundation/dpg/text.h"
#include "geometry/dgl/ms_curve.h"
#include "geometry/dm/matrix.h"
#include "mesh/dot/octree.h"
#include "mesh/dot/walk.h"
#include "structure/dvf/assembly/annotation_ids.h"
#include "structure/dvf/assembly/assembly.h"
#include "structure/dvf/assembly/assembly_details.h"
#include "structure/dvf/list.h"
#include "structure/dvf/lookup.h"
#include "structure/dvf/shapes/feature.h"
#include "structure/dvf/shapes/shape_walk.h"

// The node must not have a shape yet, since the old pointer would be overwritten. Callers either
// test this, as dvfAssemblyFindBody does, or call dvfAssemblyDeleteShape first.
dvfShape* dvfAssemblyCreateShape(dvfAssembly* node) {
  assert(!node->shape);
  node->secondFlags &= ~DVF_ASSEMBLY_ORDER_RESTORED;
  return node->shape = dvfShapeCreate();
}

// May be called for a node without a shape; the face ids are cleared in that case too.
void dvfAssemblyDeleteShape(dvfAssembly* node) {
  if (node->shape) dvfShapeDelete(node->shape);
  node->shape = nullptr;
  if (node->details) node->details->faceIds.clear();
}

dvfShape* dvfShapeCreate() {
  dvfShape* shape = dpgPoolNew<dvfShape>();
  shape->octree = dotOctreeCreate();
  return shape;
}

void dvfShapeDelete(dvfShape* shape) {
  // The octree is emptied before the bodies go, but deleted after them. The loops rely on each
  // deletion taking the first record off its list, as dvfCopyrightDelete does by detaching it.
  dotOctreeEmpty(shape->octree);
  while (shape->bodies) dvfBodyDelete(shape->bodies);
  while (shape->copyrights) dvfCopyrightDelete(shape->copyrights);
  // The features needn't be unlinked one by one, because the shape that holds the chain is freed
  // as well.
  dvfFeatureFreeList(shape->features);
  dotOctreeDelete(shape->octree);
  free(shape->massProperties.materialName);
  dpgPoolDelete(shape);
}

// A material name alone is enough, even if no number is valid.
bool dvfShapeHasMassProperties(const dvfShape* shape) {
  return shape->massProperties.materialName || shape->massProperties.valid;
}

// Kind, id and attributes must all match; otherwise a new body with these values is added. Bodies
// with the same id but different attributes therefore stay apart.
dvfBody* dvfShapeFindBody(dvfShape* shape, uint8_t kind, int32_t id,
                          const dpgAttrList* attributes) {
  for (dvfBody* body = shape->bodies; body; body = body->next) {
    if (body->kind == kind && body->id == id &&
        dpgAttrListCompare(&body->attributes, attributes) == 0) {
      return body;
    }
  }
  dvfBody* body = dvfBodyCreate();
  body->kind = kind;
  body->id = id;
  if (attributes) dpgAttrListCopy(&body->attributes, attributes);
  dvfShapeAddBody(shape, body);
  return body;
}

void dvfShapeAddBody(dvfShape* shape, dvfBody* body) {
  dvfBodyDetach(body);
  // The newest body becomes the first, so the order of the list is the reverse of the order of
  // adding.
  dvfListPush(&shape->bodies, body);
  body->owner = shape;
  if (body->lods) dvfAnnotationIdsDrop(body);
}

// Unlike dvfShapeFindBody, this ignores attributes and returns null rather than adding a body. It
// does create a missing shape, so the node has one afterwards in either case.
dvfBody* dvfAssemblyFindBody(dvfAssembly* node, uint8_t kind, int32_t id) {
  if (!node->shape) dvfAssemblyCreateShape(node);
  for (dvfBody* body = node->shape->bodies; body; body = body->next) {
    if (body->kind == kind && body->id == id) return body;
  }
  return nullptr;
}

void dvfShapeCopy(dvfShape* target, const dvfShape* source, const double transform[16],
                  dappAppearance* appearance, bool merge) {
  // Several bodies can use the same curve. It is copied once, and all copied bodies use the copy.
  // When bodies are merged, their curves are moved to their place, so only bodies with the same
  // transform can share them.
  std::map<std::array<float, 16>, dglCurveCopies> copies;
  for (const dvfBody* body = source->bodies; body; body = body->next) {
    if (merge) {
      // The body found here can come from the target's earlier content or from a previous round of
      // this loop, so bodies of the source can also merge with each other.
      dvfBody* same = dvfShapeFindBody(target, body->kind, body->id, &body->attributes);
      dvfBodyMerge(target, same, body, transform, appearance,
                   &copies[std::to_array(body->transform)]);
      continue;
    }
    // Without merging, curves keep their coordinates and the placement goes into the body's
    // matrix. One set of copies therefore serves all bodies, whatever their transforms.
    dvfBody* copy = dvfBodyCopy(target, body, nullptr, &copies[{}]);
    // A null transform leaves the body where it was. Otherwise the matrix is narrowed to float,
    // the type of the body's own transform.
    if (transform) {
      float matrix[16];
      std::copy_n(transform, 16, matrix);
      dmMatrixMultiply(copy->transform, copy->transform, matrix);
    }
    if (appearance) dvfBodySetAppearance(copy, appearance);
    dvfShapeAddBody(target, copy);
  }
  // Features are appended without a search for equal ones, so copying the same source twice gives
  // them twice. The target must be another shape, or this walk would follow the chain that it
  // extends.
  for (const dvfFeature* feature = source->features; feature; feature = feature->next) {
    dvfContainerAddFeature(target, dvfFeatureCopy(feature));
  }
  for (const dvfCopyright* notice = source->copyrights; notice; notice = notice->next) {
    // Notices with equal text are added once, also if the source itself repeats them.
    if (!dvfShapeFindCopyright(target, notice->text)) {
      dvfShapeAddCopyright(target, dvfCopyrightCopy(notice));
    }
  }
}

const char* dvfShapeMakeAttrId(dvfShape* shape, dpgAttrList* attributes) {
  if (const char* id = dpgAttrListGetId(attributes)) return id;
  char id[16];
  // The counter is written in hexadecimal: if it was 9, the new id is "!_a". Two characters, up to
  // eight digits and the final zero fit into the buffer.
  snprintf(id, sizeof id, "!_%x", static_cast<unsigned>(++shape->idCounter));
  // Returns the string that the list holds, since the local buffer ends with this function.
  return dpgAttrListSetId(attributes, id);
}

void dvfShapeReplaceAppearance(dvfShape* shape, const dappAppearance* from, dappAppearance* to) {
  dotOctreeReplaceAppearance(shape->octree, from, to);
  const auto replace = [=](auto* record) {
    for (; record; record = record->next) {
      if (record->appearance == from) record->appearance = to;
    }
  };
  dvfForEachContainer(shape, [=](dvfContainer* container) {
    // The lookup finds arrays by their look, which changes below. If it were kept, it could still
    // lead to arrays under the old appearance.
    dvfLookupDrop(&container->arraysByLook);
    replace(container->faces);
    replace(container->curveArrays);
  });
}

void dvfShapeSetAppearance(dvfShape* shape, dappAppearance* appearance) {
  for (dvfBody* body = shape->bodies; body; body = body->next) {
    dvfBodySetAppearance(body, appearance);
  }
}

// ---- Copyright notices

dvfCopyright* dvfCopyrightCreate() { return dpgPoolNew<dvfCopyright>(); }

// The copy has its own text and no owner until dvfShapeAddCopyright is called.
dvfCopyright* dvfCopyrightCopy(const dvfCopyright* notice) {
  dvfCopyright* copy = dvfCopyrightCreate();
  copy->text = dpgStrdup(notice->text);
  return copy;
}

void dvfCopyrightSetText(dvfCopyright* notice, const char* text) {
  dpgReplaceText(&notice->text, text);
}

void dvfCopyrightDetach(dvfCopyright* notice) { dvfListLeave(notice, &dvfShape::copyrights); }

void dvfCopyrightDelete(dvfCopyright* notice) {
  // Must come before the memory is freed, or the shape's list would still point to the notice.
  dvfCopyrightDetach(notice);
  free(notice->text);
  dpgPoolDelete(notice);
}

void dvfShapeAddCopyright(dvfShape* shape, dvfCopyright* notice) {
  // Lets a notice move from one shape to another without being in two lists at once.
  dvfCopyrightDetach(notice);
  dvfListPush(&shape->copyrights, notice);
  notice->owner = shape;
}

// Returns null if no notice has this text, which dvfShapeCopy uses to avoid duplicates.
dvfCopyright* dvfShapeFindCopyright(const dvfShape* shape, const char* text) {
  dvfCopyright* notice = shape->copyrights;
  while (notice && dpgStrcmp(notice->text, text) != 0) notice = notice->next;
  return notice;
}

// Takes the address of the field, because the pointer to the text is itself replaced.
void dvfContainerSetName(char** field, const char* text) { dpgReplaceText(field, text); }
