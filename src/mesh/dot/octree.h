// The mesh of one shape: an octree that owns all positions and vertices, and the LOD sets with the
// primitives between them.
//
//   dotOctree > dotLodSet > dotLod (distances) > dotGroup (appearance, vertex format) > primitives
//
// How to fill it:
//
//   dotOctreeAddLodSet(octree, set = dotLodSetCreate());
//   dotLod* lod = dotLodSetFindOrAddLod(set, 0, kLodNoFarLimit, nullptr);
//   dotGroup* group = dotLodGetGroup(lod, appearance, format);
//   dotVertex* a = dotOctreeInsertVertex(octree, format, pos, normal, ...);
//   dotGroupAddTriangle(octree, group, a, b, c);
//
// Use dotOctreeInsertVertex for positions from outside (host, files): it returns null if one isn't
// finite, where dotOctreeAddVertex ends the process. In all lists the newest element comes first.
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

constexpr int32_t kOctreeLeafSize = 10;  // greatest number of positions in a leaf

// A node is a leaf or, if `count` is -1, an inner node with eight children. Bit 0 of a child's
// index is set if x is above the split point, bit 1 for y, bit 2 for z.
struct dotOctreeNode {
  union {
    dotCoord* coords;         // leaf
    dotOctreeNode* children;  // inner node: an array of eight
  };
  dmAttribute* triangles;  // triangles in this cell, if the triangle index (ray_cast.h) was built
  union {
    float cell[6];   // box of a leaf, set by the triangle index
    float split[3];  // split point of an inner node
  };
  int32_t count;
};

struct dotOctree {
  dotOctreeNode* root;
  dotLodSet* lodSets;
  dotRecentCoords* recent;    // hash table of recently used positions; see octree.cpp
  dotVertexIndex* crowded;    // hash table for positions with many vertices; null until one exists
  dotCoord* looseCoords;      // positions that aren't in the tree (dotOctreeAddLooseVertex)
  dotNeighbourRoom* rooms;    // memory of neighbour records (neighbours.cpp)
  float bbox[6];              // contains every position ever added
  uint32_t coordCount;        // positions in the tree
  uint32_t vertexCount;       // includes vertices at loose positions
  uint32_t droppedLines;      // lines not added because both ends share a position
  uint32_t droppedTriangles;  // triangles not added because two corners share a position
  uint16_t extraHeight;       // added to the allowed height of the tree; see dotOctreeBalance
  uint8_t farFirst;           // loops over the LOD distances run from far to near
  uint8_t neighboursLinked;   // triangles have their neighbours; see triangle.h
  uint8_t neighboursLeft;     // some triangles still have neighbours, but new triangles get none

  // Whether the triangle index for ray casts (ray_cast.h) has been built.
  uint8_t triangleIndexBuilt;
  uint32_t queryStamp;
  int32_t maxDepth;
  int32_t stackDepth;
  dotOctreeNode** nodeStack;
  uint32_t* childStack;
};

dotOctree* dotOctreeCreate();
void dotOctreeDelete(dotOctree* octree);  // and everything in it

void dotOctreeAddLodSet(dotOctree* octree, dotLodSet* set);

// Return the vertex at this position with the same format and data (each component within 0.0001),
// or add a new one. `format` (DOT_VERTEX_...) says which data are used; pointers to other data may
// be null. For a position that isn't finite:
//
//   dotOctreeAddVertex ends the process
//   dotOctreeAddVertexEx sets `bad` to 1 and returns null
//   dotOctreeInsertVertex and dotOctreeAddVertexFull, which do the same, return null
//
// A new position may move the nodes of the tree. So add positions with dotOctreeCellAddCoord while
// you walk through the nodes.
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
                                  const float extra[3]);

// The two steps of dotOctreeInsertVertex. dotOctreeAddCoord finds or adds a position and returns
// null if it isn't finite; dotCoordAddVertex finds or adds a vertex at this position.
dotCoord* dotOctreeAddCoord(dotOctree* octree, const float pos[3]);
dotVertex* dotCoordAddVertex(dotOctree* octree, dotCoord* coord, uint8_t format,
                             const float normal[3], const float colour[4], const float uv[2],
                             const float extra[3]);

// Adds a vertex at a position of its own outside the tree, which no search finds and no box
// includes. This way even a point that isn't finite can be kept.
dotVertex* dotOctreeAddLooseVertex(dotOctree* octree, uint8_t format, const float pos[3],
                                   const float normal[3], const float colour[4], const float uv[2]);

// Merges equal vertices, deletes unused vertices and positions and shrinks the box to the rest.
void dotOctreeCompact(dotOctree* octree);

// dotOctreeReplaceAppearance gives the groups with the appearance `old` another one.
// dotOctreeSetAppearance does so for all groups, except for those with the default appearance
// (lod.h).
void dotOctreeReplaceAppearance(dotOctree* octree, const dappAppearance* old,
                                dappAppearance* appearance);
void dotOctreeSetAppearance(dotOctree* octree, dappAppearance* appearance);

// ---- The tree of positions
dotOctreeNode* dotOctreeNodeCreate();  // an empty leaf
inline int dotOctreeChildIndex(const dotOctreeNode* node, const float pos[3]) {
  return (pos[0] > node->split[0]) | (pos[1] > node->split[1]) << 1 |
         (pos[2] > node->split[2]) << 2;
}
dotOctreeNode* dotOctreeFindLeaf(dotOctreeNode* node, const float pos[3]);
dotCoord* dotOctreeLeafFindCoord(const dotOctreeNode* leaf, const float pos[3]);
void dotOctreeCellAddCoord(dotOctree* octree, dotOctreeNode* leaf, dotCoord* coord);
void dotOctreeOctantBox(float out[6], const dotOctreeNode* node, const float box[6], int octant);
// In spite of its general name, this function only merges the equal vertices of each position below
// the node (dotCoordMergeVertices).
void dotOctreeForEachCoord(dotOctree* octree, dotOctreeNode* node);
void dotOctreeNodeExtendBBox(const dotOctreeNode* node, float box[6]);
void dotOctreeClearCoordMarks(dotOctreeNode* node);
int dotOctreeNodeHeight(const dotOctreeNode* node);  // 0 for a leaf

// Frees a node and all positions below it. The node must come from dotOctreeNodeCreate.
void dotOctreeNodeFree(dotOctree* octree, dotOctreeNode* node);

// Splits a leaf that has more than kOctreeLeafSize positions, and then its children in the same
// way.
void dotOctreeNodeSplit(dotOctreeNode* node);
void dotOctreeNodeCollect(dotOctreeNode* node);  // turns it into a leaf with all positions below it
// Rebuilds the subtree below a node: collects all positions in this node, then splits it again.
void dotOctreeRebuild(dotOctree* octree, dotOctreeNode* node);

// Call this after a position was added `depth` levels below the root. If the tree has become too
// deep there, a part of it is rebuilt, which may free nodes on the path to the position.
void dotOctreeBalance(dotOctree* octree, const float pos[3], int depth);

// Rebuilds the whole tree if it is much higher than necessary. Worth calling before many searches.
void dotOctreeFlatten(dotOctree* octree);

void dotOctreeDropTriangleIndex(dotOctree* octree);

// Make and widen a bounding box: the minimum x, y, z and the maximum x, y, z.
void dotBoxClear(float box[6]);  // makes the box empty
void dotBoxExtend(float box[6], const float pos[3]);

// Deletes the table of recently used positions. Must be called before a position is freed.
void dotOctreeForgetRecent(dotOctree* octree);

// Removes the vertices of a position from octree->crowded, the hash table for positions with many
// vertices. Must be called before such a vertex is freed or changed, and before one is linked to
// the position without dotCoordAddVertex.
void dotOctreeForgetVertices(dotOctree* octree, const dotCoord* coord);

// Registers the libraries "dm" and "dot" with dpgMonitor, which selects their debugging messages.
// Further calls do nothing.
void dotInit();
