#include "mesh/dot/ray_cast.h"

#include <algorithm>
#include <cassert>
#include <cmath>
#include <limits>
#include <vector>

#include "foundation/dpg/memory.h"
#include "mesh/dot/octree.h"
#include "mesh/dot/stages/stage.h"

namespace {

constexpr uint32_t kNoChild = ~0u;  // value of childStack at the leaf, the end of the path

double component(const dmdVector& v, int axis) { return axis == 0 ? v.x : axis == 1 ? v.y : v.z; }

dmdVector toVector(const float v[3]) { return {v[0], v[1], v[2]}; }

// Computes the box (`cell`) that each leaf below the node covers. `box` is that of the node.
// Returns the number of levels of the tree from the node down to the deepest leaf.
int32_t setCells(dotOctreeNode* node, const float box[6]) {
  if (node->count >= 0) {
    std::copy_n(box, 6, node->cell);
    return 1;
  }
  int32_t depth = 0;
  for (int i = 0; i < 8; i++) {
    float octant[6];
    dotOctreeOctantBox(octant, node, box, i);
    depth = std::max(depth, setCells(&node->children[i], octant));
  }
  return depth + 1;
}

// Builds the index for ray casts: enters each triangle in the cells of the octree that it overlaps.
// A triangle that crosses very many leaves, such as a long rib, is entered in larger cells above
// them instead.
class Indexer {
 public:
  explicit Indexer(dotOctree* octree) : octree_(octree) {}

  void enter(dotTriangle* triangle) {
    cells_.clear();
    addCell(triangle, octree_->root, octree_->bbox);
    size_t listed = 0;
    for (size_t i = 0; i < cells_.size(); i++) {
      const Cell cell = cells_[i];
      const size_t found = listed + cells_.size() - i;
      if (cell.node->count >= 0 || found > kMostCells) {
        dmAttributeAdd(&cell.node->triangles, DOT_REF_TRIANGLE, triangle);
        listed++;
      } else {
        addChildren(triangle, cell);
      }
    }
  }

 private:
  static constexpr size_t kMostCells = 64;
  struct Cell {
    dotOctreeNode* node;
    float box[6];
  };

  void addCell(const dotTriangle* triangle, dotOctreeNode* node, const float box[6]) {
    if (!dotTriangleOverlapsBox(triangle, box)) return;
    cells_.push_back({node, {}});
    std::copy_n(box, 6, cells_.back().box);
  }

  // Adds the children of a cell that the triangle may overlap. Leaves out those that it can't reach
  // because all its corners lie on the other side of the split point.
  void addChildren(const dotTriangle* triangle, const Cell& cell) {
    int all = 7, any = 0;
    for (const dotVertex* corner : triangle->corners) {
      const int octant = dotOctreeChildIndex(cell.node, corner->coord->pos);
      all &= octant;
      any |= octant;
    }
    for (int i = 0; i < 8; i++) {
      if ((i & ~any) || (all & ~i)) continue;
      float octant[6];
      dotOctreeOctantBox(octant, cell.node, cell.box, i);
      addCell(triangle, &cell.node->children[i], octant);
    }
  }

  dotOctree* octree_;
  std::vector<Cell> cells_;
};

// Follows a ray from leaf to leaf. Leaves at the border of the tree count as unbounded on their
// outer side.
class Ray {
 public:
  Ray(dotOctree* octree, const float origin[3], const float direction[3])
      : octree_(octree), origin_(toVector(origin)), direction_(toVector(direction)) {
    leaf_ = dotOctreeLocateLeaf(octree, origin);
    findExit();
  }

  double exit() const { return exit_; }  // distance at which the ray leaves the current leaf

  // Calls `visit` for the triangles of the current leaf and of those larger cells around it that
  // the ray has just entered.
  template <class Visit>
  void forEachNewTriangle(Visit visit) const {
    for (int32_t level = firstNew_; level <= octree_->stackDepth; level++) {
      const dmAttribute* entry = octree_->nodeStack[level]->triangles;
      for (; entry; entry = entry->next) visit(static_cast<dotTriangle*>(entry->value));
    }
  }

  // Moves on to the next leaf along the ray. Returns false if the ray leaves the tree.
  bool goToNextLeaf() {
    if (axis_ < 0) return false;
    const uint32_t bit = 1u << axis_;
    const bool up = component(direction_, axis_) > 0;
    int32_t level = octree_->stackDepth - 1;
    while (level >= 0 && (octree_->childStack[level] & bit) == (up ? bit : 0)) level--;
    if (level < 0) return false;

    const dmdVector at = origin_ + exit_ * direction_;
    double place[3] = {at.x, at.y, at.z};
    place[axis_] = leaf_->cell[up ? 3 + axis_ : axis_];
    uint32_t child = octree_->childStack[level] ^ bit;
    firstNew_ = level + 1;
    while (true) {
      octree_->childStack[level] = child;
      dotOctreeNode* node = &octree_->nodeStack[level]->children[child];
      octree_->nodeStack[++level] = node;
      if (node->count >= 0) break;
      child = 0;
      for (int i = 0; i < 3; i++) child |= (place[i] > node->split[i]) << i;
    }
    octree_->childStack[level] = kNoChild;
    octree_->stackDepth = level;
    leaf_ = octree_->nodeStack[level];
    findExit();
    return true;
  }

 private:
  void findExit() {
    axis_ = -1;
    exit_ = std::numeric_limits<double>::infinity();
    for (int i = 2; i >= 0; i--) {
      const double along = component(direction_, i);
      if (along == 0) continue;
      const double t = (leaf_->cell[along > 0 ? 3 + i : i] - component(origin_, i)) / along;
      if (axis_ >= 0 && t >= exit_) continue;
      exit_ = t;
      axis_ = i;
    }
  }

  dotOctree* octree_;
  dmdVector origin_;
  dmdVector direction_;
  const dotOctreeNode* leaf_;
  int32_t firstNew_ = 0;  // first level of nodeStack whose cell the ray has just entered
  int axis_;  // axis of the face through which the ray leaves the leaf; -1 if `direction` is zero
  double exit_;
};

int intersect(const dotTriangle* triangle, const dmdVector& origin, const dmdVector& direction,
              double* t) {
  constexpr double kParallel = 8.881784e-16;  // 2^-50, four times the rounding error of a double
  // Tolerance at the edges of a triangle, relative to its size, so that no ray slips through
  // between two neighbours.
  constexpr double kEdge = 1e-12;
  const dmdVector a = dotCoordPosition(triangle->corners[0]->coord);
  const dmdVector ab = dotCoordPosition(triangle->corners[1]->coord) - a;
  const dmdVector ac = dotCoordPosition(triangle->corners[2]->coord) - a;
  const dmdVector p = cross(direction, ac);
  const double determinant = dot(ab, p);
  const double size = length(direction) * length(ab) * length(ac);
  if (!(std::fabs(determinant) > kParallel * size)) return 0;
  const dmdVector fromA = origin - a;
  const double u = dot(fromA, p) / determinant;
  const dmdVector q = cross(fromA, ab);
  const double v = dot(direction, q) / determinant;
  if (u < -kEdge || v < -kEdge || u + v > 1 + kEdge) return 0;
  *t = dot(ac, q) / determinant;
  return determinant > 0 ? 1 : 2;
}

void storePoint(float point[3], const dmdVector& origin, const dmdVector& direction, double t) {
  const dmdVector at = origin + t * direction;
  point[0] = static_cast<float>(at.x);
  point[1] = static_cast<float>(at.y);
  point[2] = static_cast<float>(at.z);
}

}  // namespace

// Returns 0 if it finds an axis that separates the triangle from the box, else 1: they are disjoint
// exactly if there is such an axis. It is enough to try the axes of the box, the normal of the
// triangle and the cross products of a triangle edge with a box axis.
int dotTriangleOverlapsBox(const dotTriangle* triangle, const float box[6]) {
  const dmdVector low = toVector(box), high = toVector(box + 3);
  const dmdVector centre = 0.5 * (low + high), half = 0.5 * (high - low);
  dmdVector corners[3];
  for (int i = 0; i < 3; i++) {
    corners[i] = dotCoordPosition(triangle->corners[i]->coord) - centre;
  }
  const auto isApartAlong = [&](const dmdVector& axis) {
    const double reach =
        std::fabs(axis.x) * half.x + std::fabs(axis.y) * half.y + std::fabs(axis.z) * half.z;
    const auto [least, greatest] =
        std::minmax({dot(corners[0], axis), dot(corners[1], axis), dot(corners[2], axis)});
    const double rounding = 1e-12 * (reach + std::fabs(least) + std::fabs(greatest));
    return least > reach + rounding || greatest < -reach - rounding;
  };
  const dmdVector axes[3] = {{1, 0, 0}, {0, 1, 0}, {0, 0, 1}};
  for (const dmdVector& axis : axes) {
    if (isApartAlong(axis)) return 0;
  }
  if (isApartAlong(cross(corners[1] - corners[0], corners[2] - corners[0]))) return 0;
  for (int i = 0; i < 3; i++) {
    for (const dmdVector& axis : axes) {
      if (isApartAlong(cross(corners[(i + 1) % 3] - corners[i], axis))) return 0;
    }
  }
  return 1;
}

void dotOctreeIndexTriangles(dotOctree* octree, float distance) {
  Indexer indexer(octree);
  dotForEachGroup(octree, distance, [&](const dotGroup* group) {
    for (dotTriangle* triangle = group->triangles; triangle; triangle = triangle->next) {
      triangle->mark = 0;
      indexer.enter(triangle);
    }
  });
  octree->triangleIndexBuilt = 1;
}

void dotOctreeBuildTriangleIndex(dotOctree* octree, float distance) {
  if (octree->triangleIndexBuilt) dotOctreeDropTriangleIndex(octree);
  octree->maxDepth = setCells(octree->root, octree->bbox);
  dotOctreeIndexTriangles(octree, distance);
  const size_t depth = octree->maxDepth;
  octree->nodeStack = static_cast<dotOctreeNode**>(
      dpgRealloc(octree->nodeStack, depth * sizeof *octree->nodeStack));
  octree->childStack =
      static_cast<uint32_t*>(dpgRealloc(octree->childStack, depth * sizeof *octree->childStack));
  octree->stackDepth = 0;
  octree->queryStamp = 1;
}

dotOctreeNode* dotOctreeLocateLeaf(dotOctree* octree, const float point[3]) {
  dotOctreeNode* node = octree->root;
  int32_t level = 0;
  for (; node->count < 0; level++) {
    octree->nodeStack[level] = node;
    octree->childStack[level] = dotOctreeChildIndex(node, point);
    node = &node->children[octree->childStack[level]];
  }
  octree->nodeStack[level] = node;
  octree->childStack[level] = kNoChild;
  octree->stackDepth = level;
  return node;
}

int dotRayTriangleIntersect(const dotTriangle* triangle, const float origin[3],
                            const float direction[3], float* t, float point[3]) {
  const dmdVector from = toVector(origin), along = toVector(direction);
  double at;
  const int side = intersect(triangle, from, along, &at);
  if (side == 0) return 0;
  if (t) *t = static_cast<float>(at);
  if (point) storePoint(point, from, along, at);
  return side;
}

dotTriangle* dotOctreeRayCast(dotOctree* octree, const float origin[3], const float direction[3],
                              float* t, float point[3]) {
  const dmdVector from = toVector(origin), along = toVector(direction);
  assert(octree->triangleIndexBuilt);
  double best = t && *t >= 0 ? *t : std::numeric_limits<double>::infinity();
  dotTriangle* hit = nullptr;
  Ray ray(octree, origin, direction);
  do {
    ray.forEachNewTriangle([&](dotTriangle* triangle) {
      if (triangle->mark == octree->queryStamp) return;
      triangle->mark = octree->queryStamp;
      double at;
      if (!intersect(triangle, from, along, &at) || at < 0 || at >= best) return;
      best = at;
      hit = triangle;
    });
  } while (best > ray.exit() && ray.goToNextLeaf());
  octree->queryStamp++;
  if (!hit) return nullptr;
  if (t) *t = static_cast<float>(best);
  if (point) storePoint(point, from, along, best);
  return hit;
}
