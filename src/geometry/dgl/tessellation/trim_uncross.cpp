// Where a face is narrower than its edges bend between two corners, the polylines of the edges
// cross. If they were cut there, the face would get corners that its neighbours don't have.
// Instead, corners move back over the line that they have passed. They move in the parameter plane
// only and keep their positions in space.

#include <algorithm>
#include <cmath>
#include <map>
#include <utility>
#include <vector>

#include "geometry/dgl/settings.h"
#include "geometry/dgl/surface_eval.h"
#include "geometry/dgl/tessellation/trim.h"
#include "geometry/dgl/tessellation/trim_contacts.h"
#include "geometry/dgl/tessellation/trim_crossing.h"
#include "geometry/dgl/tessellation/trim_repair.h"
#include "geometry/dmd/vector.h"

namespace {

struct PolygonSide {
  dglTrimPolygon* polygon;
  size_t first;

  size_t last() const { return first + 1 < polygon->points.size() ? first + 1 : 0; }
  const dglPlace& start() const { return polygon->points[first]; }
  const dglPlace& end() const { return polygon->points[last()]; }
};

class Uncrosser {
 public:
  explicit Uncrosser(dglTrimContext* context) : context_(context) {}

  // Finds all sides that cross and moves their corners back to where they don't. False when nothing
  // could be moved.
  bool run() {
    bool moved = false;
    std::vector<PolygonSide> sides;
    for (dglTrimPolygon& polygon : context_->polygons) {
      for (size_t i = 0; i < polygon.points.size(); i++) sides.push_back({&polygon, i});
    }
    for (const PolygonSide& a : sides) {
      for (const PolygonSide& b : sides) {
        dglPlace crossing;
        if (!overlap(a, b, 0) || !overlap(a, b, 1)) continue;
        if (!dmdSegmentIntersect2D({a.start(), a.end()}, {b.start(), b.end()}, &crossing)) continue;
        moved = moveBack(a, a.first, b) || moveBack(a, a.last(), b) || moved;
      }
    }
    return moved;
  }

  void giveUp(std::vector<dglTrimPolygon>&& before) {
    context_->polygons = std::move(before);
    for (const dglPlace& place : added_) context_->positions.erase(place);
  }

 private:
  static bool overlap(const PolygonSide& a, const PolygonSide& b, int i) {
    return std::max(a.start()[i], a.end()[i]) >= std::min(b.start()[i], b.end()[i]) &&
           std::max(b.start()[i], b.end()[i]) >= std::min(a.start()[i], a.end()[i]);
  }

  // Whether `polygon` should lie inside `other`. True for a hole in the outline `other`, and for a
  // polygon and itself. False for an outline and a hole in it, and for two holes.
  bool belongsInside(const dglTrimPolygon& polygon, const dglTrimPolygon& other) {
    if (&polygon == &other) return true;
    const auto [known, isNew] = belongsInside_.try_emplace({&polygon, &other});
    if (!isNew) return known->second;
    const std::vector<dglPlace>& around = other.points;
    size_t inside = 0;
    for (const dglPlace& place : polygon.points) {
      bool isInside = false;
      for (size_t i = 0, last = around.size() - 1; i < around.size(); last = i++) {
        const dglPlace &a = around[last], &b = around[i];
        if ((a[1] > place[1]) == (b[1] > place[1])) continue;
        isInside ^= (dglTurn(a, b, place) > 0) == (b[1] > a[1]);
      }
      inside += isInside;
    }
    // Many corners of a hole that nearly fills its outline may lie beyond the outline's sides.
    const dglPlace size = polygon.high - polygon.low, room = other.high - other.low;
    const bool isHole =
        polygon.clockwise != other.clockwise && size[0] < room[0] && size[1] < room[1];
    return known->second = 2 * inside > polygon.points.size() || (isHole && inside > 0);
  }

  // Moves the end `corner` of the polygon side `side` back if it lies just beyond `line`, a side
  // that it crosses. False when it doesn't.
  bool moveBack(const PolygonSide& side, size_t corner, const PolygonSide& line) {
    constexpr int64_t kInside = 4 * kTrimNarrow;
    dglPlace& place = side.polygon->points[corner];
    const bool isBend = context_->bends.count(place);
    const auto position = context_->positions.find(place);
    if (position == context_->positions.end() && !isBend) return false;
    const dglPlace way = line.end() - line.start();
    const int64_t inwards = belongsInside(*side.polygon, *line.polygon) ? kInside : -kInside;
    const int turn = dglSign(dglTurn(line.start(), line.end(), place));
    if (inwards > 0 ? turn >= 0 : turn <= 0) return false;
    const double size = std::hypot(way[0], way[1]);
    const dglPlace from = place - line.start();
    const double share = (double(from[0]) * way[0] + double(from[1]) * way[1]) / (size * size);
    if (!(share > 0 && share < 1)) return false;
    const dglPlace moved = {
        {line.start()[0] + std::llround(share * way[0] - inwards * way[1] / size),
         line.start()[1] + std::llround(share * way[1] + inwards * way[0] / size)}};
    double uv[2], point[3];
    dglTrimParameters(context_, moved, uv);
    if (dglSurfaceGetPoint(context_->surface, uv, point)) return false;
    std::array<double, 3> shared;
    if (isBend) {
      dglTrimParameters(context_, place, uv);
      if (dglSurfaceGetPoint(context_->surface, uv, shared.data())) return false;
    } else {
      shared = position->second;
    }
    if (length(dmdVector(point) - shared.data()) > 2 * context_->limits.maxChordHeight) {
      return false;
    }
    if (isBend) {
      context_->bends.insert(moved);
    } else {
      if (!context_->positions.try_emplace(moved, shared).second) return false;
      added_.push_back(moved);
    }
    place = moved;
    return true;
  }

  dglTrimContext* context_;
  std::vector<dglPlace> added_;  // places that were added to the context's positions
  std::map<std::pair<const dglTrimPolygon*, const dglTrimPolygon*>, bool> belongsInside_;
};

}  // namespace

bool dglTrimUncross(dglTrimContext* context) {
  // A face with more corners than this is left as it is. All pairs of sides are compared, which
  // would take too long, and narrow faces, for which this function is meant, have fewer corners.
  constexpr size_t kMostCorners = 3000;
  constexpr int kMostRounds = 20;  // each moves the next corners of a long crossing
  size_t corners = 0;
  for (const dglTrimPolygon& polygon : context->polygons) corners += polygon.points.size();
  if (!dglTrimPolygonsMeet(context->polygons)) return true;
  if (corners > kMostCorners) return false;
  std::vector<dglTrimPolygon> before = context->polygons;
  Uncrosser uncrosser(context);
  for (int round = 0; round < kMostRounds && uncrosser.run(); round++) {
    if (dglTrimPolygonsMeet(context->polygons)) continue;
    for (dglTrimPolygon& polygon : context->polygons) {
      const bool clockwise = polygon.clockwise;
      dglTrimOrientLoop(&polygon);  // updates the box
      polygon.clockwise = clockwise;
    }
    return true;
  }
  uncrosser.giveUp(std::move(before));
  return false;
}
