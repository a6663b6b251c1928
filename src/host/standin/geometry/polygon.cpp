#include "host/standin/geometry/polygon.h"

#include <algorithm>
#include <cmath>
#include <cstddef>

namespace host {

namespace {

// Returns twice the area of the triangle a, b, c, which is positive when c is on the left of the
// way from a to b.
double turnOf(const FlatPoint& a, const FlatPoint& b, const FlatPoint& c) {
  return (b[0] - a[0]) * (c[1] - a[1]) - (b[1] - a[1]) * (c[0] - a[0]);
}

class Filler {
 public:
  explicit Filler(const std::vector<FlatPoint>& points) : points_(points) {}

  // Joins a hole to the ring of corners that is still to be filled. The ring is cut open at a
  // corner that is visible from the hole's rightmost point, and continued round the hole (Eberly,
  // "Triangulation by ear clipping").
  void addHole(const std::vector<int>& hole) {
    const auto start = std::max_element(
        hole.begin(), hole.end(), [&](int a, int b) { return points_[a][0] < points_[b][0]; });
    const size_t bridge = findBridge(points_[*start]);
    std::vector<int> way(start, hole.end());
    way.insert(way.end(), hole.begin(), start);
    way.push_back(*start);
    way.push_back(ring_[bridge]);
    ring_.insert(ring_.begin() + static_cast<ptrdiff_t>(bridge) + 1, way.begin(), way.end());
  }

  // Adds the holes to the outline, then cuts off one corner after the other as a triangle.
  std::vector<std::array<int, 3>> fill(const std::vector<int>& outline,
                                       std::vector<std::vector<int>> holes) {
    ring_ = outline;
    const auto rightmost = [&](const std::vector<int>& hole) {
      double x = -HUGE_VAL;
      for (int i : hole) x = std::max(x, points_[i][0]);
      return x;
    };
    std::sort(holes.begin(), holes.end(),
              [&](const auto& a, const auto& b) { return rightmost(a) > rightmost(b); });
    for (const std::vector<int>& hole : holes) addHole(hole);

    std::vector<std::array<int, 3>> triangles;
    size_t at = 0, misses = 0;
    while (ring_.size() >= 3 && misses < ring_.size()) {
      at %= ring_.size();
      if (!isEar(at)) {
        at++;
        misses++;
        continue;
      }
      triangles.push_back({before(at), ring_[at], after(at)});
      ring_.erase(ring_.begin() + static_cast<ptrdiff_t>(at));
      at++;  // skips the next corner, which avoids thin triangles
      misses = 0;
    }
    return triangles;
  }

 private:
  int before(size_t i) const { return ring_[(i + ring_.size() - 1) % ring_.size()]; }
  int after(size_t i) const { return ring_[(i + 1) % ring_.size()]; }

  // Whether the corner can be cut off as a triangle. Corners on a straight line can't; they stay
  // until a neighbour is cut off.
  bool isEar(size_t i) const {
    const FlatPoint &a = points_[before(i)], &b = points_[ring_[i]], &c = points_[after(i)];
    if (!(turnOf(a, b, c) > 0)) return false;
    return std::none_of(ring_.begin(), ring_.end(), [&](int other) {
      const FlatPoint& p = points_[other];
      if (p == a || p == b || p == c) return false;
      return turnOf(a, b, p) >= 0 && turnOf(b, c, p) >= 0 && turnOf(c, a, p) >= 0;
    });
  }

  // Finds a corner of the ring to which a hole can be joined, and returns its index in the ring.
  // `point` is the hole's rightmost point. The corner lies to the right of it, and no side of the
  // ring is between them.
  size_t findBridge(const FlatPoint& point) const {
    // Find the first side of the ring that is hit by a ray from the point to the right. `found` is
    // the index of this side's right end.
    double nearest = HUGE_VAL;
    size_t found = 0;
    for (size_t i = 0; i < ring_.size(); i++) {
      const FlatPoint &a = points_[ring_[i]], &b = points_[after(i)];
      if (!(a[1] <= point[1] && b[1] >= point[1]) || a[1] == b[1]) continue;  // upwards only
      const double x = a[0] + (point[1] - a[1]) / (b[1] - a[1]) * (b[0] - a[0]);
      if (x < point[0] || x >= nearest) continue;
      nearest = x;
      found = a[0] > b[0] ? i : (i + 1) % ring_.size();
    }
    // The hole can be joined to the right end of the side that the ray hits, unless another corner
    // is in the way. Such a corner lies in the triangle between `point`, the place that the ray
    // hits, and this end. If there are several, the one whose direction from `point` is nearest to
    // the ray can be joined.
    const FlatPoint hit = {nearest, point[1]}, target = points_[ring_[found]];
    double flattest = HUGE_VAL, shortest = HUGE_VAL;
    size_t best = found;
    for (size_t i = 0; i < ring_.size(); i++) {
      const FlatPoint& p = points_[ring_[i]];
      if (p == target || p[0] < point[0] || !isWithin(p, point, hit, target)) continue;
      const double slope = std::fabs(p[1] - point[1]) / (p[0] - point[0]);
      const double way = p[0] - point[0];
      if (slope > flattest || (slope == flattest && way >= shortest)) continue;
      if (turnOf(points_[before(i)], p, points_[after(i)]) >= 0) continue;
      flattest = slope;
      shortest = way;
      best = i;
    }
    return pickCopy(best, point);
  }

  // Where a hole was joined to the ring, several corners of the ring lie at the same point. `place`
  // is the index of one of them. Returns the index of the one from which a line to `towards` starts
  // inside the area that is still to be filled.
  size_t pickCopy(size_t place, const FlatPoint& towards) const {
    for (size_t i = 0; i < ring_.size(); i++) {
      if (ring_[i] != ring_[place]) continue;
      const FlatPoint &a = points_[before(i)], &b = points_[ring_[i]], &c = points_[after(i)];
      const bool isLeftOfIn = turnOf(a, b, towards) > 0, isLeftOfOut = turnOf(b, c, towards) > 0;
      if (turnOf(a, b, c) > 0 ? isLeftOfIn && isLeftOfOut : isLeftOfIn || isLeftOfOut) return i;
    }
    return place;
  }

  static bool isWithin(const FlatPoint& p, const FlatPoint& a, const FlatPoint& b,
                       const FlatPoint& c) {
    const double x = turnOf(a, b, p), y = turnOf(b, c, p), z = turnOf(c, a, p);
    return (x >= 0 && y >= 0 && z >= 0) || (x <= 0 && y <= 0 && z <= 0);
  }

  const std::vector<FlatPoint>& points_;
  std::vector<int> ring_;  // places in points_, round all that is left to fill
};

// A range of y. Most segments and contours lie above or below each other, which is found quickly.
struct Height {
  double low = HUGE_VAL, high = -HUGE_VAL;

  void add(double y) {
    low = std::min(low, y);
    high = std::max(high, y);
  }
};

struct Segment {
  FlatPoint from, to;
  size_t contour;
  Height height;
};

bool cross(const Segment& a, const Segment& b) {
  return turnOf(a.from, a.to, b.from) * turnOf(a.from, a.to, b.to) < 0 &&
         turnOf(b.from, b.to, a.from) * turnOf(b.from, b.to, a.to) < 0;
}

// Whether two segments lie on one line and have more than a point in common.
bool overlap(const Segment& a, const Segment& b) {
  return turnOf(a.from, a.to, b.from) == 0 && turnOf(a.from, a.to, b.to) == 0 &&
         std::max(a.from, b.from) < std::min(a.to, b.to);
}

// Whether the point is inside the contour. A ray from the point to the right then crosses an odd
// number of the contour's sides.
bool isInside(const FlatPoint& point, const std::vector<FlatPoint>& contour) {
  bool isOdd = false;
  for (size_t i = 0; i < contour.size(); i++) {
    const FlatPoint &a = contour[i], &b = contour[(i + 1) % contour.size()];
    if ((a[1] > point[1]) == (b[1] > point[1])) continue;
    if (point[0] < a[0] + (point[1] - a[1]) / (b[1] - a[1]) * (b[0] - a[0])) isOdd = !isOdd;
  }
  return isOdd;
}

}  // namespace

std::vector<std::array<int, 3>> fillPolygon(const std::vector<FlatPoint>& points,
                                            const std::vector<std::vector<int>>& contours) {
  return Filler(points).fill(contours[0], {contours.begin() + 1, contours.end()});
}

MisplacedContour findMisplaced(const std::vector<std::vector<FlatPoint>>& contours) {
  std::vector<Segment> segments;  // each runs from left to right
  std::vector<Height> heights(contours.size());
  for (size_t place = 0; place < contours.size(); place++) {
    const std::vector<FlatPoint>& contour = contours[place];
    for (size_t i = 0; i < contour.size(); i++) {
      const auto [from, to] = std::minmax(contour[i], contour[(i + 1) % contour.size()]);
      segments.push_back({from, to, place, {std::min(from[1], to[1]), std::max(from[1], to[1])}});
      heights[place].add(contour[i][1]);
    }
  }
  std::sort(segments.begin(), segments.end(),
            [](const Segment& a, const Segment& b) { return a.from < b.from; });
  for (size_t i = 0; i < segments.size(); i++) {
    for (size_t j = i + 1; j < segments.size() && segments[j].from[0] <= segments[i].to[0]; j++) {
      const Height &here = segments[i].height, &there = segments[j].height;
      if (there.low > here.high || there.high < here.low) continue;
      const size_t one = segments[i].contour, other = segments[j].contour;
      const bool withOutline = std::min(one, other) == 0;
      if (cross(segments[i], segments[j])) {
        if (one == other) return {one, "crosses itself"};
        return {std::max(one, other), withOutline ? "crosses the outline" : "crosses another"};
      }
      // Two contours with a common side would leave a wall without thickness, so this is an error
      // in the model file.
      if (one != other && overlap(segments[i], segments[j])) {
        return {std::max(one, other),
                withOutline ? "has a side on the outline" : "has a side on another"};
      }
    }
  }

  // No contour crosses another here, so the middle of one side tells whether a whole contour lies
  // inside another.
  for (size_t hole = 1; hole < contours.size(); hole++) {
    const FlatPoint &a = contours[hole][0], &b = contours[hole][1];
    const FlatPoint middle = {(a[0] + b[0]) / 2, (a[1] + b[1]) / 2};
    if (!isInside(middle, contours[0])) return {hole, "lies outside the outline"};
    for (size_t other = 1; other < contours.size(); other++) {
      if (middle[1] < heights[other].low || middle[1] > heights[other].high) continue;
      if (other != hole && isInside(middle, contours[other])) return {hole, "lies within another"};
    }
  }
  return {0, nullptr};
}

}  // namespace host
