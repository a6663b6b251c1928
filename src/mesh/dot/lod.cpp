/*
 * Manages single levels of detail: their place in a set, their groups, and copying, merging,
 * measuring and marking them. A LOD owns its groups and deletes them with itself. Copying and
 * merging go through dotLodGetGroup, so contents with equal appearance and vertex format end up in
 * one group of the target.
 */
#include "mesh/dot/lod.h"

#include <cstring>

#include "foundation/dpg/pool.h"
#include "geometry/dm/matrix.h"
#include "mesh/dot/group.h"
#include "mesh/dot/octree.h"

dotLod* dotLodCreate() {
  dotLod* lod = dpgPoolNew<dotLod>();
  // This can't stay at 0, which would be a real distance.
  lod->farDist = kLodNoFarLimit;
  return lod;
}

void dotLodUnlink(dotLod* lod) {
  if (!lod->set) return;
  // `link` points to the pointer that leads to the LOD, so the first LOD of the set needs no
  // special case.
  dotLod** link = &lod->set->lods;
  while (*link && *link != lod) link = &(*link)->next;
  if (*link) *link = lod->next;
  lod->next = nullptr;
  lod->set = nullptr;
}

// The loop ends only because dotGroupDelete takes each group out of `lod->groups`.
void dotLodDelete(dotLod* lod) {
  dotLodUnlink(lod);
  while (lod->groups) dotGroupDelete(lod->groups);
  dpgPoolDelete(lod);
}

void dotLodAddGroup(dotLod* lod, dotGroup* group) {
  // A group is in one LOD at a time, so it leaves its old list before `next` is overwritten.
  dotGroupUnlink(group);
  group->lod = lod;
  group->next = lod->groups;
  lod->groups = group;
}

dotGroup* dotLodGetGroup(dotLod* lod, dappAppearance* appearance, uint8_t kind) {
  for (dotGroup* group = lod->groups; group; group = group->next) {
    if (group->appearance == appearance && group->kind == kind) return group;
  }
  dotGroup* group = dotGroupCreate();
  group->appearance = appearance;
  group->kind = kind;
  dotLodAddGroup(lod, group);
  return group;
}

dotLod* dotLodCopy(dotOctree* octree, const dotLod* lod, const float matrix[16]) {
  dotLod* copy = dotLodCreate();
  copy->nearDist = lod->nearDist;
  copy->farDist = lod->farDist;
  copy->lodType = lod->lodType;
  copy->hasCentre = lod->hasCentre;
  if (matrix) {
    dmMatrixTransformPoint(copy->centre, lod->centre, matrix);
  } else {
    memcpy(copy->centre, lod->centre, sizeof copy->centre);
  }
  dotLodCopyGroups(octree, copy, lod, matrix);
  return copy;
}

// New groups go to the front of the target's list, so source groups A, B arrive in an empty target
// as B, A.
void dotLodCopyGroups(dotOctree* octree, dotLod* target, const dotLod* source,
                      const float matrix[16]) {
  for (const dotGroup* group = source->groups; group; group = group->next) {
    dotGroupCopyContents(octree, dotLodGetGroup(target, group->appearance, group->kind), group,
                         matrix);
  }
}

// `target` and `source` must be different LODs, since `source` is gone afterwards.
void dotLodMerge(dotOctree* octree, dotLod* target, dotLod* source) {
  dotLodCopyGroups(octree, target, source, nullptr);
  dotLodDelete(source);
}

int dotLodGetBBox(const dotLod* lod, float box[6]) {
  dotBoxClear(box);
  return dotLodExtendBBox(lod, box);
}

int dotLodExtendBBox(const dotLod* lod, float box[6]) {
  for (const dotGroup* group = lod->groups; group; group = group->next) {
    dotGroupExtendBBox(group, box);
  }
  // The result depends on the presence of groups, not on their contents: a LOD with one empty
  // group gives 0.
  return lod->groups ? 0 : -1;
}

void dotLodClearTriangleMarks(dotLod* lod) { dotLodSetTriangleMarks(lod, 0); }

void dotLodSetTriangleMarks(dotLod* lod, uint32_t value) {
  for (dotGroup* group = lod->groups; group; group = group->next) {
    dotGroupSetTriangleMarks(group, value);
  }
}

void dotLodClearLineMarks(dotLod* lod) {
  for (dotGroup* group = lod->groups; group; group = group->next) dotGroupClearLineMarks(group);
}
