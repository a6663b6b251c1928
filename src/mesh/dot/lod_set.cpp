/*
 * Manages the sets of LODs: their place in the octree's doubly linked list, the LODs they own, and
 * copying, merging, measuring and recolouring them. A set keeps its LODs in the order of adding.
 * Copying into a set and merging both look up a LOD by distances and centre first, and then leave
 * the groups to the functions for single LODs.
 */
#include <cstring>

#include "foundation/dpg/pool.h"
#include "geometry/dm/matrix.h"
#include "mesh/dot/group.h"
#include "mesh/dot/lod.h"
#include "mesh/dot/octree.h"

dappAppearance* dotDefaultAppearance;

dotLodSet* dotLodSetCreate() { return dpgPoolNew<dotLodSet>(); }

void dotLodSetUnlink(dotLodSet* set) {
  // Without an octree there is no list head to correct, so a set that was never added can be
  // deleted too.
  if (!set->octree) return;
  (set->prev ? set->prev->next : set->octree->lodSets) = set->next;
  if (set->next) set->next->prev = set->prev;
  set->prev = set->next = nullptr;
  set->octree = nullptr;
}

// Accepts null. dotLodDelete unlinks the LOD from the set, which moves `set->lods` on until it is
// null.
void dotLodSetDelete(dotLodSet* set) {
  if (!set) return;
  dotLodSetUnlink(set);
  while (set->lods) dotLodDelete(set->lods);
  dpgPoolDelete(set);
}

void dotLodSetAddLod(dotLodSet* set, dotLod* lod) {
  // This also clears `next`, so the LOD can end the list. A LOD that is already in this set moves
  // to the end.
  dotLodUnlink(lod);
  dotLod** link = &set->lods;
  while (*link) link = &(*link)->next;
  *link = lod;
  lod->set = set;
}

dotLod* dotLodSetFindOrAddLod(dotLodSet* set, float nearDist, float farDist,
                              const float centre[3]) {
  for (dotLod* lod = set->lods; lod; lod = lod->next) {
    if (lod->nearDist != nearDist || lod->farDist != farDist) continue;
    // The centre must match bit for bit, and a LOD without a centre matches only a search without
    // one. `lodType` isn't compared.
    if (centre ? lod->hasCentre && !memcmp(lod->centre, centre, sizeof lod->centre)
               : !lod->hasCentre) {
      return lod;
    }
  }
  dotLod* lod = dotLodCreate();
  lod->nearDist = nearDist;
  lod->farDist = farDist;
  if (centre) {
    memcpy(lod->centre, centre, sizeof lod->centre);
    lod->hasCentre = 1;
  }
  dotLodSetAddLod(set, lod);
  return lod;
}

// Copies LOD by LOD, so LODs with equal distances and centre stay separate, unlike in
// dotLodSetCopyInto.
dotLodSet* dotLodSetCopy(dotOctree* octree, const dotLodSet* set, const float matrix[16]) {
  dotLodSet* copy = dotLodSetCreate();
  dotOctreeAddLodSet(octree, copy);
  for (const dotLod* lod = set->lods; lod; lod = lod->next) {
    dotLodSetAddLod(copy, dotLodCopy(octree, lod, matrix));
  }
  return copy;
}

void dotLodSetCopyInto(dotOctree* octree, dotLodSet* target, const dotLodSet* source,
                       const float matrix[16]) {
  for (const dotLod* lod = source->lods; lod; lod = lod->next) {
    float centre[3];
    // The centre is transformed before the search, because the LODs of `target` have their centres
    // in the transformed position.
    if (matrix) {
      dmMatrixTransformPoint(centre, lod->centre, matrix);
    } else {
      memcpy(centre, lod->centre, sizeof centre);
    }
    dotLod* counterpart = dotLodSetFindOrAddLod(target, lod->nearDist, lod->farDist,
                                                lod->hasCentre ? centre : nullptr);
    dotLodCopyGroups(octree, counterpart, lod, matrix);
  }
}

void dotLodSetMerge(dotOctree* octree, dotLodSet* target, dotLodSet* source) {
  // Otherwise the search would find the LOD itself, which would be copied into itself and then
  // deleted.
  if (target == source) return;
  // dotLodMerge deletes the LOD and so takes it out of `source`, which brings up the next one.
  // `source` itself remains, empty, and can be filled again.
  while (dotLod* lod = source->lods) {
    dotLod* counterpart = dotLodSetFindOrAddLod(target, lod->nearDist, lod->farDist,
                                                lod->hasCentre ? lod->centre : nullptr);
    dotLodMerge(octree, counterpart, lod);
  }
}

int dotLodSetGetBox(const dotLodSet* set, float box[6]) {
  dotBoxClear(box);
  return dotLodSetAddBox(set, box);
}

int dotLodSetAddBox(const dotLodSet* set, float box[6]) {
  // One LOD with a group is enough for 0; LODs without groups leave both the box and the result
  // unchanged.
  int result = -1;
  for (const dotLod* lod = set->lods; lod; lod = lod->next) {
    if (dotLodExtendBBox(lod, box) == 0) result = 0;
  }
  return result;
}

void dotLodSetReplaceAppearance(dotLodSet* set, const dappAppearance* old,
                                dappAppearance* appearance) {
  for (dotLod* lod = set->lods; lod; lod = lod->next) {
    for (dotGroup* group = lod->groups; group; group = group->next) {
      // Only the pointer changes. If the LOD already has a group with the new appearance and the
      // same kind, the two stay separate.
      if (group->appearance == old) group->appearance = appearance;
    }
  }
}

void dotLodSetSetAppearance(dotLodSet* set, dappAppearance* appearance) {
  for (dotLod* lod = set->lods; lod; lod = lod->next) {
    for (dotGroup* group = lod->groups; group; group = group->next) {
      // The check for null matters: while there is no default appearance, groups with a null
      // appearance must be changed too.
      if (!dotDefaultAppearance || group->appearance != dotDefaultAppearance) {
        group->appearance = appearance;
      }
    }
  }
}
