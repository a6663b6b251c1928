// Closing the holes that a removed position leaves.
//
// The plane through the outer vertices can be near while the new triangles are not: over a saddle
// they form a ridge where there was a valley. So the new surface is compared with the old one.

#include <algorithm>
#include <array>
#include <cmath>
#include <cstdlib>

#include "mesh/dot/polygon.h"
#include "mesh/dot/polygon_ears.h"
#include "mesh/dot/stages/decimate.h"
#include "mesh/dot/stages/fan.h"

namespace {

using Mesh = dotLevelMesh;

using Made = dotFanList::Made;

// The old and the new surface over the plane of a fan. Their distance along its normal is linear
// between the places where an old edge, from the removed position outward, crosses a new one. So it
// is greatest at such a place or at the position.
class Comparison {
 public:
  // `corners`: the polygon from the removed position, with its heights over the plane as z.
  Comparison(const std::vector<dmdVector>& corners, const dotDecimateParameters& parameters)
      : corners_(corners), parameters_(parameters) {}

  bool isWithinTolerance(const std::vector<Made>& made, size_t begin) const {
    if (isFlat()) return true;
    if (corners_.size() > kLargest) return false;
    for (size_t i = begin; i < made.size(); i++) {
      const std::array<int32_t, 3>& places = made[i].places;
      if (!isNearCentre(places)) return false;
      for (int k = 0; k < 3; k++) {
        if (!isNearOldEdges(places[k], places[(k + 1) % 3])) return false;
      }
    }
    return true;
  }

 private:
  static constexpr size_t kLargest = 256;  // the comparison takes the square of the corners

  static double turn(const dmdVector& a, const dmdVector& b) { return a.x * b.y - a.y * b.x; }

  bool isAllowed(double oldAboveNew) const {
    const double tolerance = oldAboveNew > 0 ? parameters_.above : parameters_.below;
    return tolerance < 0 || std::abs(oldAboveNew) <= tolerance;
  }

  // No two surfaces over these vertices can be too far apart.
  bool isFlat() const {
    double low = 0, high = 0;
    for (const dmdVector& corner : corners_) {
      low = std::min(low, corner.z);
      high = std::max(high, corner.z);
    }
    return isAllowed(high - low) && isAllowed(low - high);
  }

  bool isNearCentre(const std::array<int32_t, 3>& places) const {
    double area = 0, sum = 0;
    for (int i = 0; i < 3; i++) {
      const double part = turn(corners_[places[(i + 1) % 3]], corners_[places[(i + 2) % 3]]);
      if (part < 0) return true;  // the centre isn't over this triangle
      area += part;
      sum += part * corners_[places[i]].z;
    }
    return !(area > 0) || isAllowed(-sum / area);
  }

  bool isNearOldEdges(int32_t from, int32_t to) const {
    if (from > to || to - from < 2) return true;  // on the polygon, or seen from the other side
    const dmdVector &a = corners_[from], &b = corners_[to];
    for (size_t i = 0; i < corners_.size(); i++) {
      if (i == static_cast<size_t>(from) || i == static_cast<size_t>(to)) continue;
      const dmdVector& edge = corners_[i];
      const double toA = turn(edge, a), toB = turn(edge, b);
      if (toA == toB) continue;
      const double s = toA / (toA - toB);
      if (!(s > 0 && s < 1)) continue;
      const dmdVector crossing = a + s * (b - a);
      const double along =
          (crossing.x * edge.x + crossing.y * edge.y) / (edge.x * edge.x + edge.y * edge.y);
      if (!(along > 0 && along < 1)) continue;
      if (!isAllowed(along * edge.z - crossing.z)) return false;
    }
    return true;
  }

  const std::vector<dmdVector>& corners_;
  const dotDecimateParameters& parameters_;
};

class Filler {
 public:
  Filler(Mesh* mesh, dotFanList* fans, uint32_t flags, const dotDecimateParameters& parameters)
      : mesh_(*mesh),
        flags_(flags),
        parameters_(parameters),
        flat_(fans->flat),
        loop_(fans->loop),
        cut_(fans->cut),
        made_(fans->made) {
    made_.clear();
  }

  bool fill(const dotFan& fan);

  // The new triangles stay or go.
  void finish(bool isSound) {
    for (const Made& made : made_) {
      mesh_.triangles[made.triangle].isMarked = false;
      if (isSound) continue;
      mesh_.unlink(made.triangle);
      mesh_.remove(made.triangle);
    }
  }

 private:
  // The triangles on an edge, but for one of them.
  struct EdgeUse {
    int stay = 0, made = 0;
    bool isReversed = false;  // one that stays runs the edge the same way
    bool isRepeated = false;  // one that stays has all three corners
  };

  EdgeUse findUse(int32_t triangle, int edge) const;
  bool keepsSurface(const dotFan& fan, const Made& made) const;
  bool cut(const dotFan& fan);

  Mesh& mesh_;
  uint32_t flags_;
  const dotDecimateParameters& parameters_;
  std::vector<dmdVector>& flat_;
  std::vector<dotPolygonCorner>& loop_;
  std::vector<std::array<int32_t, 3>>& cut_;
  std::vector<Made>& made_;  // marked in the mesh
};

Filler::EdgeUse Filler::findUse(int32_t triangle, int edge) const {
  const auto coordOf = [&](int corner) {
    return mesh_.vertices[mesh_.triangles[triangle].vertices[corner % 3]].coord;
  };
  const int32_t from = coordOf(edge), to = coordOf(edge + 1);
  const Mesh::Coord third = mesh_.coords[coordOf(edge + 2)];
  const bool atEnd = mesh_.coords[to].corners < mesh_.coords[from].corners;
  const Mesh::Coord end = mesh_.coords[atEnd ? from : to];
  EdgeUse use;
  mesh_.forEachCorner(atEnd ? to : from, [&](int32_t corner) {
    const int32_t other = Mesh::triangleOf(corner);
    const int32_t next = mesh_.after(corner, 1), last = mesh_.after(corner, 2);
    if (!(end.has(next) || end.has(last)) || other == triangle) return;
    if (mesh_.triangles[other].isMarked) {
      use.made++;
      return;
    }
    use.stay++;
    use.isReversed |= end.has(last) == atEnd;
    use.isRepeated |= third.has(next) || third.has(last);
  });
  return use;
}

// Whether a new triangle leaves the mesh a surface. Edges that weren't there before may get no
// third triangle, and the triangle must not lie back to back with one that stays.
bool Filler::keepsSurface(const dotFan& fan, const Made& made) const {
  const auto count = static_cast<int32_t>(fan.polygon.size());
  for (int i = 0; i < 3; i++) {
    const int32_t from = made.places[i], to = made.places[(i + 1) % 3];
    const int32_t apart = std::abs(from - to);
    const bool wasThere = apart == 1 || (fan.closed && apart == count - 1);
    if (wasThere && (count > 3 || i > 0)) continue;             // another edge tells as much
    if (apart > 1 && apart < count - 1 && from > to) continue;  // the triangle beyond tells it
    const EdgeUse use = findUse(made.triangle, i);
    if (use.isRepeated) return false;
    if (wasThere || use.stay == 0 || (use.stay + use.made == 1 && !use.isReversed)) continue;
    return false;
  }
  return true;
}

// As places in the polygon, which is cut in its plane.
bool Filler::cut(const dotFan& fan) {
  const dmdVector axis = std::fabs(fan.normal.x) < 0.6 ? dmdVector(1, 0, 0) : dmdVector(0, 1, 0);
  const dmdVector u = unit(cross(fan.normal, axis)), v = cross(fan.normal, u);
  loop_.clear();
  flat_.clear();
  for (const dmdVector& corner : fan.corners) {
    const dmdVector p = {dot(corner, u), dot(corner, v), dot(corner, fan.normal)};
    flat_.push_back(p);
    loop_.push_back({nullptr, {p.x, p.y}, static_cast<int32_t>(loop_.size())});
  }
  cut_.clear();
  const uint32_t flags = fan.closed ? 0 : flags_ & DOT_DECIMATE_POLYGON_FLAGS;
  if (!dotPolygonCut(flags, &loop_, &cut_)) return false;
  const auto facesAway = [&](const std::array<int32_t, 3>& places) {
    const dmdVector &a = flat_[places[0]], &b = flat_[places[1]], &c = flat_[places[2]];
    return !((b.x - a.x) * (c.y - a.y) > (b.y - a.y) * (c.x - a.x));
  };
  if (!(flags & DOT_POLYGON_TOLERANT)) return std::none_of(cut_.begin(), cut_.end(), facesAway);
  if (flags & DOT_POLYGON_WIDE) std::erase_if(cut_, facesAway);
  return true;
}

bool Filler::fill(const dotFan& fan) {
  if (fan.polygon.size() < 3) return true;
  if (!cut(fan)) return false;
  const size_t begin = made_.size();
  for (const std::array<int32_t, 3>& places : cut_) {
    int32_t corners[3];
    for (int i = 0; i < 3; i++) corners[i] = fan.polygon[places[i]];
    made_.push_back({mesh_.create(fan.group, corners), places});
    mesh_.triangles[made_.back().triangle].isMarked = true;
  }
  for (size_t i = made_.size(); i-- > begin;) {
    if (!keepsSurface(fan, made_[i])) return false;
  }
  return (flags_ & DOT_DECIMATE_ANY_COST) ||
         Comparison(flat_, parameters_).isWithinTolerance(made_, begin);
}

}  // namespace

bool dotFanListTriangulate(dotLevelMesh* mesh, dotFanList* fans, uint32_t flags,
                           const dotDecimateParameters& parameters) {
  // First the old ones go, or the new ones would find them on their edges.
  for (const dotFan& fan : *fans) {
    for (int32_t t : fan.triangles) mesh->unlink(t);
  }
  Filler filler(mesh, fans, flags, parameters);
  bool isSound = true;
  for (const dotFan* fan = fans->end(); fan != fans->begin() && isSound;) {
    isSound = filler.fill(*--fan);
  }
  filler.finish(isSound);
  for (const dotFan& fan : *fans) {
    for (int32_t t : fan.triangles) isSound ? mesh->remove(t) : mesh->link(t);
  }
  return isSound;
}
