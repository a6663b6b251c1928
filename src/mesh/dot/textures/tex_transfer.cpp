// Transfers texture coordinates to a new tessellation, from the nearest triangles of the old one.
#include <algorithm>
#include <cassert>
#include <limits>
#include <unordered_map>
#include <vector>

#include "foundation/dpg/error.h"
#include "mesh/dot/octree.h"
#include "mesh/dot/stages/coord_edit.h"
#include "mesh/dot/stages/stage.h"
#include "mesh/dot/textures/tex_coords.h"

namespace {

// Squared distance from a point to the segment from a to b. The foot of the perpendicular is
// clamped to the ends: for a = (0, 0, 0), b = (4, 0, 0) and p = (6, 3, 0), t is 24 / 16 = 1.5,
// becomes 1, and the result is 4 + 9 = 13. If a and b coincide, t is 0 and the distance to a is
// returned.
double squaredDistance(const dmdVector& p, const dmdVector& a, const dmdVector& b) {
  const dmdVector along = b - a;
  const double square = squaredLength(along);
  const double t = square > 0 ? std::clamp(dot(p - a, along) / square, 0.0, 1.0) : 0;
  return squaredLength(p - a - t * along);
}

// Squared distance from a point to a triangle, including its inside. If the point lies over the
// triangle, the height above its plane counts, otherwise the nearest of the three sides.
double squaredDistance(const dmdVector& p, const dotTriangle* triangle) {
  dmdVector corners[3];
  for (int i = 0; i < 3; i++) corners[i] = dotCoordPosition(triangle->corners[i]->coord);
  const auto& [a, b, c] = corners;
  const dmdVector normal = cross(b - a, c - a);
  const bool isOver = dot(cross(b - a, p - a), normal) >= 0 &&
                      dot(cross(c - b, p - b), normal) >= 0 &&
                      dot(cross(a - c, p - c), normal) >= 0;
  // A triangle without area passes all three tests with 0 >= 0, so the length is checked before it
  // becomes a divisor.
  if (isOver && squaredLength(normal) > 0) {
    // This is the height times the length of the normal, so its square is divided by the squared
    // length. For the corners (0, 0, 0), (2, 0, 0), (0, 2, 0) and p = (0.5, 0.5, 3) that is 12 *
    // 12 / 16 = 9.
    const double height = dot(p - a, normal);
    return height * height / squaredLength(normal);
  }
  return std::min({squaredDistance(p, a, b), squaredDistance(p, b, c), squaredDistance(p, c, a)});
}

struct Box {
  double low[3], high[3];
};

// The triangles of a group that have texture coordinates, in a balanced tree of boxes. Node i has
// the children 2i and 2i + 1, each with half of its triangles.
class TriangleTree {
 public:
  explicit TriangleTree(const dotGroup* group) {
    for (const dotTriangle* t = group->triangles; t; t = t->next) {
      const float* normal = dotTriangleNormal(t);
      // Triangles without a normal, or with a corner that lacks texture coordinates, can't serve
      // as a source.
      const bool hasArea = normal[0] != 0 || normal[1] != 0 || normal[2] != 0;
      const bool isTextured = std::all_of(t->corners, t->corners + 3, [](const dotVertex* corner) {
        return corner->format & DOT_VERTEX_UV;
      });
      if (hasArea && isTextured) triangles_.push_back(t);
    }
    // The number of leaves is the smallest power of two that leaves at most four triangles in
    // each. Ten triangles need four leaves, nodes 4 to 7, which hold 2, 3, 2 and 3 of them.
    // Element 0 of `boxes_` stays unused, as the root is node 1.
    size_t leaves = 1;
    while (leaves * kLeafSize < triangles_.size()) leaves *= 2;
    boxes_.resize(2 * leaves);
    if (!triangles_.empty()) build(1, 0, triangles_.size());
  }

  // Returns null if the tree is empty.
  const dotTriangle* findNearest(const dotCoord* coord) const {
    Search search = {coord};
    if (!triangles_.empty()) find(1, 0, triangles_.size(), &search);
    return search.nearest;
  }

 private:
  static constexpr size_t kLeafSize = 4;
  struct Search {
    const dotCoord* coord;
    const dotTriangle* nearest = nullptr;
    // Starts at infinity so that the first triangle examined is accepted.
    double square = std::numeric_limits<double>::infinity();
  };

  bool isLeaf(size_t node) const { return 2 * node >= boxes_.size(); }

  // Three times the centre of the triangle along an axis; the factor doesn't affect the order.
  static double middle(const dotTriangle* t, int axis) {
    return double{t->corners[0]->coord->pos[axis]} + t->corners[1]->coord->pos[axis] +
           t->corners[2]->coord->pos[axis];
  }

  // Computes the box of a node, then splits its triangles at the middle of its longest axis's
  // order. The range must not be empty, since its first triangle starts the box. Nodes don't store
  // their ranges, so `find` has to halve them exactly as is done here.
  void build(size_t node, size_t begin, size_t end) {
    Box& box = boxes_[node];
    int longest = 0;
    for (int axis = 0; axis < 3; axis++) {
      box.low[axis] = box.high[axis] = triangles_[begin]->corners[0]->coord->pos[axis];
      for (size_t i = begin; i < end; i++) {
        for (const dotVertex* corner : triangles_[i]->corners) {
          box.low[axis] = std::min<double>(box.low[axis], corner->coord->pos[axis]);
          box.high[axis] = std::max<double>(box.high[axis], corner->coord->pos[axis]);
        }
      }
      if (box.high[axis] - box.low[axis] > box.high[longest] - box.low[longest]) longest = axis;
    }
    if (isLeaf(node)) return;
    const size_t half = (begin + end) / 2;
    // Partial sorting suffices: only which half a triangle belongs to matters. It moves triangles
    // within this node's range alone, so finished siblings stay valid.
    std::nth_element(triangles_.begin() + begin, triangles_.begin() + half,
                     triangles_.begin() + end, [=](const dotTriangle* a, const dotTriangle* b) {
                       return middle(a, longest) < middle(b, longest);
                     });
    build(2 * node, begin, half);
    build(2 * node + 1, half, end);
  }

  // Squared distance to a node's box, 0 inside it. No triangle of the node can be nearer, which
  // lets `find` skip whole nodes. For a box from 0 to 2 on each axis, the point (5, 1, -1) gives 9
  // + 0 + 1 = 10.
  double squaredDistanceTo(size_t node, const dotCoord* coord) const {
    double sum = 0;
    for (int axis = 0; axis < 3; axis++) {
      const double at = coord->pos[axis];
      const double outside =
          std::max({boxes_[node].low[axis] - at, at - boxes_[node].high[axis], 0.0});
      sum += outside * outside;
    }
    return sum;
  }

  void find(size_t node, size_t begin, size_t end, Search* search) const {
    if (squaredDistanceTo(node, search->coord) >= search->square) return;
    if (isLeaf(node)) {
      for (size_t i = begin; i < end; i++) {
        const double square = squaredDistance(dotCoordPosition(search->coord), triangles_[i]);
        // At equal distance the triangle found first is kept.
        if (square >= search->square) continue;
        search->square = square;
        search->nearest = triangles_[i];
      }
      return;
    }
    const size_t half = (begin + end) / 2, left = 2 * node, right = left + 1;
    // Visiting the nearer child first lowers the best distance early, so the other child is more
    // often skipped.
    const bool leftFirst =
        squaredDistanceTo(left, search->coord) <= squaredDistanceTo(right, search->coord);
    if (leftFirst) find(left, begin, half, search);
    find(right, half, end, search);
    if (!leftFirst) find(left, begin, half, search);
  }

  std::vector<const dotTriangle*> triangles_;
  std::vector<Box> boxes_;
};

// Returns a vertex like the given one, but with the texture coordinates of the nearest triangle in
// `source`. Returns `vertex` itself if there is no such triangle.
dotVertex* addTextured(dotOctree* octree, const TriangleTree& source, dotVertex* vertex) {
  const dotTriangle* nearest = source.findNearest(vertex->coord);
  if (!nearest) {
    dpgWarning(1, "Failed to interpolate texture coods\n");
    return vertex;
  }
  // The interpolated normal and colour are dropped; the new vertex keeps those of the old one and
  // takes only u and v.
  float normal[3], colour[4], uv[2];
  if (!dotVertexInterpolate(nearest->corners[0], nearest->corners[1], nearest->corners[2],
                            vertex->coord->pos, normal, colour, uv)) {
    dpgWarning(1, "Failed to interpolate vertex!.. \n");
    return vertex;
  }
  return dotCoordAddVertex(octree, vertex->coord, vertex->format | DOT_VERTEX_UV, vertex->normal,
                           vertex->colour, uv, vertex->extra);
}

// Whether a group may belong to the octree. Also returns true if the group is in no LOD set, since
// its octree is unknown then.
[[maybe_unused]] bool mayBelongTo(const dotOctree* octree, const dotGroup* group) {
  const dotLodSet* set = group->lod ? group->lod->set : nullptr;
  return !set || !set->octree || set->octree == octree;
}

}  // namespace

void dotGroupTransferTexCoords(dotOctree* octree, const dotGroup* source, dotGroup* target) {
  if (!source || !target) return;
  assert(mayBelongTo(octree, source) && mayBelongTo(octree, target));
  const TriangleTree tree(source);
  // Maps each old corner to its replacement, so that triangles which shared a vertex share the new
  // one too, and the search runs once per vertex. A corner that maps to itself had no usable
  // source and stays as it is.
  std::unordered_map<dotVertex*, dotVertex*> textured;
  dotGroupClearRecords(target, DOT_RECORDS_TRIANGLES);
  for (dotTriangle* triangle = target->triangles; triangle; triangle = triangle->next) {
    for (dotVertex* corner : triangle->corners) {
      // Coordinates that already exist are kept.
      if (corner->format & DOT_VERTEX_UV) continue;
      const auto [entry, isNew] = textured.try_emplace(corner);
      if (isNew) entry->second = addTextured(octree, tree, corner);
      if (entry->second == corner) continue;
      dotTriangleReplaceCoord(triangle, corner, entry->second, nullptr);
      // Set only after a replacement, so a transfer that finds nothing leaves the group's kind
      // unchanged.
      target->kind |= DOT_VERTEX_UV;
    }
  }
}

int dotGroupFindNearTriangle(const dotOctree* octree, const float pos[3], const dotGroup* group,
                             dotTriangle** triangle) {
  // Searches only the octree leaf that `pos` falls into, so a nearer corner in a neighbouring leaf
  // is not seen. Returns 1 and sets `triangle` if a coordinate there is used by the group;
  // otherwise returns 0 and leaves `triangle` as it was.
  const dmdVector place = {pos[0], pos[1], pos[2]};
  double square = std::numeric_limits<double>::infinity();
  for (const dotCoord* coord = dotOctreeFindLeaf(octree->root, pos)->coords; coord;
       coord = coord->next) {
    const double found = squaredLength(dotCoordPosition(coord) - place);
    if (found >= square) continue;
    for (dotTriangle* t : dotTrianglesAt(coord, kLodEvery)) {
      if (t->group != group) continue;
      *triangle = t;
      // Lowered only once a triangle of the group is found. A coordinate at distance 1 that only
      // other groups use thus doesn't hide one at distance 2 that this group uses.
      square = found;
      break;
    }
  }
  return square < std::numeric_limits<double>::infinity();
}

// Goes through the whole group and compares distances to corners, not to surfaces: a large
// triangle right under `pos` with corners 5 away loses to one with a corner 2 away. Among
// triangles that share the nearest corner, the first in the list wins. Returns null for an empty
// group.
dotTriangle* dotGroupNearestTriangle(const dotGroup* group, const float pos[3]) {
  const dmdVector place = {pos[0], pos[1], pos[2]};
  dotTriangle* nearest = nullptr;
  double square = std::numeric_limits<double>::infinity();
  for (dotTriangle* triangle = group->triangles; triangle; triangle = triangle->next) {
    for (const dotVertex* corner : triangle->corners) {
      const double found = squaredLength(dotCoordPosition(corner->coord) - place);
      if (found >= square) continue;
      square = found;
      nearest = triangle;
    }
  }
  return nearest;
}
