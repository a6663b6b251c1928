// Levels of detail (LODs) and the sets that hold them: one set for each face, curve, markup or
// body.
#pragma once

#include <cstdint>

struct dappAppearance;
struct dotGroup;
struct dotLodSet;
struct dotOctree;

// Values with a special meaning, in place of the near or far distance of a LOD.
constexpr float kLodEvery = -2;  // as an argument for a distance: all LODs
constexpr float kLodNone = -3;   // ends a loop over the LOD distances
constexpr float kLodNoFarLimit = -1;

struct dotLod {
  dotLod* next;
  dotLodSet* set;   // null while the LOD belongs to no set
  float nearDist;   // distance from which the LOD is shown; 0 for full detail
  float farDist;    // distance up to which it is shown, or kLodNoFarLimit
  float centre[3];  // point from which distances are measured, if `hasCentre`
  dotGroup* groups;
  uint8_t lodType;  // within a markup: 0 leaders, 1 text, 2 arrows
  uint8_t hasCentre;
};

struct dotLodSet {
  dotLodSet* prev;  // in the list of the octree
  dotLodSet* next;
  dotOctree* octree;  // null while the set belongs to no octree
  dotLod* lods;       // in the order in which they were added
};

// The appearance of the edges of faces, which is in no table. It is null until dvfInit has run.
// dotLodSetSetAppearance leaves groups with this appearance unchanged.
extern dappAppearance* dotDefaultAppearance;

dotLod* dotLodCreate();  // with kLodNoFarLimit
void dotLodDelete(dotLod* lod);
void dotLodUnlink(dotLod* lod);
void dotLodAddGroup(dotLod* lod, dotGroup* group);

// Returns the group with this appearance and vertex format (`kind`: DOT_VERTEX_...), and creates it
// if it is missing.
dotGroup* dotLodGetGroup(dotLod* lod, dappAppearance* appearance, uint8_t kind);

// Copies a LOD into `octree`; the copy belongs to no set yet. `matrix` transforms the copy; null
// leaves the positions unchanged.
dotLod* dotLodCopy(dotOctree* octree, const dotLod* lod, const float matrix[16]);
void dotLodCopyGroups(dotOctree* octree, dotLod* target, const dotLod* source,
                      const float matrix[16]);
void dotLodMerge(dotOctree* octree, dotLod* target, dotLod* source);  // deletes `source`

// dotLodGetBBox writes the bounding box of the LOD to `box`, dotLodExtendBBox extends `box` by it.
// Both return -1 if the LOD has no group, else 0.
int dotLodGetBBox(const dotLod* lod, float box[6]);
int dotLodExtendBBox(const dotLod* lod, float box[6]);

void dotLodClearTriangleMarks(dotLod* lod);
void dotLodSetTriangleMarks(dotLod* lod, uint32_t value);
void dotLodClearLineMarks(dotLod* lod);

dotLodSet* dotLodSetCreate();
void dotLodSetDelete(dotLodSet* set);
void dotLodSetUnlink(dotLodSet* set);  // removes the set from its octree
void dotLodSetAddLod(dotLodSet* set, dotLod* lod);

// Returns the LOD with these distances and this centre, and creates it if it is missing. `centre`
// is the point from which the distances are measured; null if there is none.
dotLod* dotLodSetFindOrAddLod(dotLodSet* set, float nearDist, float farDist, const float centre[3]);

// Copies a set and adds the copy to `octree`. `matrix` transforms the copy; null leaves the
// positions unchanged.
dotLodSet* dotLodSetCopy(dotOctree* octree, const dotLodSet* set, const float matrix[16]);

// dotLodSetCopyInto copies, and dotLodSetMerge moves, the groups of `source` into those LODs of
// `target` that have the same distances and centre. LODs that `target` doesn't have are created.
void dotLodSetCopyInto(dotOctree* octree, dotLodSet* target, const dotLodSet* source,
                       const float matrix[16]);
void dotLodSetMerge(dotOctree* octree, dotLodSet* target, dotLodSet* source);

// dotLodSetGetBox writes the bounding box of the set to `box`, dotLodSetAddBox extends `box` by it.
// Both return -1 if no LOD has a group, else 0.
int dotLodSetGetBox(const dotLodSet* set, float box[6]);
int dotLodSetAddBox(const dotLodSet* set, float box[6]);

void dotLodSetReplaceAppearance(dotLodSet* set, const dappAppearance* old,
                                dappAppearance* appearance);
void dotLodSetSetAppearance(dotLodSet* set, dappAppearance* appearance);
