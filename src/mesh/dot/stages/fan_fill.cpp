// Fills the holes that a removed position leaves. fan_cut.h decides which triangles are good.

#include <algorithm>
#include <array>
#include <bit>
#include <cmath>
#include <cstdlib>
#include <span>

#include "mesh/dot/polygon.h"
#include "mesh/dot/polygon_ears.h"
#include "mesh/dot/stages/decimate.h"
#include "mesh/dot/stages/fan.h"
#include "mesh/dot/stages/fan_cut.h"

namespace {

using Mesh = dotLevelMesh;
using Places =
    std::array<int32_t, 3>;  // corners of a triangle as indices into the polygon of a fan

// Removes one position and fills all holes around it.
class Filler {
 public:
  Filler(Mesh* mesh, int32_t coord, dotFanList* fans, uint32_t flags,
         const dotDecimateParameters& parameters, dotSolidVolumes* solids)
      : mesh_(*mesh),
        coord_(coord),
        fans_(*fans),
        flags_(flags),
        parameters_(parameters),
        solids_(*solids) {}

  bool run();

 private:
  // What findUse reports about the triangles that remain at an edge when the position is removed.
  struct EdgeUse {
    int count = 0;
    bool isReversed =
        false;  // one of them has the same orientation at the edge as the new triangle
    bool isRepeated = false;  // one of them has the same third corner as the new triangle
  };

  struct Spoke {
    int32_t place;  // index of the corner in the polygon
    Mesh::Spoke spoke;
  };
  static constexpr int32_t kNone = Mesh::kNone;
  static constexpr int32_t kMostBits = 32;

  int32_t coordOf(int32_t vertex) const { return mesh_.vertices[vertex].coord; }
  bool leavesPillow() const;
  EdgeUse findUse(int32_t from, int32_t to, int32_t third) const;
  bool keepsSurface(const dotFan& fan, std::span<const Places> triangles) const;
  void flatten(const dotFan& fan);
  bool cutEars(const dotFan& fan);
  bool cutDiagonals(const dotFan& fan);
  bool fill(const dotFan& fan);
  static std::vector<Spoke> spokesOf(const dotFan& fan, std::span<const Places> triangles);
  static bool findEdges(const dotFan& fan, std::span<const Places> triangles,
                        uint32_t edges[kMostBits]);
  double addedVolume() const;
  void link(const dotFan& fan, std::span<const Places> triangles);

  Mesh& mesh_;
  int32_t coord_;
  dotFanList& fans_;
  uint32_t flags_;
  const dotDecimateParameters& parameters_;
  dotSolidVolumes& solids_;
  int closingEdges_ = 0;  // number of new edges between the ends of open fans
};

// Whether removing the position would leave only two layers of triangles lying flat on each other.
// This happens with a small solid: the new triangles would have the same corners as its opposite
// surface.
bool Filler::leavesPillow() const {
  size_t corners = 0;
  for (const dotFan& fan : fans_) corners += fan.polygon.size();
  constexpr size_t kMostCorners = 32;
  const bool isOnBoundary = fans_.end() - fans_.begin() == 1 && !fans_.begin()->closed;
  if (isOnBoundary || corners > kMostCorners) return false;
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

// Finds the triangles at the edge from `from` to `to`, and compares them with a new triangle there
// whose other corner is `third`. Each position may have several vertices, so all of them are
// searched.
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

// Whether the mesh stays a surface with the new triangles: a new edge must not get a third
// triangle, and no new triangle may have the same corners as an existing one.
bool Filler::keepsSurface(const dotFan& fan, std::span<const Places> triangles) const {
  const auto last = static_cast<int32_t>(fan.polygon.size()) - 1;
  for (const Places& places : triangles) {
    for (int i = 0; i < 3; i++) {
      const int32_t from = places[i], to = places[(i + 1) % 3];
      const bool closes = std::abs(from - to) == last;
      const bool wasThere = std::abs(from - to) == 1 || (closes && fan.closed);
      // At an edge that existed before, only check that no other triangle has the same three
      // corners as the new one. Even that is only necessary if the hole has just three corners, and
      // then at one edge. In a larger hole, every new triangle also has a new edge, and the check
      // of that edge finds such a triangle.
      if (wasThere && (last > 2 || i > 0)) continue;
      // A new edge between two new triangles belongs to both, but is checked only once.
      if (!wasThere && !closes && from > to) continue;
      const EdgeUse use =
          findUse(fan.polygon[from], fan.polygon[to], fan.polygon[places[(i + 2) % 3]]);
      if (use.isRepeated) return false;
      if (wasThere || use.count == 0) continue;
      if (!closes || closingEdges_ > 1 || use.count > 1 || use.isReversed) return false;
    }
  }
  return true;
}

// Computes the coordinates of the hole's outline in its own plane: x and y in the plane, z above
// it.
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
  return !isTolerant && dotFanCutEars(fans_.flat, fan.closed, parameters_, &fans_.cut);
}

// Cuts the hole's outline into triangles along diagonals. Unlike cutting off ears, this also works
// for large outlines. Returns false if the outline can't be cut or if new triangles would be turned
// over.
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
    const dmdVector& a = flat[places[0]];
    return !(cross(flat[places[1]] - a, flat[places[2]] - a).z > 0);
  };
  const auto first = cut.begin() + fan.cutBegin;
  if (!(flags & DOT_POLYGON_TOLERANT)) return std::none_of(first, cut.end(), facesAway);
  if (flags & DOT_POLYGON_WIDE) cut.erase(std::remove_if(first, cut.end(), facesAway), cut.end());
  return true;
}

// Finds triangles that fill one hole, and appends them to fans_.cut. Returns false if it finds no
// triangles that are good enough.
bool Filler::fill(const dotFan& fan) {
  if (fan.polygon.size() < 3) return true;
  flatten(fan);
  const auto triangles = [&] {
    return std::span<const Places>(fans_.cut.begin() + fan.cutBegin, fans_.cut.end());
  };
  const auto staysNear = [&] { return dotFanStaysNear(fans_.flat, triangles(), parameters_); };
  if (cutEars(fan) && keepsSurface(fan, triangles()) && staysNear()) return true;
  return cutDiagonals(fan) && keepsSurface(fan, triangles()) &&
         (flags_ & DOT_DECIMATE_ANY_COST || staysNear());
}

// Lists each new triangle three times, once for each of its corners, sorted by this corner.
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

// Sets bit k of edges[i] if a new edge leads from corner i of the hole's outline to corner k.
// Returns false if there are more corners than bits, or if some triangles were left out, since the
// edges don't determine the triangles then.
bool Filler::findEdges(const dotFan& fan, std::span<const Places> triangles,
                       uint32_t edges[kMostBits]) {
  const auto count = static_cast<int32_t>(fan.polygon.size());
  if (count > kMostBits || static_cast<int32_t>(triangles.size()) != std::max(count - 2, 0)) {
    return false;
  }
  std::fill_n(edges, count, 0);
  for (const Places& t : triangles) {
    for (int i = 0; i < 3; i++) {
      const int32_t from = t[i], to = t[(i + 1) % 3];
      const int32_t apart = std::abs(from - to);
      if (apart == 1 || (fan.closed && apart == count - 1)) continue;
      edges[from] |= 1u << to;
      edges[to] |= 1u << from;
    }
  }
  return true;
}

// Enters the new triangles in the mesh, and replaces the old ones at all corners of the hole's
// outline.
void Filler::link(const dotFan& fan, std::span<const Places> triangles) {
  const std::vector<int32_t>& polygon = fan.polygon;
  const auto count = static_cast<int32_t>(polygon.size());
  for (const Places& t : triangles) {
    mesh_.make({{polygon[t[0]], polygon[t[1]], polygon[t[2]]}, fan.group});
  }
  uint32_t edges[kMostBits];
  const bool hasEdges = findEdges(fan, triangles, edges);
  std::vector<Spoke> spokes;
  for (int32_t i = 0; i < count; i++) {
    const auto neighbour = [&](int32_t place, int32_t around) {
      return place >= 0 && place < count ? polygon[place] : fan.closed ? polygon[around] : kNone;
    };
    const int32_t next = neighbour(i + 1, 0), before = neighbour(i - 1, count - 1);
    if (hasEdges) {
      // List the corners to which new edges lead from corner `i`, counter-clockwise: first those
      // with greater numbers than `i`, then those with smaller ones. In `upToHere`, the bits 0 to
      // `i` are set.
      const uint32_t upToHere = (2u << i) - 1;
      int32_t others[kMostBits], added = 0;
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

// Returns six times the volume between the removed position and the new triangles. Negative if the
// solid becomes smaller.
double Filler::addedVolume() const {
  double volume = 0;
  for (const dotFan& fan : fans_) {
    for (size_t i = fan.cutBegin; i < fan.cutEnd; i++) {
      const auto& [a, b, c] = fans_.cut[i];
      volume += dot(fan.corners[a], cross(fan.corners[b], fan.corners[c]));
    }
  }
  return volume;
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
  if (!solids_.allowChange(coord_, addedVolume())) return false;
  for (const dotFan& fan : fans_) {
    link(fan, {cuts.begin() + fan.cutBegin, cuts.begin() + fan.cutEnd});
  }
  mesh_.remove(coord_);
  return true;
}

}  // namespace

bool dotFanListTriangulate(dotLevelMesh* mesh, int32_t coord, dotFanList* fans, uint32_t flags,
                           const dotDecimateParameters& parameters, dotSolidVolumes* solids) {
  return Filler(mesh, coord, fans, flags, parameters, solids).run();
}
