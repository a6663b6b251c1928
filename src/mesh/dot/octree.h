// The mesh of one shape: an octree that owns all positions and vertices, and the LOD sets on it.
//
//   dotOctree > dotLodSet > dotLod (distances) > dotGroup (appearance, vertex format) > primitives
//
// Fill it so:
//
//   dotOctreeAddLodSet(octree, set = dotLodSetCreate());
//   dotLod* lod = dotLodSetFindOrAddLod(set, 0, kLodNoFarLimit, nullptr);
//   dotGroup* group = dotLodGetGroup(lod, appearance, format);
//   dotVertex* a = dotOctreeInsertVertex(octree, format, pos, normal, ...);
//   dotGroupAddTriangle(octree, group, a, b, c);
//
// Positions from outside (host, files) go through the forms that return null for one that isn't
// finite; dotOctreeAddVertex ends the process. Lists run newest first.
#pragma once

#include <cstdint>

struct dappAppearance;
struct dmAttribute;
struct dotCoord;
struct dotLodSet;
struct dotNeighbourRoom;
struct dotRecentCoords;
struct dotVertex;
class dotVertexIndex;

constexpr int32_t kOctreeLeafSize = 10;  // positions; one more splits the leaf

// A leaf or, with a count of -1, an inner node of eight children. Bit 0 of a child's index is set
// for x above the split point, bit 1 for y, bit 2 for z.
struct dotOctreeNode {
  union {
    dotCoord* coords;         // leaf
    dotOctreeNode* children;  // inner node: an array of eight
  };
  dmAttribute* triangles;  // what the triangle index (ray_cast.h) lists for the cell
  union {
    float cell[6];   // leaf, once the triangle index was built
    float split[3];  // inner node
  };
  int32_t count;
};

struct dotOctree {
  dotOctreeNode* root;
  dotLodSet* lodSets;
  dotRecentCoords* recent;    // positions by hash, for quick finding; see octree.cpp
  dotVertexIndex* crowded;    // vertices of positions that have many; null until there are such
  dotCoord* looseCoords;      // positions outside the tree
  dotNeighbourRoom* rooms;    // memory of neighbour records
  float bbox[6];              // every position ever entered; empty: minimum above maximum
  uint32_t coordCount;        // positions in the tree
  uint32_t vertexCount;       // all vertices
  uint32_t droppedLines;      // refused: both ends on one position
  uint32_t droppedTriangles;  // refused: two corners on one position
  uint16_t extraHeight;       // see dotOctreeBalance
  uint8_t farFirst;           // the walks over LOD distances run from far to near
  uint8_t neighboursLinked;   // see triangle.h
  uint8_t neighboursLeft;     // older triangles have some, new ones get none

  // Triangle index
  uint8_t triangleIndexBuilt;
  uint32_t queryStamp;
  int32_t maxDepth;
  int32_t stackDepth;
  dotOctreeNode** nodeStack;
  uint32_t* childStack;
};

dotOctree* dotOctreeCreate();
void dotOctreeDelete(dotOctree* octree);  // with everything in it

void dotOctreeAddLodSet(dotOctree* octree, dotLodSet* set);

// Find or add a vertex. One that exists with the same format and data (each component within
// 0.0001) is returned. `format` (DOT_VERTEX_...) says which data count; the others may be null.
//
//   dotOctreeAddVertex     ends the process for a position that isn't finite
//   dotOctreeAddVertexEx   sets `bad` to 1 and returns null
//   dotOctreeInsertVertex  returns null; the only one that takes the extra triple
//
// A new position may move the nodes of the tree: while walking them, enter positions with
// dotOctreeCellAddCoord.
dotVertex* dotOctreeAddVertex(dotOctree* octree, uint8_t format, const float pos[3],
                              const float normal[3], const float colour[4], const float uv[2]);
dotVertex* dotOctreeAddVertexEx(dotOctree* octree, uint8_t format, const float pos[3],
                                const float normal[3], const float colour[4], const float uv[2],
                                uint32_t* bad);
dotVertex* dotOctreeInsertVertex(dotOctree* octree, uint8_t format, const float pos[3],
                                 const float normal[3], const float colour[4], const float uv[2],
                                 const float extra[3]);
dotVertex* dotOctreeAddVertexFull(dotOctree* octree, uint8_t format, const float pos[3],
                                  const float normal[3], const float colour[4], const float uv[2],
                                  const float extra[3]);  // as dotOctreeInsertVertex

// The two steps of finding or adding: the position (null when it isn't finite), then the vertex on
// it.
dotCoord* dotOctreeAddCoord(dotOctree* octree, const float pos[3]);
dotVertex* dotCoordAddVertex(dotOctree* octree, dotCoord* coord, uint8_t format,
                             const float normal[3], const float colour[4], const float uv[2],
                             const float extra[3]);

// A vertex on a position of its own, found by no search and measured by no box: keeps points that
// aren't finite.
dotVertex* dotOctreeAddLooseVertex(dotOctree* octree, uint8_t format, const float pos[3],
                                   const float normal[3], const float colour[4], const float uv[2]);

// Joins vertices that are alike, drops unused vertices and positions and shrinks the box.
void dotOctreeCompact(dotOctree* octree);

// On every group. The second form spares the groups of the default appearance (lod.h).
void dotOctreeReplaceAppearance(dotOctree* octree, const dappAppearance* old,
                                dappAppearance* appearance);
void dotOctreeSetAppearance(dotOctree* octree, dappAppearance* appearance);

// The tree of positions.
dotOctreeNode* dotOctreeNodeCreate();  // an empty leaf
inline int dotOctreeChildIndex(const dotOctreeNode* node, const float pos[3]) {
  return (pos[0] > node->split[0]) | (pos[1] > node->split[1]) << 1 |
         (pos[2] > node->split[2]) << 2;
}
dotOctreeNode* dotOctreeFindLeaf(dotOctreeNode* node, const float pos[3]);
dotCoord* dotOctreeLeafFindCoord(const dotOctreeNode* leaf, const float pos[3]);
void dotOctreeCellAddCoord(dotOctree* octree, dotOctreeNode* leaf, dotCoord* coord);
void dotOctreeOctantBox(float out[6], const dotOctreeNode* node, const float box[6], int octant);
void dotOctreeForEachCoord(dotOctree* octree, dotOctreeNode* node);  // dotCoordMergeVertices
void dotOctreeNodeExtendBBox(const dotOctreeNode* node, float box[6]);
void dotOctreeClearCoordMarks(dotOctreeNode* node);
int dotOctreeNodeHeight(const dotOctreeNode* node);  // 0 for a leaf

// With all positions below. Only for a node that dotOctreeNodeCreate made.
void dotOctreeNodeFree(dotOctree* octree, dotOctreeNode* node);

// Splits a leaf of more than ten positions, and its children again where needed.
void dotOctreeNodeSplit(dotOctreeNode* node);
void dotOctreeNodeCollect(dotOctreeNode* node);  // makes it a leaf that holds all positions below
void dotOctreeRebuild(dotOctree* octree, dotOctreeNode* node);  // collects, then splits

// After a position was entered `depth` levels below the root: splits a part of the tree afresh when
// it has become too deep. Nodes on the way to the position may be gone then.
void dotOctreeBalance(dotOctree* octree, const float pos[3], int depth);

// Splits the whole tree afresh when it is much higher than it need be: for those who will search a
// lot.
void dotOctreeFlatten(dotOctree* octree);

void dotOctreeDropTriangleIndex(dotOctree* octree);

// Boxes are the minimum x, y, z and the maximum x, y, z.
void dotBoxClear(float box[6]);  // empty
void dotBoxExtend(float box[6], const float pos[3]);

// Must be called before a position is freed.
void dotOctreeForgetRecent(dotOctree* octree);

// Must be called before a vertex of the position is freed, changed or linked by hand.
void dotOctreeForgetVertices(dotOctree* octree, const dotCoord* coord);

// Registers the libraries "dm" and "dot" once.
void dotInit();
