// Levels of detail and the sets they stand in: one set for each face, curve, markup or body.
#pragma once

#include <cstdint>

struct dappAppearance;
struct dotGroup;
struct dotLodSet;
struct dotOctree;

// Distances with a meaning of their own.
constexpr float kLodEvery = -2;  // wherever an operation takes a distance: all LODs
constexpr float kLodNone = -3;   // end of a walk over the distances
constexpr float kLodNoFarLimit = -1;

struct dotLod {
  dotLod* next;
  dotLodSet* set;   // null while unlinked
  float nearDist;   // the level shows from here; 0 for full detail
  float farDist;    // to here, or kLodNoFarLimit
  float centre[3];  // distances count from it, with `hasCentre`
  dotGroup* groups;
  uint8_t lodType;  // in a markup: 0 leaders, 1 text, 2 arrows
  uint8_t hasCentre;
};

struct dotLodSet {
  dotLodSet* prev;  // in the octree's list
  dotLodSet* next;
  dotOctree* octree;  // null while unlinked
  dotLod* lods;       // in the order of appending
};

// The appearance of everything that has none of its own. dotLodSetSetAppearance spares its groups.
// Owned and set by the appearance library; null until then.
extern dappAppearance* dotDefaultAppearance;

dotLod* dotLodCreate();  // no far limit
void dotLodDelete(dotLod* lod);
void dotLodUnlink(dotLod* lod);
void dotLodAddGroup(dotLod* lod, dotGroup* group);

// The group with this appearance and vertex format; made when missing.
dotGroup* dotLodGetGroup(dotLod* lod, dappAppearance* appearance, uint8_t kind);

// `matrix` may be null. The copy is in no set.
dotLod* dotLodCopy(dotOctree* octree, const dotLod* lod, const float matrix[16]);
void dotLodCopyGroups(dotOctree* octree, dotLod* target, const dotLod* source,
                      const float matrix[16]);
void dotLodMerge(dotOctree* octree, dotLod* target, dotLod* source);  // deletes the source

int dotLodGetBBox(const dotLod* lod, float box[6]);     // -1 without a group, else 0
int dotLodExtendBBox(const dotLod* lod, float box[6]);  // the same

void dotLodClearTriangleMarks(dotLod* lod);
void dotLodSetTriangleMarks(dotLod* lod, uint32_t value);
void dotLodClearLineMarks(dotLod* lod);

dotLodSet* dotLodSetCreate();
void dotLodSetDelete(dotLodSet* set);
void dotLodSetUnlink(dotLodSet* set);  // from its octree
void dotLodSetAddLod(dotLodSet* set, dotLod* lod);

// `centre` may be null. Made when missing.
dotLod* dotLodSetFindOrAddLod(dotLodSet* set, float nearDist, float farDist, const float centre[3]);

// A copy in `octree`; `matrix` may be null.
dotLodSet* dotLodSetCopy(dotOctree* octree, const dotLodSet* set, const float matrix[16]);

// Into the LODs of the same distances and centre. The merge empties the source.
void dotLodSetCopyInto(dotOctree* octree, dotLodSet* target, const dotLodSet* source,
                       const float matrix[16]);
void dotLodSetMerge(dotOctree* octree, dotLodSet* target, dotLodSet* source);

int dotLodSetGetBox(const dotLodSet* set, float box[6]);  // -1 without any group, else 0
int dotLodSetAddBox(const dotLodSet* set, float box[6]);  // the same

void dotLodSetReplaceAppearance(dotLodSet* set, const dappAppearance* old,
                                dappAppearance* appearance);
void dotLodSetSetAppearance(dotLodSet* set, dappAppearance* appearance);
