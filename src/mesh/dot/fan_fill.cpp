// Closing the holes that a removed position leaves.
//
// The plane through the outer vertices can be near while the new triangles are not: over a saddle
// they form a ridge where there was a valley. So the new surface is compared with the old one.

#include <algorithm>
#include <cstdlib>

#include "foundation/dpg/pool.h"
#include "mesh/dot/decimate.h"
#include "mesh/dot/fan.h"
#include "mesh/dot/polygon.h"
#include "mesh/dot/stage.h"

namespace {

constexpr uint32_t kNew = 2;  // the mark of triangles under examination

// The old and the new surface over the plane of a fan. Their distance along its normal is linear
// between the places where an old edge, from the removed position outward, crosses a new one. So it
// is greatest at such a place or at the position.
class Comparison {
 public:
  explicit Comparison(const dotFan* fan)
      : fan_(fan), normal_(fan->normal), centre_(dotCoordPosition(fan->centre->coord)) {}

  bool isWithinTolerance(const dotTriangle* begin, const dotTriangle* end) const {
    if (isFlat()) return true;
    if (fan_->polyCount > kLargest) return false;
    for (int32_t i = 0; i < fan_->polyCount; i++) fan_->polygon[i]->degree = i;
    for (const dotTriangle* t = begin; t != end; t = t->stripNext) {
      if (!isNearCentre(t)) return false;
      for (int i = 0; i < 3; i++) {
        if (!isNearOldEdges(t->corners[i]->degree, t->corners[(i + 1) % 3]->degree)) return false;
      }
    }
    return true;
  }

 private:
  static constexpr int32_t kLargest = 256;  // the comparison takes the square of the corners

  dmdVector at(const dotVertex* vertex) const { return dotCoordPosition(vertex->coord) - centre_; }
  double height(const dmdVector& p) const { return dot(p, normal_); }
  double turn(const dmdVector& a, const dmdVector& b) const { return dot(cross(a, b), normal_); }

  static bool isAllowed(double oldAboveNew) {
    const double tolerance = oldAboveNew > 0 ? dotDecimate.above : dotDecimate.below;
    return tolerance < 0 || std::abs(oldAboveNew) <= tolerance;
  }

  // No two surfaces over these vertices can be too far apart.
  bool isFlat() const {
    double low = 0, high = 0;
    for (int32_t i = 0; i < fan_->polyCount; i++) {
      const double h = height(at(fan_->polygon[i]));
      low = std::min(low, h);
      high = std::max(high, h);
    }
    return isAllowed(high - low) && isAllowed(low - high);
  }

  bool isNearCentre(const dotTriangle* triangle) const {
    dmdVector p[3];
    for (int i = 0; i < 3; i++) p[i] = at(triangle->corners[i]);
    double area = 0, sum = 0;
    for (int i = 0; i < 3; i++) {
      const double part = turn(p[(i + 1) % 3], p[(i + 2) % 3]);
      if (part < 0) return true;  // the centre isn't over this triangle
      area += part;
      sum += part * height(p[i]);
    }
    return !(area > 0) || isAllowed(-sum / area);
  }

  bool isNearOldEdges(int32_t from, int32_t to) const {
    if (from > to || to - from < 2) return true;  // on the polygon, or seen from the other side
    const dmdVector a = at(fan_->polygon[from]), b = at(fan_->polygon[to]);
    for (int32_t i = 0; i < fan_->polyCount; i++) {
      if (i == from || i == to) continue;
      const dmdVector edge = at(fan_->polygon[i]);
      const double toA = turn(edge, a), toB = turn(edge, b);
      if (toA == toB) continue;
      const double s = toA / (toA - toB);
      if (!(s > 0 && s < 1)) continue;
      const dmdVector crossing = a + s * (b - a);
      const dmdVector flatEdge = edge - height(edge) * normal_;
      const double along = dot(crossing, flatEdge) / squaredLength(flatEdge);
      if (!(along > 0 && along < 1)) continue;
      if (!isAllowed(along * height(edge) - height(crossing))) return false;
    }
    return true;
  }

  const dotFan* fan_;
  dmdVector normal_;
  dmdVector centre_;
};

// Whether a new triangle leaves the mesh a surface. Edges that weren't there before may get no
// third triangle, and the triangle must not lie back to back with one that stays.
bool KeepsSurface(const dotTriangle* triangle) {
  struct {
    int stay, made, removed;
    bool reversed;
  } edges[3] = {};
  for (const dotNeighbour* n = triangle->neighbours; n; n = n->next) {
    auto& edge = edges[n->edge];
    if (n->neighbour->mark == kNew) {
      edge.made++;
    } else if (n->neighbour->mark == DOT_FAN_TAKEN) {
      edge.removed++;
    } else {
      edge.stay++;
      edge.reversed |= n->flags & DOT_NEIGHBOUR_REVERSED;
      if (dotTriangleHasCoord(n->neighbour, triangle->corners[(n->edge + 2) % 3]->coord)) {
        return false;
      }
    }
  }
  return std::all_of(edges, edges + 3, [](const auto& edge) {
    return edge.removed > 0 || edge.stay == 0 || (edge.stay + edge.made == 1 && !edge.reversed);
  });
}

void FreeFans(dotFan** fans) {
  while (dotFan* fan = *fans) {
    *fans = fan->next;
    free(fan->polygon);
    dpgPoolDelete(fan);
  }
}

}  // namespace

int dotFanListTriangulate(dotOctree* octree, const dotFan* fans, uint32_t flags) {
  dotTriangle* made = nullptr;
  const auto fill = [&](const dotFan* fan) {
    if (fan->polyCount < 3) return true;
    const uint32_t polygonFlags = fan->closed ? 0 : flags & DOT_DECIMATE_POLYGON_FLAGS;
    const dotTriangle* before = made;
    if (dotPolygonTriangulate(octree, polygonFlags, fan->first->group, fan->polyCount, fan->polygon,
                              nullptr, fan->normal, &made) != 0) {
      return false;
    }
    return (flags & DOT_DECIMATE_ANY_COST) || Comparison(fan).isWithinTolerance(made, before);
  };
  bool isSound = true;
  for (const dotFan* fan = fans; fan && isSound; fan = fan->next) isSound = fill(fan);

  for (dotTriangle* t = made; t; t = t->stripNext) t->mark = kNew;
  for (dotTriangle* t = made; t && isSound; t = t->stripNext) isSound = KeepsSurface(t);
  for (dotTriangle *t = made, *next; t; t = next) {
    next = t->stripNext;
    t->mark = DOT_FAN_FREE;
    if (!isSound) dotTriangleDelete(t);
  }
  return isSound ? 0 : -1;
}

void dotFanListReset(dotFan** fans) {
  for (const dotFan* fan = *fans; fan; fan = fan->next) {
    for (dotTriangle* t = fan->first; t; t = t->stripNext) t->mark = DOT_FAN_FREE;
  }
  FreeFans(fans);
}

void dotFanListDelete(dotFan** fans) {
  for (const dotFan* fan = *fans; fan; fan = fan->next) {
    for (dotTriangle *t = fan->first, *next; t; t = next) {
      next = t->stripNext;
      dotTriangleDelete(t);
    }
  }
  FreeFans(fans);
}
