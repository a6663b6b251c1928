/*
 * Stores positions in the leaves of a tree whose inner nodes each have eight children around a
 * split point. A leaf keeps a linked list of positions and its length in count; an inner node has
 * the count -1 instead, so this field decides how a node is read. Adding expects the leaf that
 * dotOctreeFindLeaf finds for the position, and splits it once it is too full. Rebuilding gathers
 * a subtree into one leaf and splits that afresh. Positions are only relinked by this, so pointers
 * to them stay valid, but pointers to nodes below the rebuilt one don't.
 */
#include <cstring>

#include "foundation/dpg/pool.h"
#include "geometry/dm/attribute.h"
#include "mesh/dot/octree.h"
#include "mesh/dot/vertex.h"

namespace {

constexpr int32_t kInner = -1;  // the count of an inner node
constexpr int kChildren = 8;

bool isInner(const dotOctreeNode* node) { return node->count == kInner; }

}  // namespace

dotOctreeNode* dotOctreeNodeCreate() { return dpgPoolNew<dotOctreeNode>(); }

dotOctreeNode* dotOctreeFindLeaf(dotOctreeNode* node, const float pos[3]) {
  while (isInner(node)) node = &node->children[dotOctreeChildIndex(node, pos)];
  return node;
}

// Compares bits, not values: 0.0 and -0.0 are different positions. Returns null if the leaf has no
// such position.
dotCoord* dotOctreeLeafFindCoord(const dotOctreeNode* leaf, const float pos[3]) {
  dotCoord* coord = leaf->coords;
  while (coord && memcmp(coord->pos, pos, sizeof coord->pos) != 0) coord = coord->next;
  return coord;
}

namespace {

void push(dotOctreeNode* leaf, dotCoord* coord) {
  coord->next = leaf->coords;
  leaf->coords = coord;
  leaf->count++;
}

// Turns a leaf into an inner node. Does nothing if all positions lie on one side of the split
// point, which happens when they differ only in the last bits; the leaf then grows beyond
// kOctreeLeafSize.
void splitAt(dotOctreeNode* leaf, const float split[3]) {
  dotOctreeNode inner = {};
  memcpy(inner.split, split, sizeof inner.split);
  inner.count = kInner;

  const int first = dotOctreeChildIndex(&inner, leaf->coords->pos);
  const dotCoord* other = leaf->coords;
  while (other && dotOctreeChildIndex(&inner, other->pos) == first) other = other->next;
  if (!other) return;

  // All eight children share one block, which freeChildren must return with the same size. They
  // have to start as empty leaves, since push reads their coords and count.
  inner.children =
      static_cast<dotOctreeNode*>(dpgPoolAlloc(kChildren * dpgPoolWords<dotOctreeNode>(), true));
  for (dotCoord *coord = leaf->coords, *next; coord; coord = next) {
    next = coord->next;
    push(&inner.children[dotOctreeChildIndex(&inner, coord->pos)], coord);
  }
  dmAttributeFree(&leaf->triangles);
  *leaf = inner;
}

}  // namespace

// Doesn't look for an equal position; the caller has to do that first. The leaf may be an inner
// node afterwards.
void dotOctreeCellAddCoord(dotOctree* octree, dotOctreeNode* leaf, dotCoord* coord) {
  dotBoxExtend(octree->bbox, coord->pos);
  octree->coordCount++;
  push(leaf, coord);
  if (leaf->count <= kOctreeLeafSize) return;

  float split[3];
  for (int i = 0; i < 3; i++) {
    float sum = 0;
    // Sums offsets from the new position, whose own offset is 0, though leaf->count includes it.
    // For x = 0, 1, 4 to 81 and a new 100, the sum is 285 - 1000 = -715, and -715 / 11 + 100 = 35.
    for (const dotCoord* c = coord->next; c; c = c->next) sum += c->pos[i] - coord->pos[i];
    split[i] = sum * (1.0f / leaf->count) + coord->pos[i];
  }
  splitAt(leaf, split);
}

void dotOctreeNodeSplit(dotOctreeNode* node) {
  if (isInner(node) || node->count <= kOctreeLeafSize) return;

  double sum[3] = {};
  for (const dotCoord* coord = node->coords; coord; coord = coord->next) {
    for (int i = 0; i < 3; i++) sum[i] += coord->pos[i];
  }
  float split[3];
  for (int i = 0; i < 3; i++) split[i] = static_cast<float>(sum[i] / node->count);

  splitAt(node, split);
  // Positions that can't be separated would recurse forever without this. After a split at least
  // two children have positions, so each has fewer than the node.
  if (!isInner(node)) return;
  for (int i = 0; i < kChildren; i++) dotOctreeNodeSplit(&node->children[i]);
}

namespace {

void freeChildren(dotOctreeNode* node) {
  dpgPoolFree(node->children, kChildren * dpgPoolWords<dotOctreeNode>());
}

void collect(dotOctreeNode* node, dotOctreeNode* leaf) {
  if (isInner(node)) {
    for (int i = 0; i < kChildren; i++) collect(&node->children[i], leaf);
    freeChildren(node);
    return;
  }
  while (dotCoord* coord = node->coords) {
    node->coords = coord->next;
    push(leaf, coord);
  }
  dmAttributeFree(&node->triangles);
}

}  // namespace

void dotOctreeNodeCollect(dotOctreeNode* node) {
  if (!isInner(node)) return;
  // Gathers outside the subtree, because the node's children pointer is needed until their block
  // is freed.
  dotOctreeNode leaf = {};
  collect(node, &leaf);
  *node = leaf;
}

void dotOctreeRebuild(dotOctree* octree, dotOctreeNode* node) {
  // Collecting frees the triangle lists of the leaves, which would leave gaps in the index.
  if (octree->triangleIndexBuilt) dotOctreeDropTriangleIndex(octree);
  dotOctreeNodeCollect(node);
  dotOctreeNodeSplit(node);
}

namespace {

void dropTriangles(dotOctreeNode* node) {
  dmAttributeFree(&node->triangles);
  for (int i = 0; isInner(node) && i < kChildren; i++) dropTriangles(&node->children[i]);
}

}  // namespace

void dotOctreeDropTriangleIndex(dotOctree* octree) {
  dropTriangles(octree->root);
  octree->triangleIndexBuilt = 0;
}

namespace {

void freeContent(dotOctree* octree, dotOctreeNode* node) {
  dmAttributeFree(&node->triangles);
  if (isInner(node)) {
    for (int i = 0; i < kChildren; i++) freeContent(octree, &node->children[i]);
    freeChildren(node);
    return;
  }
  while (dotCoord* coord = node->coords) {
    node->coords = coord->next;
    dotCoordFree(octree, coord);
  }
}

}  // namespace

// Only for a node from dotOctreeNodeCreate: the others lie inside their parent's block.
void dotOctreeNodeFree(dotOctree* octree, dotOctreeNode* node) {
  freeContent(octree, node);
  dpgPoolDelete(node);
}

void dotOctreeForEachCoord(dotOctree* octree, dotOctreeNode* node) {
  if (isInner(node)) {
    for (int i = 0; i < kChildren; i++) dotOctreeForEachCoord(octree, &node->children[i]);
    return;
  }
  for (dotCoord *coord = node->coords, *next; coord; coord = next) {
    next = coord->next;
    dotCoordMergeVertices(octree, coord);
  }
}

void dotOctreeNodeExtendBBox(const dotOctreeNode* node, float box[6]) {
  if (isInner(node)) {
    for (int i = 0; i < kChildren; i++) dotOctreeNodeExtendBBox(&node->children[i], box);
    return;
  }
  for (const dotCoord* coord = node->coords; coord; coord = coord->next) {
    dotBoxExtend(box, coord->pos);
  }
}

void dotOctreeClearCoordMarks(dotOctreeNode* node) {
  if (isInner(node)) {
    for (int i = 0; i < kChildren; i++) dotOctreeClearCoordMarks(&node->children[i]);
    return;
  }
  for (dotCoord* coord = node->coords; coord; coord = coord->next) coord->mark = 0;
}

// A set bit selects the part above the split on its axis. For octant 0b010, a split at x = 35, y =
// -5 and a box with x 0 to 100, y -10 to 0, the result has x 0 to 35, y -5 to 0.
void dotOctreeOctantBox(float out[6], const dotOctreeNode* node, const float box[6], int octant) {
  for (int axis = 0; axis < 3; axis++) {
    const bool upper = octant >> axis & 1;
    const float low = upper ? node->split[axis] : box[axis];
    const float high = upper ? box[3 + axis] : node->split[axis];
    out[axis] = low;
    out[3 + axis] = high;
  }
}
