// Closing the holes that a removed position leaves.
//
// The plane through the outer vertices can be near while the new triangles are not: over a saddle
// they form a ridge where there was a valley. So the new surface is compared with the old one.

#include <algorithm>
#include <array>
#include <bit>
#include <cmath>
#include <cstdlib>
#include <limits>
#include <numeric>
#include <span>

#include "mesh/dot/polygon.h"
#include "mesh/dot/polygon_ears.h"
#include "mesh/dot/stages/decimate.h"
#include "mesh/dot/stages/fan.h"

namespace {

using Mesh = dotLevelMesh;
using Places = std::array<int32_t, 3>;  // of a triangle, in the polygon of a fan

double turn(const dmdVector& a, const dmdVector& b) { return a.x * b.y - a.y * b.x; }

// Where the line through an old edge, from the removed position to `outer`, crosses the new edge from
// a to b.
struct Crossing {
  double along;  // the old edge, from 0 to 1, or beyond it
  double gap;    // the height of the old line over the new edge
};

bool findCrossing(const dmdVector& outer, const dmdVector& a, const dmdVector& b,
                  Crossing* crossing) {
  const double toA = turn(outer, a), toB = turn(outer, b);
  if (toA == toB) return false;
  const double s = toA / (toA - toB);
  if (!(s > 0 && s < 1)) return false;
  const dmdVector p = a + s * (b - a);
  const double along = (p.x * outer.x + p.y * outer.y) / (outer.x * outer.x + outer.y * outer.y);
  *crossing = {along, along * outer.z - p.z};
  return true;
}

// The old and the new surface over the plane of a fan. Their distance along its normal is linear
// between the places where an old edge, from the removed position outward, crosses a new one. So it
// is greatest at such a place or at the position.
class Comparison {
 public:
  // `corners`: the polygon from the removed position, with its heights over the plane as z.
  Comparison(const std::vector<dmdVector>& corners, const dotDecimateParameters& parameters)
      : corners_(corners), parameters_(parameters) {}

  bool isWithinTolerance(std::span<const Places> triangles) const {
    if (isFlat()) return true;
    if (corners_.size() > kLargest) return false;
    for (const Places& places : triangles) {
      if (!isNearCentre(places)) return false;
      for (int k = 0; k < 3; k++) {
        if (!isNearOldEdges(places[k], places[(k + 1) % 3])) return false;
      }
    }
    return true;
  }

 private:
  static constexpr size_t kLargest = 256;  // the comparison takes the square of the corners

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

  bool isNearCentre(const Places& places) const {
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
    for (size_t i = 0; i < corners_.size(); i++) {
      if (i == static_cast<size_t>(from) || i == static_cast<size_t>(to)) continue;
      Crossing crossing;
      if (!findCrossing(corners_[i], corners_[from], corners_[to], &crossing)) continue;
      const bool isOnEdge = crossing.along > 0 && crossing.along < 1;
      if (isOnEdge && !isAllowed(crossing.gap)) return false;
    }
    return true;
  }

  const std::vector<dmdVector>& corners_;
  const dotDecimateParameters& parameters_;
};

// Twice the area of a triangle over the plane, negative when it is turned over.
double turn(const dmdVector& a, const dmdVector& b, const dmdVector& c) {
  return (b.x - a.x) * (c.y - a.y) - (b.y - a.y) * (c.x - a.x);
}

// Whether a triangle stands on the plane at more than 60 degrees or is turned over. A thin one may do
// so within the tolerance, but it would show.
bool isSteep(const dmdVector& a, const dmdVector& b, const dmdVector& c) {
  const dmdVector normal = cross(b - a, c - a);
  return !(normal.z > 0 && 4 * normal.z * normal.z >= squaredLength(normal));
}

// Cuts ears off a small polygon, always the one under the best diagonal: a short one that stays near
// the old surface. So the triangles are thick where it bends the same way all round, and long where
// it is straight in one direction, and in the end fewer are left.
class EarCutter {
 public:
  static constexpr size_t kMost = 32;

  EarCutter(const std::vector<dmdVector>& points, const dotDecimateParameters& parameters)
      : points_(points), parameters_(parameters), count_(static_cast<int>(points.size())) {
    std::iota(order_, order_ + count_, 0);
  }

  // Whether the polygon surely doesn't cross itself: it runs round the removed position one way, and
  // lies to the left of the line from its last point to the first.
  bool isSimple(bool isClosed) const {
    const dmdVector centre = {0, 0, 0}, &first = points_.front(), &last = points_.back();
    for (int i = 1; i < count_; i++) {
      if (!(turn(centre, points_[i - 1], points_[i]) > 0)) return false;
      if (!isClosed && i < count_ - 1 && !(turn(last, first, points_[i]) > 0)) return false;
    }
    return !isClosed || turn(centre, last, first) > 0;
  }

  // False when no ear is found, though there may be one: a corner is looked at again only when a
  // neighbour goes.
  bool run(std::vector<Places>* triangles) {
    for (int i = 0; i < count_; i++) diagonals_[i] = measure(i);
    while (count_ > 3) {
      const auto ear =
          static_cast<int>(std::min_element(diagonals_, diagonals_ + count_) - diagonals_);
      if (diagonals_[ear] == kNoEar) return false;
      triangles->push_back({order_[wrap(ear - 1)], order_[ear], order_[wrap(ear + 1)]});
      std::copy(order_ + ear + 1, order_ + count_, order_ + ear);
      std::copy(diagonals_ + ear + 1, diagonals_ + count_, diagonals_ + ear);
      count_--;
      for (int i : {wrap(ear - 1), wrap(ear)}) diagonals_[i] = measure(i);
    }
    triangles->push_back({order_[0], order_[1], order_[2]});
    return !isSteep(at(0), at(1), at(2));
  }

 private:
  static constexpr double kNoEar = std::numeric_limits<double>::infinity();

  int wrap(int i) const { return i < 0 ? i + count_ : i >= count_ ? i - count_ : i; }
  const dmdVector& at(int i) const { return points_[order_[wrap(i)]]; }

  // Of the diagonal under the ear at a corner: the square of its length, seventeen times as much when
  // it leaves the old surface by the tolerance.
  double measure(int corner) const {
    const dmdVector &a = at(corner - 1), &b = at(corner), &c = at(corner + 1);
    if (isSteep(a, b, c)) return kNoEar;
    for (int i = 2; i < count_ - 1; i++) {
      const dmdVector& p = at(corner + i);
      if (turn(a, b, p) >= 0 && turn(b, c, p) >= 0 && turn(c, a, p) >= 0) return kNoEar;
    }
    const double square = (c.x - a.x) * (c.x - a.x) + (c.y - a.y) * (c.y - a.y);
    Crossing crossing;
    if (!findCrossing(b, a, c, &crossing)) return square;
    const double tolerance = crossing.gap > 0 ? parameters_.above : parameters_.below;
    const double error = tolerance > 0 ? crossing.gap / tolerance : 0;
    return square * (1 + 16 * error * error);
  }

  const std::vector<dmdVector>& points_;
  const dotDecimateParameters& parameters_;
  int count_;
  int32_t order_[kMost];     // the points that are left
  double diagonals_[kMost];  // under their ears, see measure
};

// The holes around one position.
class Filler {
 public:
  Filler(Mesh* mesh, int32_t coord, dotFanList* fans, uint32_t flags,
         const dotDecimateParameters& parameters)
      : mesh_(*mesh), coord_(coord), fans_(*fans), flags_(flags), parameters_(parameters) {}

  bool run();

 private:
  // What stays on an edge when the position goes.
  struct EdgeUse {
    int count = 0;
    bool isReversed = false;  // a triangle runs the edge the same way
    bool isRepeated = false;  // a triangle has the third corner, too
  };

  struct Spoke {
    int32_t place;  // of the corner in the polygon
    Mesh::Spoke spoke;
  };
  static constexpr int32_t kNone = Mesh::kNone;

  int32_t coordOf(int32_t vertex) const { return mesh_.vertices[vertex].coord; }
  bool leavesPillow() const;
  EdgeUse findUse(int32_t from, int32_t to, int32_t third) const;
  bool keepsSurface(const dotFan& fan, std::span<const Places> triangles) const;
  void flatten(const dotFan& fan);
  bool cutEars(const dotFan& fan);
  bool cutDiagonals(const dotFan& fan);
  bool fill(const dotFan& fan);
  static std::vector<Spoke> spokesOf(const dotFan& fan, std::span<const Places> triangles);
  void link(const dotFan& fan, std::span<const Places> triangles);

  Mesh& mesh_;
  int32_t coord_;
  dotFanList& fans_;
  uint32_t flags_;
  const dotDecimateParameters& parameters_;
  int closingEdges_ = 0;  // new ones between the ends of open fans
};

// Whether all that is left of a small solid is the surface on the other side, over the same corners:
// the new triangles could lie flat on it.
bool Filler::leavesPillow() const {
  size_t corners = 0;
  for (const dotFan& fan : fans_) corners += fan.polygon.size();
  const bool isOnBoundary = fans_.end() - fans_.begin() == 1 && !fans_.begin()->closed;
  if (isOnBoundary || corners > EarCutter::kMost) return false;
  const auto isCorner = [&](int32_t coord) {
    return std::any_of(fans_.begin(), fans_.end(), [&](const dotFan& fan) {
      return std::any_of(fan.polygon.begin(), fan.polygon.end(),
                         [&](int32_t vertex) { return coordOf(vertex) == coord; });
    });
  };
  bool hasOtherSide = false;
  for (const dotFan& hole : fans_) {
    for (int32_t corner : hole.polygon) {
      const Mesh::Coord& coord = mesh_.coords[coordOf(corner)];
      for (int32_t v = coord.begin; v < coord.end; v++) {
        for (int32_t f = mesh_.vertices[v].fan; f != kNone; f = mesh_.fan(f).next) {
          const Mesh::Fan& fan = mesh_.fan(f);
          int32_t before = fan.isClosed ? coordOf(fan.outer().back()) : coord_;
          for (int32_t vertex : fan.outer()) {
            const int32_t at = coordOf(vertex);
            if (at != coord_ && !isCorner(at)) return false;
            hasOtherSide |= at != coord_ && before != coord_;
            before = at;
          }
        }
      }
    }
  }
  return hasOtherSide;
}

// Positions may have several vertices, so the edge is looked for at all of them.
Filler::EdgeUse Filler::findUse(int32_t from, int32_t to, int32_t third) const {
  const auto effort = [&](int32_t vertex) {
    const int32_t fan = mesh_.vertices[vertex].fan;
    const Mesh::Coord& coord = mesh_.coords[coordOf(vertex)];
    return coord.end - coord.begin + (fan == kNone ? 0 : mesh_.fan(fan).count);
  };
  const bool atEnd = effort(to) < effort(from);
  const Mesh::Coord& here = mesh_.coords[coordOf(atEnd ? to : from)];
  const Mesh::Coord& there = mesh_.coords[coordOf(atEnd ? from : to)];
  const Mesh::Coord &apex = mesh_.coords[coordOf(third)], &gone = mesh_.coords[coord_];
  EdgeUse use;
  for (int32_t v = here.begin; v < here.end; v++) {
    for (int32_t f = mesh_.vertices[v].fan; f != kNone; f = mesh_.fan(f).next) {
      const Mesh::Fan& fan = mesh_.fan(f);
      const std::span<const int32_t> outer = fan.outer();
      for (size_t i = 0; i < outer.size(); i++) {
        if (!there.has(outer[i])) continue;
        const auto count = [&](int32_t other, bool isReversed) {
          if (gone.has(other)) return;
          use.count++;
          use.isReversed |= isReversed;
          use.isRepeated |= apex.has(other);
        };
        const bool isLast = i + 1 == outer.size();
        if (!isLast || fan.isClosed) count(outer[isLast ? 0 : i + 1], !atEnd);
        if (i > 0 || fan.isClosed) count(outer[i > 0 ? i - 1 : outer.size() - 1], atEnd);
      }
    }
  }
  return use;
}

// Whether the new triangles leave the mesh a surface. Edges that weren't there before may get no
// third triangle, and none of the new ones may lie back to back with one that stays.
bool Filler::keepsSurface(const dotFan& fan, std::span<const Places> triangles) const {
  const auto last = static_cast<int32_t>(fan.polygon.size()) - 1;
  for (const Places& places : triangles) {
    for (int i = 0; i < 3; i++) {
      const int32_t from = places[i], to = places[(i + 1) % 3];
      const bool closes = std::abs(from - to) == last;
      const bool wasThere = std::abs(from - to) == 1 || (closes && fan.closed);
      if (wasThere && (last > 2 || i > 0)) continue;    // another edge tells as much
      if (!wasThere && !closes && from > to) continue;  // the triangle beyond tells it
      const EdgeUse use =
          findUse(fan.polygon[from], fan.polygon[to], fan.polygon[places[(i + 2) % 3]]);
      if (use.isRepeated) return false;
      if (wasThere || use.count == 0) continue;
      if (!closes || closingEdges_ > 1 || use.count > 1 || use.isReversed) return false;
    }
  }
  return true;
}

// Lays the polygon into its plane.
void Filler::flatten(const dotFan& fan) {
  const dmdVector axis = std::fabs(fan.normal.x) < 0.6 ? dmdVector(1, 0, 0) : dmdVector(0, 1, 0);
  const dmdVector u = unit(cross(fan.normal, axis)), v = cross(fan.normal, u);
  fans_.flat.clear();
  for (const dmdVector& corner : fan.corners) {
    fans_.flat.emplace_back(dot(corner, u), dot(corner, v), dot(corner, fan.normal));
  }
}

bool Filler::cutEars(const dotFan& fan) {
  const bool isTolerant = !fan.closed && flags_ & DOT_POLYGON_TOLERANT;
  if (isTolerant || fans_.flat.size() > EarCutter::kMost) return false;
  EarCutter cutter(fans_.flat, parameters_);
  return cutter.isSimple(fan.closed) && cutter.run(&fans_.cut);
}

// The way for any polygon.
bool Filler::cutDiagonals(const dotFan& fan) {
  const std::vector<dmdVector>& flat = fans_.flat;
  std::vector<dotPolygonCorner>& loop = fans_.loop;
  std::vector<Places>& cut = fans_.cut;
  cut.resize(fan.cutBegin);
  loop.clear();
  for (const dmdVector& p : flat) {
    loop.push_back({nullptr, {p.x, p.y}, static_cast<int32_t>(loop.size())});
  }
  const uint32_t flags = fan.closed ? 0 : flags_ & DOT_DECIMATE_POLYGON_FLAGS;
  if (!dotPolygonCut(flags, &loop, &cut)) return false;
  const auto facesAway = [&](const Places& places) {
    return !(turn(flat[places[0]], flat[places[1]], flat[places[2]]) > 0);
  };
  const auto first = cut.begin() + fan.cutBegin;
  if (!(flags & DOT_POLYGON_TOLERANT)) return std::none_of(first, cut.end(), facesAway);
  if (flags & DOT_POLYGON_WIDE) cut.erase(std::remove_if(first, cut.end(), facesAway), cut.end());
  return true;
}

// Leaves the triangles in `cut`.
bool Filler::fill(const dotFan& fan) {
  if (fan.polygon.size() < 3) return true;
  flatten(fan);
  const Comparison comparison(fans_.flat, parameters_);
  const auto triangles = [&] {
    return std::span<const Places>(fans_.cut.begin() + fan.cutBegin, fans_.cut.end());
  };
  if (cutEars(fan) && keepsSurface(fan, triangles()) && comparison.isWithinTolerance(triangles())) {
    return true;
  }
  return cutDiagonals(fan) && keepsSurface(fan, triangles()) &&
         (flags_ & DOT_DECIMATE_ANY_COST || comparison.isWithinTolerance(triangles()));
}

// The triangles as they are seen from the corners of the polygon, corner by corner.
std::vector<Filler::Spoke> Filler::spokesOf(const dotFan& fan, std::span<const Places> triangles) {
  std::vector<Spoke> spokes;
  for (const Places& t : triangles) {
    for (int i = 0; i < 3; i++) {
      const int32_t start = fan.polygon[t[(i + 1) % 3]], end = fan.polygon[t[(i + 2) % 3]];
      spokes.push_back({t[i], {start, end, fan.group}});
    }
  }
  std::stable_sort(spokes.begin(), spokes.end(),
                   [](const Spoke& a, const Spoke& b) { return a.place < b.place; });
  return spokes;
}

// Enters the triangles at the corners of the polygon, in place of the old ones.
void Filler::link(const dotFan& fan, std::span<const Places> triangles) {
  const std::vector<int32_t>& polygon = fan.polygon;
  const auto count = static_cast<int32_t>(polygon.size());
  for (const Places& t : triangles) {
    mesh_.make({{polygon[t[0]], polygon[t[1]], polygon[t[2]]}, fan.group});
  }

  // The new edges from each corner, as bits. With a hole in the polygon they wouldn't tell enough.
  constexpr int32_t kMost = 32;
  uint32_t edges[kMost] = {};
  const bool isSmall =
      count <= kMost && static_cast<int32_t>(triangles.size()) == std::max(count - 2, 0);
  for (size_t t = 0; t < triangles.size() && isSmall; t++) {
    for (int i = 0; i < 3; i++) {
      const int32_t from = triangles[t][i], to = triangles[t][(i + 1) % 3];
      const int32_t apart = std::abs(from - to);
      if (apart == 1 || (fan.closed && apart == count - 1)) continue;
      edges[from] |= 1u << to;
      edges[to] |= 1u << from;
    }
  }

  std::vector<Spoke> spokes;
  for (int32_t i = 0; i < count; i++) {
    const auto neighbour = [&](int32_t place, int32_t around) {
      return place >= 0 && place < count ? polygon[place] : fan.closed ? polygon[around] : kNone;
    };
    const int32_t next = neighbour(i + 1, 0), before = neighbour(i - 1, count - 1);
    if (isSmall) {
      // Counter-clockwise from the corner on.
      const uint32_t upToHere = (2u << i) - 1;
      int32_t others[kMost], added = 0;
      for (uint32_t part : {edges[i] & ~upToHere, edges[i] & upToHere}) {
        for (; part; part &= part - 1) others[added++] = polygon[std::countr_zero(part)];
      }
      if (mesh_.replace(polygon[i], fan.group, fan.centre, next, before,
                        {others, static_cast<size_t>(added)})) {
        continue;
      }
    }
    if (spokes.empty()) spokes = spokesOf(fan, triangles);
    std::vector<Mesh::Spoke> old, made;
    if (next != kNone) old.push_back({next, fan.centre, fan.group});
    if (before != kNone) old.push_back({fan.centre, before, fan.group});
    auto spoke = std::lower_bound(spokes.begin(), spokes.end(), i,
                                  [](const Spoke& s, int32_t place) { return s.place < place; });
    for (; spoke != spokes.end() && spoke->place == i; spoke++) made.push_back(spoke->spoke);
    mesh_.exchange(polygon[i], old, made);
  }
}

bool Filler::run() {
  std::vector<Places>& cuts = fans_.cut;
  cuts.clear();
  if (leavesPillow()) return false;
  for (dotFan& fan : fans_) closingEdges_ += !fan.closed && fan.polygon.size() > 2;
  for (dotFan& fan : fans_) {
    fan.cutBegin = cuts.size();
    if (!fill(fan)) return false;
    fan.cutEnd = cuts.size();
  }
  for (const dotFan& fan : fans_) {
    link(fan, {cuts.begin() + fan.cutBegin, cuts.begin() + fan.cutEnd});
  }
  mesh_.remove(coord_);
  return true;
}

}  // namespace

bool dotFanListTriangulate(dotLevelMesh* mesh, int32_t coord, dotFanList* fans, uint32_t flags,
                           const dotDecimateParameters& parameters) {
  return Filler(mesh, coord, fans, flags, parameters).run();
}
