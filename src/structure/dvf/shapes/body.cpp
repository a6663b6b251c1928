/*
 * Manages the tree below a shape: bodies hold levels of detail, levels hold containers, and
 * containers hold faces, curves, edges, annotations, points and datums. A parent owns its
 * children, and deleting it deletes them. Adding a child first detaches it from its old parent,
 * since the list links are part of the record. Two derived tables have to follow each change: the
 * annotation ids of a body and the curve arrays of a container by their look. Copies are built
 * loose, from the containers up, and belong to nothing until they are added.
 */
#include "structure/dvf/shapes/body.h"

#include <algorithm>
#include <cassert>
#include <cstring>

#include "foundation/dpg/driver_hooks.h"
#include "foundation/dpg/pool.h"
#include "geometry/dgl/edge_list.h"
#include "geometry/dgl/face.h"
#include "geometry/dgl/ms_curve.h"
#include "geometry/dmd/matrix.h"
#include "mesh/dot/lod.h"
#include "mesh/dot/octree.h"
#include "structure/dvf/assembly/annotation_ids.h"
#include "structure/dvf/chain.h"
#include "structure/dvf/list.h"
#include "structure/dvf/lookup.h"
#include "structure/dvf/markup/markup.h"
#include "structure/dvf/module.h"
#include "structure/dvf/shapes/curve_array.h"
#include "structure/dvf/shapes/datum.h"
#include "structure/dvf/shapes/shape.h"

namespace {

// Converts a matrix to single precision for the mesh library. A null pointer stays null.
struct FloatMatrix {
  explicit FloatMatrix(const double* matrix) : present(matrix != nullptr) {
    if (matrix) std::copy_n(matrix, 16, values);
  }
  // The pointer is into this object. A temporary FloatMatrix in an argument lives until the call
  // has returned, which is long enough.
  const float* get() const { return present ? values : nullptr; }

  float values[16];
  bool present;
};

// Deletes all records of a list, such as faces or points. `deleteRecord` also removes the record
// from the list. If `tickEach` is true, progress is reported for each record, else once.
template <class T>
void deleteAll(T** head, void (*deleteRecord)(T*), bool tickEach) {
  if (!tickEach) dpgDriver.progressUpdate();
  while (*head) {
    if (tickEach) dpgDriver.progressUpdate();
    // The loop ends only because each call takes the head off the list. A record without an owner
    // couldn't find that list, and the loop would go on with a freed record.
    assert((*head)->owner);
    deleteRecord(*head);
  }
}

// Searches the list that begins with `first`, of levels of detail or of containers, for the one
// whose field `index` has this value. If there is none, creates it and adds it to `owner`.
template <class T, class Owner>
T* getByIndex(T* first, int32_t index, T* (*create)(), void (*add)(Owner*, T*), Owner* owner) {
  while (first && first->index != index) first = first->next;
  if (first) return first;
  T* made = create();
  made->index = index;
  add(owner, made);
  return made;
}

}  // namespace

// ---- Containers

dvfContainer* dvfContainerCreate() { return dpgPoolNew<dvfContainer>(); }

// The ids belong to the body, two owners up, so they are dropped while the container is still
// linked to its level.
void dvfContainerDetach(dvfContainer* container) {
  if (container->owner && container->annotations) dvfAnnotationIdsDrop(container->owner->owner);
  dvfListLeave(container, &dvfBodyLod::containers);
}

void dvfContainerDelete(dvfContainer* container) {
  dvfContainerDetach(container);
  // The table refers to the curve arrays that are deleted below, so it has to go before them.
  dvfLookupDrop(&container->arraysByLook);
  deleteAll(&container->faces, dglFaceDelete, true);
  deleteAll(&container->curveArrays, dvfCurveArrayDelete, true);
  deleteAll(&container->edgeLists, dglEdgeListDelete, true);
  deleteAll(&container->annotations, dvfMarkupDelete, false);
  deleteAll(&container->points, dvfPointDelete, false);
  deleteAll(&container->datumAxes, dvfDatumAxisDelete, false);
  deleteAll(&container->datumCsyses, dvfDatumCsysDelete, false);
  dpgPoolDelete(container);
}

// Returns a loose container with the same index. Meshes of the copy go to the octree of `shape`,
// which may differ from the shape of the source. Faces, curve arrays and edge lists are given the
// same `copies`, so they must all be copied with one such record.
dvfContainer* dvfContainerCopy(dvfShape* shape, const dvfContainer* container,
                               const double transform[16], dglCurveCopies* copies) {
  dvfContainer* copy = dvfContainerCreate();
  copy->index = container->index;
  for (const dglFace* face = container->faces; face; face = face->next) {
    dvfContainerAddFace(copy, dglFaceCopy(shape->octree, face, transform, copies));
  }
  for (const dvfCurveArray* array = container->curveArrays; array; array = array->next) {
    dvfContainerAddCurveArray(copy, dvfCurveArrayCopy(shape, array, transform, copies));
  }
  for (const dglEdgeList* list = container->edgeLists; list; list = list->next) {
    dvfContainerAddEdgeList(copy, dglEdgeListCopy(shape->octree, list, transform, copies));
  }
  for (const dvfMarkup* markup = container->annotations; markup; markup = markup->next) {
    dvfContainerAddAnnotation(copy, dvfMarkupCopy(shape->octree, markup, transform));
  }
  for (const dvfPoint* point = container->points; point; point = point->next) {
    dvfContainerAddPoint(copy, dvfPointCopy(point, transform));
  }
  for (const dvfDatumAxis* axis = container->datumAxes; axis; axis = axis->next) {
    dvfContainerAddDatumAxis(copy, dvfDatumAxisCopy(axis, transform));
  }
  for (const dvfDatumCsys* csys = container->datumCsyses; csys; csys = csys->next) {
    dvfContainerAddDatumCsys(copy, dvfDatumCsysCopy(csys, transform));
  }
  return copy;
}

void dvfContainerAddFace(dvfContainer* container, dglFace* face) {
  dglFaceLink(&container->faces, container, face);
}

// New arrays go to the front of the list, and dvfAssemblyRestoreOrder later turns it round.
void dvfContainerAddCurveArray(dvfContainer* container, dvfCurveArray* array) {
  dvfCurveArrayDetach(array);
  dvfChainPush(&container->curveArrays, array);
  array->owner = container;
  // The key is made from the appearance and attributes at this moment. Whoever changes them later
  // must drop or renew the entry, as dvfContainerSetAppearance does.
  dvfLookupEnter(container->arraysByLook, dvfCurveArrayKey(array->appearance, &array->attributes),
                 array);
}

void dvfContainerAddEdgeList(dvfContainer* container, dglEdgeList* list) {
  dglEdgeListLink(&container->edgeLists, container, list);
}

// Gives the first list and creates one only if there is none, so edges from several calls are
// collected in one place.
dglEdgeList* dvfContainerGetEdgeList(dvfContainer* container) {
  if (!container->edgeLists) dvfContainerAddEdgeList(container, dglEdgeListCreate());
  return container->edgeLists;
}

void dvfContainerAddAnnotation(dvfContainer* container, dvfMarkup* annotation) {
  dvfMarkupUnlink(annotation);
  dvfChainAppend(&container->annotations, annotation);
  annotation->owner = container;
  // Gets only the annotation, so `owner` has to be set before this call.
  dvfAnnotationIdEnter(annotation);
}

void dvfContainerAddPoint(dvfContainer* container, dvfPoint* point) {
  // Detaching comes first because it needs the old owner and the old links, which the next two
  // lines overwrite.
  dvfPointDetach(point);
  dvfChainAppend(&container->points, point);
  point->owner = container;
}

void dvfContainerAddDatumAxis(dvfContainer* container, dvfDatumAxis* axis) {
  dvfDatumAxisDetach(axis);
  dvfChainAppend(&container->datumAxes, axis);
  axis->owner = container;
}

void dvfContainerAddDatumCsys(dvfContainer* container, dvfDatumCsys* csys) {
  dvfDatumCsysDetach(csys);
  dvfChainAppend(&container->datumCsyses, csys);
  csys->owner = container;
}

// Reaches the faces and curve arrays with their meshes, and leaves edge lists, points and datums
// alone. The table goes first, since its keys contain the old appearances.
void dvfContainerSetAppearance(dvfContainer* container, dappAppearance* appearance) {
  dvfLookupDrop(&container->arraysByLook);
  for (dglFace* face = container->faces; face; face = face->next) {
    face->appearance = appearance;
    if (face->tessellation) dotLodSetSetAppearance(face->tessellation, appearance);
  }
  for (dvfCurveArray* array = container->curveArrays; array; array = array->next) {
    array->appearance = appearance;
    for (int32_t i = 0; i < array->count; i++) {
      // Curves that have only an exact form have no mesh to change.
      dotLodSet* set = array->curves[i]->tessellation;
      if (set) dotLodSetSetAppearance(set, appearance);
    }
  }
}

// ---- Levels of detail of a body

dvfBodyLod* dvfBodyLodCreate() { return dpgPoolNew<dvfBodyLod>(); }

// Any container is reason enough to drop the ids, without a search for annotations. This needs
// `owner` and so comes before the level leaves its body.
void dvfBodyLodDetach(dvfBodyLod* lod) {
  if (lod->containers) dvfAnnotationIdsDrop(lod->owner);
  dvfListLeave(lod, &dvfBody::lods);
}

void dvfBodyLodDelete(dvfBodyLod* lod) {
  // With the level out of its body, the containers deleted next no longer lead to that body.
  dvfBodyLodDetach(lod);
  while (lod->containers) dvfContainerDelete(lod->containers);
  dpgPoolDelete(lod);
}

dvfBodyLod* dvfBodyLodCopy(dvfShape* shape, const dvfBodyLod* lod, const double transform[16],
                           dglCurveCopies* copies) {
  dvfBodyLod* copy = dvfBodyLodCreate();
  copy->index = lod->index;
  for (const dvfContainer* container = lod->containers; container; container = container->next) {
    dvfBodyLodAddContainer(copy, dvfContainerCopy(shape, container, transform, copies));
  }
  return copy;
}

// Not a pure lookup: an index that isn't there yet adds an empty container to the level.
dvfContainer* dvfBodyLodGetContainer(dvfBodyLod* lod, int32_t index) {
  return getByIndex(lod->containers, index, dvfContainerCreate, dvfBodyLodAddContainer, lod);
}

void dvfBodyLodAddContainer(dvfBodyLod* lod, dvfContainer* container) {
  // Drops the ids of the old body if there are annotations. The last line does the same for the
  // new body, so neither keeps a table that is out of date.
  dvfContainerDetach(container);
  dvfListPush(&lod->containers, container);
  container->owner = lod;
  if (container->annotations) dvfAnnotationIdsDrop(lod->owner);
}

void dvfBodyLodSetAppearance(dvfBodyLod* lod, dappAppearance* appearance) {
  for (dvfContainer* container = lod->containers; container; container = container->next) {
    dvfContainerSetAppearance(container, appearance);
  }
}

// ---- Bodies

int dvfMatrixSetIdentity(float matrix[16]) {
  // Narrows the sixteen doubles of the identity to floats. The result is always 0.
  std::copy_n(dmdIdentity, 16, matrix);
  return 0;
}

dvfBody* dvfBodyCreate() {
  dvfBody* body = dpgPoolNew<dvfBody>();
  // A body must have a usable transform from the start, because the node's bounding box is
  // computed through it.
  dvfMatrixSetIdentity(body->transform);
  return body;
}

void dvfBodyDetach(dvfBody* body) {
  if (body->lods) dvfAnnotationIdsDrop(body);
  dvfListLeave(body, &dvfShape::bodies);
}

// Levels go first, then the body's own mesh, which dvfBodySetLodSet deletes when it is given null.
void dvfBodyDelete(dvfBody* body) {
  dvfBodyDetach(body);
  while (body->lods) dvfBodyLodDelete(body->lods);
  dvfBodySetLodSet(body, nullptr);
  dpgDriver.progressUpdate();
  dpgAttrListFree(&body->attributes);
  dpgPoolDelete(body);
}

// `transform` is applied to the geometry, while the body's own transform is copied unchanged.
// dvfBodyMerge differs: it works both into the geometry.
dvfBody* dvfBodyCopy(dvfShape* shape, const dvfBody* body, const double transform[16],
                     dglCurveCopies* copies) {
  dvfBody* copy = dvfBodyCreate();
  copy->id = body->id;
  copy->kind = body->kind;
  std::copy_n(body->transform, 16, copy->transform);
  dpgAttrListCopy(&copy->attributes, &body->attributes);
  for (const dvfBodyLod* lod = body->lods; lod; lod = lod->next) {
    dvfBodyAddLod(copy, dvfBodyLodCopy(shape, lod, transform, copies));
  }
  if (body->lodSet) {
    copy->lodSet = dotLodSetCopy(shape->octree, body->lodSet, FloatMatrix(transform).get());
  }
  return copy;
}

dvfBodyLod* dvfBodyGetLod(dvfBody* body, int32_t index) {
  return getByIndex(body->lods, index, dvfBodyLodCreate, dvfBodyAddLod, body);
}

// Doesn't compare indices, so a level with an index that the body already has is added as well.
// Use dvfBodyGetLod to reuse a level.
void dvfBodyAddLod(dvfBody* body, dvfBodyLod* lod) {
  dvfBodyLodDetach(lod);
  dvfListPush(&body->lods, lod);
  lod->owner = body;
  if (lod->containers) dvfAnnotationIdsDrop(body);
}

dotLodSet* dvfBodyGetLodSet(dvfShape* shape, dvfBody* body) {
  // The new set goes into the octree of this shape, so the body must be part of it.
  assert(body->owner == shape);
  if (!body->lodSet) {
    body->lodSet = dotLodSetCreate();
    dotOctreeAddLodSet(shape->octree, body->lodSet);
  }
  return body->lodSet;
}

// The body takes over `set` and deletes the one it had. Passing the set it already has changes
// nothing. The set isn't added to an octree here.
void dvfBodySetLodSet(dvfBody* body, dotLodSet* set) {
  if (body->lodSet && body->lodSet != set) dotLodSetDelete(body->lodSet);
  body->lodSet = set;
}

void dvfBodySetAppearance(dvfBody* body, dappAppearance* appearance) {
  if (body->lodSet) dotLodSetSetAppearance(body->lodSet, appearance);
  for (dvfBodyLod* lod = body->lods; lod; lod = lod->next) {
    dvfBodyLodSetAppearance(lod, appearance);
  }
}

// Adds copies of the source's levels and mesh to the target and leaves the source as it was. A
// null `appearance` keeps the looks of the source.
void dvfBodyMerge(dvfShape* shape, dvfBody* target, const dvfBody* source,
                  const double transform[16], dappAppearance* appearance, dglCurveCopies* copies) {
  assert(target->owner == shape);
  double matrix[16];
  std::copy_n(source->transform, 16, matrix);
  // The target doesn't take over the source's transform, so it is combined with `transform` and
  // worked into the copied geometry.
  if (transform) dmdMatrixMultiply(matrix, matrix, transform);
  // Null spares the copies a transformation without effect. The comparison is by bytes, so a
  // matrix with -0.0 in place of 0.0 counts as a real one, which costs time but gives the same
  // placement.
  const double* placed = memcmp(matrix, dmdIdentity, sizeof matrix) == 0 ? nullptr : matrix;

  for (const dvfBodyLod* lod = source->lods; lod; lod = lod->next) {
    dvfBodyLod* copy = dvfBodyLodCopy(shape, lod, placed, copies);
    if (appearance) dvfBodyLodSetAppearance(copy, appearance);
    dvfBodyAddLod(target, copy);
  }
  if (!source->lodSet) return;

  dotLodSet* copy = dotLodSetCopy(shape->octree, source->lodSet, FloatMatrix(placed).get());
  if (appearance) dotLodSetSetAppearance(copy, appearance);
  if (target->lodSet) {
    dotLodSetMerge(shape->octree, target->lodSet, copy);
    // The merge leaves `copy` to the caller, so it is deleted here. In the other branch the target
    // takes it over instead.
    dotLodSetDelete(copy);
  } else {
    target->lodSet = copy;
  }
}
