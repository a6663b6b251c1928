// Removes everything from a finished shape that isn't needed in its file.
#include <algorithm>
#include <vector>

#include "foundation/dpg/driver_hooks.h"
#include "geometry/dgl/loop.h"
#include "mesh/dot/group.h"
#include "mesh/dot/lod.h"
#include "structure/dvf/file.h"
#include "structure/dvf/shapes/shape_optimise.h"
#include "structure/dvf/shapes/shape_walk.h"

namespace {

// Removes the exact curve (such as a circle) from a curve record, and the lines made from it,
// unless the recipe wants them in the file. Returns true if nothing is left of the record, else
// false.
bool stripCurve(uint32_t outputFlags, dglMSCurve* curve) {
  if (!(outputFlags & DVF_OUTPUT_ANALYTICAL)) dvfMSCurveSetCurve(curve, nullptr);
  if (!(outputFlags & DVF_OUTPUT_TESSELLATION)) dvfMSCurveSetTessellation(curve, nullptr);
  return !curve->curve && dvfLodSetPruneEmpty(&curve->tessellation);
}

template <class List>
void stripCurves(uint32_t outputFlags, List* list, void (*remove)(List*, const dglMSCurve*)) {
  const std::vector<dglMSCurve*> curves(list->curves, list->curves + list->count);
  std::vector<dglMSCurve*> empty;
  for (dglMSCurve* curve : curves) {
    if (stripCurve(outputFlags, curve)) empty.push_back(curve);
  }
  // `empty` contains the curves of which nothing is left. A curve can be in it several times. But
  // `remove` removes all entries of the curve from `list` and may free it, so it must be called
  // only once for each curve.
  std::sort(empty.begin(), empty.end());
  empty.erase(std::unique(empty.begin(), empty.end()), empty.end());
  for (dglMSCurve* curve : empty) remove(list, curve);
}

void stripFace(uint32_t outputFlags, dglFace* face) {
  if (!(outputFlags & DVF_OUTPUT_ANALYTICAL)) dvfFaceDropSurface(face);
  if (!(outputFlags & DVF_OUTPUT_TESSELLATION)) dglFaceSetTessellation(face, nullptr);
  if (!face->surface && dvfLodSetPruneEmpty(&face->tessellation)) dglFaceDelete(face);
}

void stripContainer(uint32_t outputFlags, dvfContainer* container) {
  for (dglEdgeList *list = container->edgeLists, *next; list; list = next) {
    next = list->next;
    stripCurves(outputFlags, list, dglEdgeListRemove);
    if (list->count == 0) dglEdgeListDelete(list);
  }
  for (dvfCurveArray *array = container->curveArrays, *next; array; array = next) {
    next = array->next;
    stripCurves(outputFlags, array, dvfCurveArrayRemove);
    if (array->count == 0) dvfCurveArrayDelete(array);
  }
  for (dglFace *face = container->faces, *next; face; face = next) {
    next = face->next;
    stripFace(outputFlags, face);
  }
}

bool isEmpty(const dvfContainer* container) {
  return !container->faces && !container->curveArrays && !container->edgeLists &&
         !container->annotations && !container->points && !container->datumAxes &&
         !container->datumCsyses;
}

}  // namespace

void dvfFaceDropSurface(dglFace* face) {
  while (face->loops) dglLoopDelete(face->loops);
  dglFaceSetSurface(face, nullptr);
  dglFaceSetSecondarySurface(face, nullptr);
}

bool dvfLodSetPruneEmpty(dotLodSet** set) {
  if (!*set) return true;
  for (dotLod *lod = (*set)->lods, *nextLod; lod; lod = nextLod) {
    nextLod = lod->next;
    for (dotGroup *group = lod->groups, *next; group; group = next) {
      next = group->next;
      // Delete the group if it is empty. A group can have strips and fans but no single triangles
      // (DOT_GROUP_ARRAY_MODE), and isn't empty then.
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

void dvfShapeStrip(const dvfFile* file, dvfShape* shape) {
  for (dvfBody *body = shape->bodies, *nextBody; body; body = nextBody) {
    nextBody = body->next;
    for (dvfBodyLod *lod = body->lods, *nextLod; lod; lod = nextLod) {
      nextLod = lod->next;
      for (dvfContainer *container = lod->containers, *next; container; container = next) {
        next = container->next;
        dpgDriver.progressUpdate();
        stripContainer(file->outputFlags, container);
        if (isEmpty(container)) dvfContainerDelete(container);
      }
      if (!lod->containers) dvfBodyLodDelete(lod);
    }
    if (!(file->outputFlags & DVF_OUTPUT_TESSELLATION)) dvfBodySetLodSet(body, nullptr);
    if (!body->lods && dvfLodSetPruneEmpty(&body->lodSet)) dvfBodyDelete(body);
  }
}
