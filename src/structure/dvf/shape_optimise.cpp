/*
 * Turns a finished shape into what the writers get. dvfShapeOptimise runs the steps in a fixed
 * order: it settles the limits, refuses content it can't handle, restores the order of faces and
 * curves, marks datums, sets the kinds of the bodies and the node's box, builds the meshes, and
 * only then strips unwanted content and sorts the bodies. Stripping works from the inside out, so
 * that an emptied curve or face can take its container, level, body and finally the whole shape
 * with it. The output flags of the file steer nearly all of this.
 */
#include "structure/dvf/shape_optimise.h"

#include <algorithm>
#include <vector>

#include "foundation/dpg/driver_hooks.h"
#include "foundation/dpg/string_table.h"
#include "geometry/dgl/edge_list.h"
#include "geometry/dgl/face.h"
#include "geometry/dgl/loop.h"
#include "geometry/dgl/ms_curve.h"
#include "geometry/dgl/settings.h"
#include "geometry/dm/matrix.h"
#include "mesh/dot/group.h"
#include "mesh/dot/lod.h"
#include "mesh/dot/octree.h"
#include "mesh/dot/strip.h"
#include "mesh/dot/walk.h"
#include "structure/dvf/assembly.h"
#include "structure/dvf/assembly_details.h"
#include "structure/dvf/body.h"
#include "structure/dvf/curve_array.h"
#include "structure/dvf/datum.h"
#include "structure/dvf/file.h"
#include "structure/dvf/limits.h"
#include "structure/dvf/list.h"
#include "structure/dvf/lod_settings.h"
#include "structure/dvf/module.h"
#include "structure/dvf/shape.h"

namespace {

// Values of a face's `kind` that tagDatums gives a layer. Faces of another kind get none there.
enum FaceKind : uint8_t { kDatumFace = 1, kCosmeticFace = 2 };

// `visit` must not delete the container it gets, because the loop reads its `next` afterwards.
// strip has loops of its own for that reason.
template <class Visit>
void forEachContainer(dvfShape* shape, Visit visit) {
  for (dvfBody* body = shape->bodies; body; body = body->next) {
    for (dvfBodyLod* lod = body->lods; lod; lod = lod->next) {
      for (dvfContainer* container = lod->containers; container; container = container->next) {
        visit(body, container);
      }
    }
  }
}

// ---- Limits

bool isTessellatedExactly(const dvfShape* shape) {
  // Looks at one face for each body, the first of the first container in the first level. One such
  // face with both a surface and a tessellation is enough for the whole shape.
  for (const dvfBody* body = shape->bodies; body; body = body->next) {
    const dvfContainer* container = body->lods ? body->lods->containers : nullptr;
    const dglFace* face = container ? container->faces : nullptr;
    if (face && face->surface && face->tessellation) return true;
  }
  return false;
}

// Records in the node's details the limits that hold for its tessellation. A shape that came with
// exact surfaces and their meshes is left out, so its details stay as they are.
void settleLimits(dvfFile* file, dvfAssembly* node) {
  if (isTessellatedExactly(node->shape)) return;
  if (file->outputFlags & DVF_OUTPUT_SINGLE_SHAPE) {
    dvfSetTolerance(0);
    dvfAssemblyComputeModelSize(file, node);
  }
  dvfAssemblyDetails* details = dvfAssemblyDetailsMake(node);
  const auto settle = [](double* limit, double value) {
    // A value at or above DVF_LIMIT_UNSET means that no limit was given. A smaller one was set for
    // this node and wins over the global limit.
    if (*limit >= DVF_LIMIT_UNSET) *limit = value;
  };
  settle(&details->maxEdgeLength, dglLimits.maxEdgeLength);
  settle(&details->maxEdgeAngle, dglLimits.maxEdgeAngle);
  settle(&details->maxChordHeight, dglLimits.maxChordHeight);
}

// ---- What can't be done yet

bool hasTexts(const dotOctree* octree) {
  for (const dotLodSet* set = octree->lodSets; set; set = set->next) {
    for (const dotLod* lod = set->lods; lod; lod = lod->next) {
      for (const dotGroup* group = lod->groups; group; group = group->next) {
        if (group->texts) return true;
      }
    }
  }
  return false;
}

// Changes nothing in the shape. It looks through all containers first and then reports a single
// problem, in the order surfaces, curves, texts, mass properties. The result is nonzero if the
// shape can't go on.
int checkContent(const dvfFile* file, dvfShape* shape) {
  const bool keepExact = file->outputFlags & DVF_OUTPUT_ANALYTICAL;
  const auto isUnready = [&](const dglMSCurve* curve) {
    // An exact curve is a problem if it must be written as such, or if it has no tessellation that
    // could stand in for it. A curve without an exact form passes.
    return curve->curve && (keepExact || !curve->tessellation);
  };
  bool faces = false;
  bool curves = false;
  forEachContainer(shape, [&](dvfBody*, dvfContainer* container) {
    for (const dglFace* face = container->faces; face; face = face->next) {
      faces |= face->surface && (keepExact || !face->tessellation);
    }
    for (const dvfCurveArray* array = container->curveArrays; array; array = array->next) {
      curves |= std::any_of(array->curves, array->curves + array->count, isUnready);
    }
    // Without wireframe output stripContainer deletes the edge lists whole, so their curves
    // needn't be ready.
    if (!(file->outputFlags & DVF_OUTPUT_WIREFRAME)) return;
    for (const dglEdgeList* list = container->edgeLists; list; list = list->next) {
      curves |= std::any_of(list->curves, list->curves + list->count, isUnready);
    }
  });
  if (faces) return dvfNotBuilt("Exact surfaces");
  if (curves) return dvfNotBuilt("Exact curves");
  if (hasTexts(shape->octree)) return dvfNotBuilt("Texts in shapes");
  if (file->outputFlags & DVF_OUTPUT_MASS_PROPS) return dvfNotBuilt("Computed mass properties");
  return 0;
}

// ---- Datum layers: readers know datums by a value of the layer attribute.

void tag(dpgAttrList* attributes, const char* layer) {
  dpgAttrListAddValue(attributes, dpgLayerKey, dpgStringShare(layer));
}

// Curve arrays count as datums only in a datum body, whereas faces are judged by their own kind,
// and points, axes and csyses are tagged in every body.
void tagDatums(const dvfBody* body, dvfContainer* container) {
  if (body->kind == DVF_BODY_DATUM) {
    for (dvfCurveArray* array = container->curveArrays; array; array = array->next) {
      tag(&array->attributes, array->cosmetic ? "ksDatumCosmetic" : "ksDatumCurve");
    }
  }
  for (dglFace* face = container->faces; face; face = face->next) {
    if (face->kind == kDatumFace) tag(&face->attributes, "ksDatumFace");
    if (face->kind == kCosmeticFace) tag(&face->attributes, "ksDatumCosmetic");
  }
  // One layer for all three.
  const auto tagAll = [](auto* record) {
    for (; record; record = record->next) tag(&record->attributes, "ksDatumPoint");
  };
  tagAll(container->points);
  tagAll(container->datumAxes);
  tagAll(container->datumCsyses);
}

// Has to run before orderBodies, which sorts by the kind set here. The else keeps a body from
// being changed and then changed back when both flags are set. Datum bodies keep their kind.
void setSides(const dvfFile* file, dvfShape* shape) {
  for (dvfBody* body = shape->bodies; body; body = body->next) {
    if (body->kind == DVF_BODY_OTHER && (file->outputFlags & DVF_OUTPUT_SIDED_1)) {
      body->kind = DVF_BODY_SOLID;
    } else if (body->kind == DVF_BODY_SOLID && (file->outputFlags & DVF_OUTPUT_SIDED_2)) {
      body->kind = DVF_BODY_OTHER;
    }
  }
}

// ---- Bounding box

bool isEmptyBox(const float box[6]) { return box[0] > box[3]; }

// All eight corners count: two alone don't hold a box that is turned.
void setBoundingBox(dvfAssembly* node) {
  const float* box = node->shape->octree->bbox;
  // A box that the node already has is kept, and an empty mesh box would only spread its inverted
  // limits.
  if (!isEmptyBox(node->boundingBox) || isEmptyBox(box)) return;
  for (const dvfBody* body = node->shape->bodies; body; body = body->next) {
    for (int corner = 0; corner < 8; corner++) {
      float point[3];
      // Each bit of `corner` picks the minimum or maximum of one axis. Corner 5 is binary 101, so
      // x and z come from the maxima box[3] and box[5], and y from the minimum box[1].
      for (int axis = 0; axis < 3; axis++) point[axis] = box[corner >> axis & 1 ? axis + 3 : axis];
      dmMatrixTransformPoint(point, point, body->transform);
      for (int axis = 0; axis < 3; axis++) {
        node->boundingBox[axis] = std::min(node->boundingBox[axis], point[axis]);
        node->boundingBox[axis + 3] = std::max(node->boundingBox[axis + 3], point[axis]);
      }
    }
  }
}

// ---- Stripping

// Drops what the recipe doesn't want of a curve. True when nothing is left.
bool stripCurve(uint32_t outputFlags, dglMSCurve* curve) {
  if (!(outputFlags & DVF_OUTPUT_ANALYTICAL)) dvfMSCurveSetCurve(curve, nullptr);
  if (!(outputFlags & DVF_OUTPUT_TESSELLATION)) dvfMSCurveSetTessellation(curve, nullptr);
  // The mesh is only pruned when no exact curve is left, since a curve that still has its exact
  // form stays in any case.
  return !curve->curve && dvfLodSetPruneEmpty(&curve->tessellation);
}

template <class List>
void stripCurves(uint32_t outputFlags, List* list, void (*remove)(List*, const dglMSCurve*)) {
  // Works on a copy of the array, because `remove` changes the list. Removal waits until all
  // curves are stripped: a curve can be in the list twice, and the second visit would otherwise
  // reach freed memory.
  const std::vector<dglMSCurve*> curves(list->curves, list->curves + list->count);
  std::vector<dglMSCurve*> empty;
  for (dglMSCurve* curve : curves) {
    if (stripCurve(outputFlags, curve)) empty.push_back(curve);
  }
  // Once each: the call removes every entry of a curve, and may free it.
  std::sort(empty.begin(), empty.end());
  // std::unique only drops equal neighbours, hence the sort. For the curves a, b, a with a empty,
  // `empty` holds a twice and shrinks to one entry, so `remove` is called once.
  empty.erase(std::unique(empty.begin(), empty.end()), empty.end());
  for (dglMSCurve* curve : empty) remove(list, curve);
}

// May delete the face, so the caller must have read `next` before. The loop over the loops ends
// because dglLoopDelete takes the loop out of the face.
void stripFace(uint32_t outputFlags, dglFace* face) {
  if (!(outputFlags & DVF_OUTPUT_ANALYTICAL)) {
    while (face->loops) dglLoopDelete(face->loops);
    dglFaceSetSurface(face, nullptr);
    dglFaceSetSecondarySurface(face, nullptr);
  }
  if (!(outputFlags & DVF_OUTPUT_TESSELLATION)) dglFaceSetTessellation(face, nullptr);
  if (!face->surface && dvfLodSetPruneEmpty(&face->tessellation)) dglFaceDelete(face);
}

void stripContainer(uint32_t outputFlags, dvfContainer* container) {
  for (dglEdgeList *list = container->edgeLists, *next; list; list = next) {
    next = list->next;
    if (outputFlags & DVF_OUTPUT_WIREFRAME) stripCurves(outputFlags, list, dglEdgeListRemove);
    // Without wireframe output the list goes even if it still has curves. With it, only a list
    // that stripping has emptied goes.
    if (!(outputFlags & DVF_OUTPUT_WIREFRAME) || list->count == 0) dglEdgeListDelete(list);
  }
  for (dvfCurveArray *array = container->curveArrays, *next; array; array = next) {
    next = array->next;
    // Curve arrays don't depend on the wireframe flag, unlike the edge lists above.
    stripCurves(outputFlags, array, dvfCurveArrayRemove);
    if (array->count == 0) dvfCurveArrayDelete(array);
  }
  for (dglFace *face = container->faces, *next; face; face = next) {
    next = face->next;
    stripFace(outputFlags, face);
  }
}

// Annotations, points and datums keep a container alive, although stripContainer never removes
// them.
bool isEmpty(const dvfContainer* container) {
  return !container->faces && !container->curveArrays && !container->edgeLists &&
         !container->annotations && !container->points && !container->datumAxes &&
         !container->datumCsyses;
}

// Each loop reads the next record before it handles the current one, which may be deleted. Parents
// are tested after their children, so a body whose last container goes is dropped in the same
// pass.
void strip(uint32_t outputFlags, dvfShape* shape) {
  for (dvfBody *body = shape->bodies, *nextBody; body; body = nextBody) {
    nextBody = body->next;
    for (dvfBodyLod *lod = body->lods, *nextLod; lod; lod = nextLod) {
      nextLod = lod->next;
      for (dvfContainer *container = lod->containers, *next; container; container = next) {
        next = container->next;
        dpgDriver.progressUpdate();
        stripContainer(outputFlags, container);
        if (isEmpty(container)) dvfContainerDelete(container);
      }
      if (!lod->containers) dvfBodyLodDelete(lod);
    }
    // A body without levels can still own a mesh of its own. It is deleted only if that is empty
    // too.
    if (!body->lods && dvfLodSetPruneEmpty(&body->lodSet)) dvfBodyDelete(body);
  }
}

// Solids first, datums last.
void orderBodies(dvfShape* shape) {
  const auto rank = [](const dvfBody* body) {
    // Any kind other than these two, such as datums, gets rank 2. The sort is stable, so bodies of
    // equal rank keep their order.
    return body->kind == DVF_BODY_SOLID ? 0 : body->kind == DVF_BODY_OTHER ? 1 : 2;
  };
  std::vector<dvfBody*> bodies;
  for (dvfBody* body = shape->bodies; body; body = body->next) bodies.push_back(body);
  std::stable_sort(bodies.begin(), bodies.end(),
                   [&](const dvfBody* a, const dvfBody* b) { return rank(a) < rank(b); });
  shape->bodies = nullptr;
  // Pushing puts a body at the front, so the list is rebuilt from the back. Datum, solid A, other,
  // solid B sorts to A, B, other, datum, and the datum is pushed first.
  for (auto body = bodies.rbegin(); body != bodies.rend(); ++body) {
    dvfListPush(&shape->bodies, *body);
  }
}

}  // namespace

void dvfAssemblyRestoreOrder(dvfAssembly* node) {
  // The flag matters because a second reversal would bring back the wrong order.
  if (node->secondFlags & DVF_ASSEMBLY_ORDER_RESTORED) return;
  node->secondFlags |= DVF_ASSEMBLY_ORDER_RESTORED;
  forEachContainer(node->shape, [](dvfBody*, dvfContainer* container) {
    // Only lists that grow at the front need this. Points, axes, csyses and annotations are
    // appended and so are in order already.
    container->faces = dvfListReverse(container->faces);
    container->curveArrays = dvfListReverse(container->curveArrays);
  });
}

bool dvfLodSetPruneEmpty(dotLodSet** set) {
  if (!*set) return true;
  // Groups go first, then levels that have lost all their groups, then the set. `next` is read
  // early since the current record may be deleted.
  for (dotLod *lod = (*set)->lods, *nextLod; lod; lod = nextLod) {
    nextLod = lod->next;
    for (dotGroup *group = lod->groups, *next; group; group = next) {
      next = group->next;
      // Groups in array mode have strips and fans without triangles.
      const bool used = group->triangles || group->lines || group->points || group->texts ||
                        group->strips || group->fans;
      if (!used) dotGroupDelete(group);
    }
    if (!lod->groups) dotLodDelete(lod);
  }
  if ((*set)->lods) return false;
  dotLodSetDelete(*set);
  *set = nullptr;
  return true;
}

int dvfAssemblyGenerateLods(dvfFile* file, dvfAssembly* node) {
  dotOctree* octree = node->shape->octree;
  // Without a first level there is no mesh to work on, which counts as success.
  if (dotOctreeGetFirstLodDistance(octree) == kLodNone) return 0;
  if (const dvfLodSettings* settings = file->lodSettings) {
    if (settings->lodEnabled) return dvfNotBuilt("Levels of detail (\"lod\" in the recipe)");
    if (settings->prepEnabled) return dvfNotBuilt("Clean-up of meshes (\"prep\" in the recipe)");
  }
  // Reached without a profile, or with one that enables neither of the two steps above.
  dotGroupOptimise(octree, kLodEvery);
  return 0;
}

int dvfShapeOptimise(dvfFile* file, dvfAssembly* node) {
  dvfShape* shape = node->shape;
  // A relative tolerance needs the size of the model, so it is computed unless the file has it
  // already. settleLimits comes after this.
  if ((file->toleranceFlags & DVF_TOLERANCE_RELATIVE) && !(file->stateFlags & DVF_STATE_SIZE_SET)) {
    dvfAssemblyComputeModelSize(file, node);
  }
  settleLimits(file, node);
  // Comes before the steps that tag, reorder or delete, so content that is refused isn't left half
  // processed. It also makes sure that each surface dropped by strip has a tessellation beside it.
  if (checkContent(file, shape)) return -1;
  dvfAssemblyRestoreOrder(node);

  if (file->outputFlags & DVF_OUTPUT_KS_DATUM_LAYER) forEachContainer(shape, tagDatums);
  setSides(file, shape);
  // Needs the transforms of the bodies, and strip may delete bodies.
  setBoundingBox(node);
  if (dvfAssemblyGenerateLods(file, node)) return -1;

  strip(file->outputFlags, shape);
  if (shape->bodies) {
    orderBodies(shape);
  } else if (!(file->outputFlags & DVF_OUTPUT_MASS_PROPS) || !dvfShapeHasMassProperties(shape)) {
    dvfShapeDelete(shape);
    node->shape = nullptr;
  }
  return 0;
}
