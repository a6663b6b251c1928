// Closing the holes that a removed position leaves.
//
// The plane through the outer vertices can be near while the new triangles are not: over a saddle
// they form a ridge where there was a valley. So the new surface is compared with the old one.

#include <algorithm>
#include <cstdlib>

#include "foundation/dpg/pool.h"
#include "mesh/dot/polygon.h"
#include "mesh/dot/stages/decimate.h"
#include "mesh/dot/stages/fan.h"
#include "mesh/dot/stages/stage.h"

namespace {

constexpr uint32_t kNew = 2;  // the mark of triangles under examination

// The old and the new surface over the plane of a fan. Their distance along its normal is linear
// between the places where an old edge, from the removed position outward, crosses a new one. So it
// is greatest at such a place or at the position.
class Comparison {
 public:
  Comparison(const dotFan* fan, const dotDecimateParameters& parameters)
      : fan_(fan),
        parameters_(parameters),
        normal_(fan->normal),
        centre_(dotCoordPosition(fan->centre->coord)) {}

  // The outer vertices have their numbers in `degree`.
  bool isWithinTolerance(const dotTriangle* begin, const dotTriangle* end) const {
    if (isFlat()) return true;
    if (fan_->polyCount > kLargest) return false;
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

  bool isAllowed(double oldAboveNew) const {
    const double tolerance = oldAboveNew > 0 ? parameters_.above : parameters_.below;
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
  const dotDecimateParameters& parameters_;
  dmdVector normal_;
  dmdVector centre_;
};

// Whether two outer vertices of a fan, by their numbers, were joined by an edge of it.
bool areNeighbours(const dotFan* fan, int32_t a, int32_t b) {
  const int32_t apart = std::abs(a - b);
  return apart == 1 || (fan->closed && apart == fan->polyCount - 1);
}

// The triangles of a level on an edge, but for one of them.
struct EdgeUse {
  int stay = 0, made = 0;
  bool isReversed = false;  // one that stays runs the edge the same way
  bool isRepeated = false;  // one that stays has all three corners
};

EdgeUse findUse(const dotTriangle* triangle, int edge) {
  const dotCoord* from = triangle->corners[edge]->coord;
  const dotCoord* to = triangle->corners[(edge + 1) % 3]->coord;
  const dotCoord* third = triangle->corners[(edge + 2) % 3]->coord;
  const bool atEnd = to->corners < from->corners;
  const dotLod* lod = triangle->group->lod;
  EdgeUse use;
  for (const dotTriangle* other :
       dotTrianglesAt(atEnd ? to : from, lod ? lod->nearDist : kLodEvery)) {
    const int end = dotTriangleCornerAt(other, atEnd ? from : to);
    if (end < 0 || other == triangle) continue;
    if (other->mark == kNew) {
      use.made++;
      continue;
    }
    use.stay++;
    use.isReversed |= (other->corners[(end + 1) % 3]->coord == (atEnd ? to : from)) == atEnd;
    use.isRepeated |= dotTriangleHasCoord(other, third);
  }
  return use;
}

// Whether a new triangle leaves the mesh a surface. Edges that weren't there before may get no
// third triangle, and the triangle must not lie back to back with one that stays.
bool keepsSurface(const dotFan* fan, const dotTriangle* triangle) {
  for (int i = 0; i < 3; i++) {
    const int32_t from = triangle->corners[i]->degree, to = triangle->corners[(i + 1) % 3]->degree;
    const bool wasThere = areNeighbours(fan, from, to);
    if (wasThere && (fan->polyCount > 3 || i > 0)) continue;  // another edge tells as much
    const EdgeUse use = findUse(triangle, i);
    if (use.isRepeated) return false;
    if (wasThere || use.stay == 0 || (use.stay + use.made == 1 && !use.isReversed)) continue;
    return false;
  }
  return true;
}

// Adds the new triangles to the chain `made`.
bool fill(dotOctree* octree, const dotFan* fan, uint32_t flags,
          const dotDecimateParameters& parameters, dotTriangle** made) {
  if (fan->polyCount < 3) return true;
  const dotTriangle* before = *made;
  const uint32_t polygonFlags = fan->closed ? 0 : flags & DOT_DECIMATE_POLYGON_FLAGS;
  if (dotPolygonTriangulate(octree, polygonFlags, fan->first->group, fan->polyCount, fan->polygon,
                            nullptr, fan->normal, made, parameters.marks) != 0) {
    return false;
  }
  for (int32_t i = 0; i < fan->polyCount; i++) fan->polygon[i]->degree = i;
  for (dotTriangle* t = *made; t != before; t = t->stripNext) t->mark = kNew;
  for (const dotTriangle* t = *made; t != before; t = t->stripNext) {
    if (!keepsSurface(fan, t)) return false;
  }
  return (flags & DOT_DECIMATE_ANY_COST) ||
         Comparison(fan, parameters).isWithinTolerance(*made, before);
}

template <class Visit>
void forEachTriangle(const dotFan* fans, Visit visit) {
  for (const dotFan* fan = fans; fan; fan = fan->next) {
    for (dotTriangle *t = fan->first, *next; t; t = next) {
      next = t->stripNext;
      visit(t);
    }
  }
}

void freeFans(dotFan** fans) {
  while (dotFan* fan = *fans) {
    *fans = fan->next;
    dpgPoolFree(fan->polygon, fan->polygonRoom);
    dpgPoolDelete(fan);
  }
}

}  // namespace

int dotFanListTriangulate(dotOctree* octree, const dotFan* fans, uint32_t flags,
                          const dotDecimateParameters& parameters) {
  forEachTriangle(fans, dotTriangleUnlink);  // or the new ones would find them on their edges
  dotTriangle* made = nullptr;
  bool isSound = true;
  for (const dotFan* fan = fans; fan && isSound; fan = fan->next) {
    isSound = fill(octree, fan, flags, parameters, &made);
  }
  for (dotTriangle *t = made, *next; t; t = next) {
    next = t->stripNext;
    t->mark = DOT_FAN_FREE;
    if (!isSound) dotTriangleDelete(t);
  }
  if (!isSound) forEachTriangle(fans, dotTriangleCalcNormal);
  return isSound ? 0 : -1;
}

void dotFanListReset(dotFan** fans) {
  forEachTriangle(*fans, [](dotTriangle* t) { t->mark = DOT_FAN_FREE; });
  freeFans(fans);
}

void dotFanListDelete(dotFan** fans) {
  forEachTriangle(*fans, dotTriangleDelete);
  freeFans(fans);
}
