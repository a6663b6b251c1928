#include "structure/dvf/levels/lod_location.h"

#include <cassert>
#include <vector>

#include "foundation/dpg/error.h"
#include "mesh/dot/lod.h"
#include "mesh/dot/octree.h"
#include "mesh/dot/stages/duplicate.h"
#include "structure/dvf/levels/lod_settings.h"
#include "structure/dvf/shapes/shape_walk.h"

namespace {

// Returns the levels of detail whose near distance is `distance`, or all levels if `distance` is
// kLodEvery. The near distance is the distance of the viewer from which a level is shown. The
// levels are copied to a vector, because the callers add and remove levels in a loop over them.
std::vector<dotLod*> levelsAt(const dotLodSet* set, float distance) {
  std::vector<dotLod*> levels;
  for (dotLod* lod = set->lods; lod; lod = lod->next) {
    if (distance == kLodEvery || lod->nearDist == distance) levels.push_back(lod);
  }
  return levels;
}

const float* centreOf(const dotLod* lod) { return lod->hasCentre ? lod->centre : nullptr; }

// Removes lines that occur twice, if the recipe wants that. Several faces and curves can have the
// same line, which is needed only once when their meshes are gathered in the body.
void removeRepeatedLines(const dvfLodSettings& settings, dvfShape* shape, float distance) {
  if (settings.rdup) dotGroupRemoveDuplicateLines(shape->octree, distance);
}

}  // namespace

void dvfLodSetMoveLods(dvfShape* shape, float distance, dotLodSet* from, dotLodSet* to) {
  assert(from->octree == shape->octree && to->octree == shape->octree);
  for (dotLod* lod : levelsAt(from, distance)) {
    dotLod* target = dotLodSetFindOrAddLod(to, lod->nearDist, lod->farDist, centreOf(lod));
    if (target != lod) dotLodMerge(shape->octree, target, lod);
  }
}

void dvfLodSetCopyLods(dvfShape* shape, float fromDistance, dotLodSet* from, float newDistance,
                       dotLodSet* to) {
  assert(from->octree == shape->octree && to->octree == shape->octree);
  for (dotLod* lod : levelsAt(from, fromDistance)) {
    float end = lod->farDist;
    if (end != kLodNoFarLimit && newDistance >= end) {
      dpgWarning(1, "Lod switch over-lap\n");
      end = kLodNoFarLimit;
    }
    lod->farDist = newDistance;
    if (lod->lodType) {  // texts and arrow heads of a markup stay separate
      dotLod* copy = dotLodCopy(shape->octree, lod, nullptr);
      copy->nearDist = newDistance;
      copy->farDist = end;
      dotLodSetAddLod(to, copy);
      continue;
    }
    dotLod* copy = dotLodSetFindOrAddLod(to, newDistance, end, centreOf(lod));
    dotLodCopyGroups(shape->octree, copy, lod, nullptr);
  }
}

void dvfShapeGatherLods(const dvfLodSettings& settings, dvfShape* shape, float distance) {
  for (dvfBody* body = shape->bodies; body; body = body->next) {
    dotLodSet* gathered = dvfBodyGetLodSet(shape, body);
    dvfForEachElementMesh(
        body, [=](dotLodSet* set) { dvfLodSetMoveLods(shape, distance, set, gathered); });
  }
  removeRepeatedLines(settings, shape, distance);
}

float dvfShapeCopyLodLevel(const dvfLodSettings& settings, dvfShape* shape, float fromDistance,
                           int32_t fromLocation, int32_t toLocation, float newDistance) {
  if (fromLocation == toLocation) {
    for (dotLodSet* set = shape->octree->lodSets; set; set = set->next) {
      dvfLodSetCopyLods(shape, fromDistance, set, newDistance, set);
    }
    return newDistance;
  }
  for (dvfBody* body = shape->bodies; body; body = body->next) {
    dotLodSet* gathered = dvfBodyGetLodSet(shape, body);
    dvfLodSetCopyLods(shape, fromDistance, gathered, newDistance, gathered);
    dvfForEachElementMesh(body, [=](dotLodSet* set) {
      dvfLodSetCopyLods(shape, fromDistance, set, newDistance, gathered);
    });
  }
  removeRepeatedLines(settings, shape, newDistance);
  return newDistance;
}
