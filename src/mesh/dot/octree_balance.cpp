// Keeps the tree of positions shallow.
//
// A leaf is split at the mean of its first positions. Meshes often arrive along curves, where all
// later positions lie on one side of each split, so the tree would become a chain as long as the
// mesh. Therefore, when a position ends up too deep, the lowest subtree on its path that is too
// high for its number of positions is rebuilt: a scapegoat tree (Galperin and Rivest, 1993), at
// logarithmic cost for each position.

#include <algorithm>
#include <bit>
#include <cstddef>
#include <vector>

#include "mesh/dot/octree.h"

namespace {

// Returns the height that a subtree of `count` positions may have: twice the height of a tree that
// halves the positions at every level, plus a constant, so that small subtrees are left alone.
int allowedHeight(const dotOctree* octree, uint32_t count) {
  return 8 + 2 * std::bit_width(count / kOctreeLeafSize) + octree->extraHeight;
}

uint32_t countBelow(const dotOctreeNode* node) {
  if (node->count >= 0) return node->count;
  uint32_t count = 0;
  for (int i = 0; i < 8; i++) count += countBelow(&node->children[i]);
  return count;
}

std::vector<dotOctreeNode*> pathTo(dotOctreeNode* node, const float pos[3]) {
  std::vector<dotOctreeNode*> path = {node};
  while (node->count < 0) path.push_back(node = &node->children[dotOctreeChildIndex(node, pos)]);
  return path;
}

}  // namespace

void dotOctreeBalance(dotOctree* octree, const float pos[3], int depth) {
  if (depth <= allowedHeight(octree, octree->coordCount)) return;

  const std::vector<dotOctreeNode*> path = pathTo(octree->root, pos);
  uint32_t count = path.back()->count;
  for (size_t height = 1; height < path.size(); height++) {
    dotOctreeNode* node = path[path.size() - 1 - height];
    const dotOctreeNode* known = path[path.size() - height];
    for (int i = 0; i < 8; i++) {
      if (&node->children[i] != known) count += countBelow(&node->children[i]);
    }
    if (static_cast<int>(height) <= allowedHeight(octree, count)) continue;

    dotOctreeRebuild(octree, node);
    // Positions whose distances shrink exponentially stay deep even after a rebuild. So allow more
    // height instead of rebuilding for each further position.
    const int rebuilt = static_cast<int>(pathTo(node, pos).size()) - 1;
    if (rebuilt > allowedHeight(octree, count)) octree->extraHeight += 8;
    return;
  }
}

int dotOctreeNodeHeight(const dotOctreeNode* node) {
  int height = 0;
  for (int i = 0; node->count < 0 && i < 8; i++) {
    height = std::max(height, 1 + dotOctreeNodeHeight(&node->children[i]));
  }
  return height;
}

void dotOctreeFlatten(dotOctree* octree) {
  const int wanted = std::bit_width(octree->coordCount / kOctreeLeafSize);
  if (dotOctreeNodeHeight(octree->root) > 4 + wanted) dotOctreeRebuild(octree, octree->root);
}
