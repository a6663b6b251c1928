// A loop is cut along diagonals until only triangles are left.
//
// A diagonal starts at the straightest corner, or next to the sharpest one, and leaves it as nearly
// at a right angle as possible. This search visits all corners for each diagonal, so large loops
// are first reduced by cutting off ears (polygon_ears.h).

#include "mesh/dot/polygon.h"

#include <algorithm>
#include <array>
#include <cmath>
#include <limits>
#include <map>
#include <numbers>
#include <vector>

#include "mesh/dot/group.h"
#include "mesh/dot/polygon_ears.h"
#include "mesh/dot/triangle.h"
#include "mesh/dot/vertex.h"

int dotOrient2d(const double a[2], const double b[2], const double c[2]) {
  const double ab[2] = {b[0] - a[0], b[1] - a[1]};
  const double ac[2] = {c[0] - a[0], c[1] - a[1]};
  const double bc[2] = {c[0] - b[0], c[1] - b[1]};
  // Both expressions are twice the area of the triangle a, b, c, but they are rounded differently;
  // the larger result is more reliable.
  const double atA = ab[0] * ac[1] - ab[1] * ac[0];
  const double atB = ab[0] * bc[1] - ab[1] * bc[0];
  const double area = std::fabs(atA) > std::fabs(atB) ? atA : atB;
  return area > 0 ? DOT_LEFT : area < 0 ? DOT_RIGHT : DOT_STRAIGHT;
}

int dotSegmentsIntersect2d(const double a[2], const double b[2], const double c[2],
                           const double d[2]) {
  const double e[2] = {b[0] - a[0], b[1] - a[1]};
  const double f[2] = {d[0] - c[0], d[1] - c[1]};
  const double area = f[0] * e[1] - f[1] * e[0];
  if (area == 0) return DOT_MEET_NOT;

  // From this position on the segment, the place where the segments meet is measured from the
  // segment's end instead of its start. So it is exactly 0 when they touch at the end.
  constexpr double kNearEnd = 0.9;
  const auto cross = [](const double p[2], const double q[2], const double v[2]) {
    return (q[1] - p[1]) * v[0] - (q[0] - p[0]) * v[1];
  };
  const double t = cross(a, c, f) / area;
  if (t < 0) return DOT_MEET_NOT;
  if (t == 0) return DOT_MEET_AT_A;
  if (t > kNearEnd) {
    const double left = -cross(b, d, f) / area;
    if (left < 0) return DOT_MEET_NOT;
    if (left == 0) return DOT_MEET_AT_B;
  }
  const double s = cross(a, c, e) / area;
  if (s < 0) return DOT_MEET_NOT;
  if (s == 0) return DOT_MEET_AT_C;
  if (s <= kNearEnd) return DOT_MEET_INSIDE;
  const double left = -cross(b, d, e) / area;
  return left > 0 ? DOT_MEET_INSIDE : left < 0 ? DOT_MEET_NOT : DOT_MEET_AT_D;
}

namespace {

constexpr size_t kSmallLoop = 48;  // greatest number of corners for which only diagonals are used

bool samePoint(const dotPolygonCorner& a, const dotPolygonCorner& b) {
  return a.point[0] == b.point[0] && a.point[1] == b.point[1];
}

int orient(const dotPolygonCorner& a, const dotPolygonCorner& b, const dotPolygonCorner& c) {
  return dotOrient2d(a.point, b.point, c.point);
}

// Later steps assume that the interior lies to the left of each edge. A clockwise loop, such as one
// half of a figure of eight, is therefore mirrored before it is cut.
void makeCounterClockwise(std::vector<dotPolygonCorner>* loop) {
  const double* origin = loop->front().point;
  double area = 0;
  for (size_t i = 2; i < loop->size(); i++) {
    const double *b = (*loop)[i - 1].point, *c = (*loop)[i].point;
    area += (b[0] - origin[0]) * (c[1] - origin[1]) - (b[1] - origin[1]) * (c[0] - origin[0]);
  }
  if (area >= 0) return;
  for (dotPolygonCorner& corner : *loop) corner.point[0] = -corner.point[0];
}

bool hasRepeatedPoint(const std::vector<dotPolygonCorner>& loop) {
  for (size_t i = 0; i < loop.size(); i++) {
    for (size_t j = i + 1; j < loop.size(); j++) {
      if (samePoint(loop[i], loop[j])) return true;
    }
  }
  return false;
}

// Whether the corner `other` lies to the left of a path that leads from `from` over `corner` to
// `to`.
bool isLeftOfWay(const dotPolygonCorner& from, const dotPolygonCorner& corner,
                 const dotPolygonCorner& to, const dotPolygonCorner& other) {
  const bool first = orient(from, corner, other) == DOT_LEFT;
  const bool second = orient(corner, to, other) == DOT_LEFT;
  return orient(from, corner, to) == DOT_RIGHT ? first || second : first && second;
}

struct Diagonal {
  int low, high;
};

// Finds a diagonal that cuts a small counter-clockwise loop in two. Corners may be misplaced by
// `rounding`, so diagonals that pass others within this distance are only taken if there is no
// better one: the corners beside them may lie on a line, and nothing would be left to cut there.
class DiagonalSearch {
 public:
  DiagonalSearch(const dotPolygonCorner* loop, int count, double rounding)
      : loop_(loop), count_(count), rounding_(rounding) {}

  // Finds the best diagonal. Returns false if there is none; `useless` is then the index of a
  // corner that can be removed from the loop.
  bool run(Diagonal* diagonal, int* useless) const {
    const Start start = chooseStart();
    for (int i = 0; rounding_ > 0 && i < count_; i++) {
      if (findFrom(wrap(start.first + i), rounding_, diagonal)) return true;
    }
    if (findFrom(start.first, 0, diagonal)) return true;
    if (start.second == kNone) {  // start.first is an ear
      const int before = wrap(start.first - 1), after = wrap(start.first + 1);
      *diagonal = {std::min(before, after), std::max(before, after)};
      return true;
    }
    *useless = start.second;
    return findFrom(start.second, 0, diagonal);
  }

 private:
  static constexpr int kNone = -1;
  struct Start {
    int first, second;
  };
  struct Vector {
    double x, y;
  };

  int wrap(int i) const { return i < 0 ? i + count_ : i >= count_ ? i - count_ : i; }
  const dotPolygonCorner& at(int i) const { return loop_[wrap(i)]; }

  // Returns the unit vector from one corner to another, and their distance.
  Vector direction(int from, int to, double* distance) const {
    const double *a = at(from).point, *b = at(to).point;
    const Vector v = {b[0] - a[0], b[1] - a[1]};
    *distance = std::sqrt(v.x * v.x + v.y * v.y);
    return *distance > 0 ? Vector{v.x / *distance, v.y / *distance} : Vector{0, 0};
  }

  // Chooses the corner at which the search for a diagonal starts: the one whose two edges are most
  // nearly parallel. If the edges fold back into a spike, the far end of the longer edge is tried
  // first.
  Start chooseStart() const {
    double best = -1, inLength, outLength;
    Start start = {0, kNone};
    Vector in = direction(-1, 0, &inLength);
    for (int i = 0; i < count_; i++) {
      const Vector out = direction(i, i + 1, &outLength);
      const double cosine = in.x * out.x + in.y * out.y;
      if (std::fabs(cosine) > best) {
        best = std::fabs(cosine);
        const bool isSpike = cosine < 0 && in.x * out.y - in.y * out.x >= 0;
        start = isSpike ? Start{wrap(inLength > outLength ? i - 1 : i + 1), i} : Start{i, kNone};
      }
      in = out;
      inLength = outLength;
    }
    return start;
  }

  // Finds the diagonal from `start` that is most nearly at a right angle to the loop there; among
  // directions that differ by less than ten degrees, a short diagonal is preferred. Returns false
  // if there is no diagonal from `start` that passes all other corners at more than `margin`.
  bool findFrom(int start, double margin, Diagonal* diagonal) const {
    constexpr double kTenDegrees = 0.17453;
    double length;
    const Vector in = direction(start - 1, start, &length);
    const Vector out = direction(start, start + 1, &length);
    Vector along = {in.x + out.x, in.y + out.y};
    length = std::sqrt(along.x * along.x + along.y * along.y);
    if (length == 0) return false;
    if (count_ == 4) {  // there is only one diagonal
      const int other = (start + 2) % 4;
      *diagonal = {std::min(start, other), std::max(start, other)};
      return !samePoint(at(start), at(other)) && isValid(*diagonal, margin);
    }
    along = {along.x / length, along.y / length};

    bool found = false;
    double bestAngle = 2, bestDeviation = 4, bestDistance = 0;
    for (int i = 0; i < count_; i++) {
      const int apart = std::abs(i - start);
      if (apart < 2 || apart > count_ - 2) continue;
      double distance;
      const Vector to = direction(start, i, &distance);
      if (distance == 0) continue;
      const double angle = std::acos(std::clamp(to.x * along.x + to.y * along.y, -1.0, 1.0));
      const double deviation = std::fabs(angle - std::numbers::pi / 2);
      const bool isStraighter = deviation < bestDeviation - kTenDegrees;
      const bool isNearer = std::fabs(angle - bestAngle) < kTenDegrees && distance < bestDistance;
      if (!isStraighter && !isNearer) continue;
      const Diagonal candidate = {std::min(start, i), std::max(start, i)};
      if (!isValid(candidate, margin)) continue;
      found = true;
      *diagonal = candidate;
      bestDistance = distance;
      if (deviation < bestDeviation) {
        bestAngle = angle;
        bestDeviation = deviation;
      }
    }
    return found;
  }

  bool isValid(Diagonal d, double margin) const {
    return leavesInside(d.low, d.high) && leavesInside(d.high, d.low) &&
           !meetsEdges(d, d.low + 1, d.high - 1) &&
           !meetsEdges(d, d.high + 1, d.low - 1 + count_) && !(margin > 0 && passes(d, margin));
  }

  // Whether a diagonal passes another corner within `margin`.
  bool passes(Diagonal d, double margin) const {
    double size;
    const Vector along = direction(d.low, d.high, &size);
    const double* start = at(d.low).point;
    for (int i = 0; i < count_; i++) {
      if (i == d.low || i == d.high) continue;
      const Vector way = {at(i).point[0] - start[0], at(i).point[1] - start[1]};
      const double ahead = way.x * along.x + way.y * along.y;
      const double aside = std::fabs(way.y * along.x - way.x * along.y);
      if (ahead > 0 && ahead < size && aside <= margin) return true;
    }
    return false;
  }

  bool leavesInside(int from, int to) const {
    return isLeftOfWay(at(from - 1), at(from), at(from + 1), at(to));
  }

  // Whether a diagonal crosses one of the loop's edges between the corners `begin` and `end`. An
  // edge that only touches an end of the diagonal doesn't count: it belongs to another part of the
  // loop that passes through the same point.
  bool meetsEdges(Diagonal d, int begin, int end) const {
    for (int i = begin; i < end; i++) {
      if (dotSegmentsIntersect2d(at(d.low).point, at(d.high).point, at(i).point, at(i + 1).point) >=
          DOT_MEET_AT_C) {
        return true;
      }
    }
    return false;
  }

  const dotPolygonCorner* loop_;
  int count_;
  double rounding_;
};

class Cutter {
 public:
  // `rounding` is the distance by which rounding may have moved the corners in the plane.
  Cutter(dotOctree* octree, uint32_t flags, dotGroup* group, const double* normal,
         dotTriangle** chain, double rounding = 0)
      : octree_(octree),
        flags_(flags),
        group_(group),
        normal_(normal),
        chain_(chain),
        rounding_(rounding) {
    const bool isRecorded = group && group->flags & DOT_GROUP_TRIANGLES_RECORDED;
    if (isRecorded && !(flags & DOT_POLYGON_CHECK)) {
      dotGroupClearRecords(group, DOT_RECORDS_TRIANGLES);
    }
  }

  // A cutter that creates no triangles in the mesh. It appends the corners of each triangle to
  // `places`, as indices in the caller's loop. dotPolygonCut uses it.
  Cutter(uint32_t flags, std::vector<std::array<int32_t, 3>>* places)
      : flags_(flags), places_(places) {}

  // Cut a loop into triangles; splitLoops also handles a loop that touches itself. Both overwrite
  // the loop and return false if it couldn't be cut.
  bool splitLoops(std::vector<dotPolygonCorner>* loop);
  bool cutSimple(std::vector<dotPolygonCorner>* loop);

 private:
  bool isTolerant() const { return flags_ & DOT_POLYGON_TOLERANT; }
  // Whether to go on after a part of the loop couldn't be cut. Never with DOT_POLYGON_CHECK, where
  // a single wrong triangle makes the whole check fail.
  bool forgives() const { return isTolerant() && !(flags_ & DOT_POLYGON_CHECK); }

  bool cut(dotPolygonCorner* loop, int count);
  bool emit(const dotPolygonCorner& a, const dotPolygonCorner& b, const dotPolygonCorner& c);
  bool facesNormal(const float normal[3]) const {
    return normal[0] * normal_[0] + normal[1] * normal_[1] + normal[2] * normal_[2] > 0;
  }

  dotOctree* octree_ = nullptr;
  uint32_t flags_;
  dotGroup* group_ = nullptr;
  const double* normal_ = nullptr;
  dotTriangle** chain_ = nullptr;
  double rounding_ = 0;
  std::vector<std::array<int32_t, 3>>* places_ = nullptr;
};

bool Cutter::emit(const dotPolygonCorner& a, const dotPolygonCorner& b, const dotPolygonCorner& c) {
  if (places_) {
    places_->push_back({a.place, b.place, c.place});
    return true;
  }
  dotVertex *va = a.vertex, *vb = b.vertex, *vc = c.vertex;
  if ((flags_ & DOT_POLYGON_POINTS) && (va == vb || vb == vc || vc == va)) return true;
  if (flags_ & DOT_POLYGON_CHECK) {
    float normal[3];
    dotCalcNormal(normal, va->coord->pos, vb->coord->pos, vc->coord->pos);
    return !normal_ || facesNormal(normal);
  }

  if (flags_ & DOT_POLYGON_REVERSE) std::swap(vb, vc);
  dotTriangle* triangle = dotTriangleCreate(octree_, group_, va, vb, vc);
  if (!triangle) return isTolerant();
  const bool faces = !normal_ || facesNormal(dotTriangleNormal(triangle));
  if (!faces && isTolerant() && (flags_ & DOT_POLYGON_WIDE)) {
    dotTriangleDelete(triangle);
    return true;
  }
  if (chain_) {
    triangle->stripNext = *chain_;
    *chain_ = triangle;
  }
  return faces || isTolerant();
}

// Cuts the inside of a loop into triangles. Returns false if that fails. The loop may pass through
// a point twice. There it is first split into two loops, and each is cut into triangles. But if
// each of the two paths through the point lies to the right of the other, one part of the loop is a
// hole in the other. Then the loop isn't split, since its inside is connected.
bool Cutter::splitLoops(std::vector<dotPolygonCorner>* whole) {
  const std::vector<dotPolygonCorner>& loop = *whole;
  if (loop.size() <= kSmallLoop && !hasRepeatedPoint(loop)) return cutSimple(whole);
  makeCounterClockwise(whole);
  using Point = std::pair<double, double>;
  std::map<Point, std::vector<size_t>> places;  // indices in `open` of the corners at each point
  const auto pointOf = [](const dotPolygonCorner& c) { return Point(c.point[0], c.point[1]); };

  std::vector<dotPolygonCorner> open;
  for (size_t i = 0; i < loop.size(); i++) {
    const dotPolygonCorner& corner = loop[i];
    const dotPolygonCorner& next = loop[(i + 1) % loop.size()];
    std::vector<size_t>& earlier = places[pointOf(corner)];
    if (!earlier.empty() && !isTolerant()) return false;
    const auto closesAt = [&](size_t start) {
      if (open.size() - start <= 2) return true;  // the loop only runs there and back
      const dotPolygonCorner& before = start > 0 ? open[start - 1] : loop.back();
      const dotPolygonCorner &after = open[start + 1], &last = open.back();
      return isLeftOfWay(before, corner, after, last) || isLeftOfWay(before, corner, after, next) ||
             isLeftOfWay(last, corner, next, before) || isLeftOfWay(last, corner, next, after);
    };
    const auto start = std::find_if(earlier.rbegin(), earlier.rend(), closesAt);
    if (start == earlier.rend()) {
      earlier.push_back(open.size());
      open.push_back(corner);
      continue;
    }
    const size_t begin = *start;
    if (open.size() - begin > 2) {
      std::vector<dotPolygonCorner> closed(open.begin() + begin, open.end());
      if (!cutSimple(&closed)) return false;
    }
    while (open.size() > begin + 1) {
      places[pointOf(open.back())].pop_back();
      open.pop_back();
    }
  }
  return open.size() < 3 || cutSimple(&open);
}

bool Cutter::cutSimple(std::vector<dotPolygonCorner>* loop) {
  makeCounterClockwise(loop);
  if (loop->size() > kSmallLoop) {
    const auto take = [this](const dotPolygonCorner& a, const dotPolygonCorner& b,
                             const dotPolygonCorner& c) { return emit(a, b, c) || forgives(); };
    if (!dotPolygonCutEars(loop, kSmallLoop, isTolerant(), take)) return false;
  }
  return cut(loop->data(), static_cast<int>(loop->size())) || forgives();
}

// Cuts a loop of `count` corners into triangles and overwrites it. Returns false if that fails.
bool Cutter::cut(dotPolygonCorner* loop, int count) {
  const auto removeBetween = [&](int low, int high) {
    std::copy(loop + high, loop + count, loop + low + 1);
    count -= high - low - 1;
  };
  while (count > 3) {
    Diagonal diagonal;
    int useless;
    if (!DiagonalSearch(loop, count, rounding_).run(&diagonal, &useless)) {
      if (!isTolerant()) return false;
      removeBetween(useless - 1, useless + 1);
      continue;
    }
    const auto [low, high] = diagonal;
    const dotPolygonCorner ends[2] = {loop[low], loop[high]};
    if (!cut(loop + low, high - low + 1) && !forgives()) return false;
    loop[low] = ends[0];
    loop[high] = ends[1];
    removeBetween(low, high);
  }
  return emit(loop[0], loop[1], loop[2]);
}

std::vector<dotPolygonCorner> makeLoop(int32_t count, dotVertex* const* vertices,
                                       const double (*points)[2]) {
  std::vector<dotPolygonCorner> loop(std::max(count, 0));
  for (int32_t i = 0; i < count; i++) {
    loop[i].vertex = vertices[i];
    if (points) std::copy_n(points[i], 2, loop[i].point);
  }
  return loop;
}

// Removes each corner that equals its predecessor; `alike` compares two corners. Returns false if
// there was such a corner, unless `tolerant` allows that.
template <class Alike>
bool dropRepeated(std::vector<dotPolygonCorner>* loop, bool tolerant, Alike alike) {
  const size_t count = loop->size();
  loop->erase(std::unique(loop->begin(), loop->end(), alike), loop->end());
  while (loop->size() > 1 && alike(loop->back(), loop->front())) loop->pop_back();
  return tolerant || loop->size() == count;
}

// Computes the unit normal of the loop from its area along each axis. Returns false if the area is
// zero.
bool calcNormal(const std::vector<dotPolygonCorner>& loop, double normal[3]) {
  const float* origin = loop[0].vertex->coord->pos;
  double u[3], v[3];
  std::fill_n(normal, 3, 0.0);
  for (size_t i = 1; i < loop.size(); i++) {
    for (int k = 0; k < 3; k++) v[k] = double{loop[i].vertex->coord->pos[k]} - origin[k];
    if (i > 1) {
      normal[0] += u[1] * v[2] - u[2] * v[1];
      normal[1] += u[2] * v[0] - u[0] * v[2];
      normal[2] += u[0] * v[1] - u[1] * v[0];
    }
    std::copy_n(v, 3, u);
  }
  const double length = std::hypot(normal[0], normal[1], normal[2]);
  if (!(length > 0)) return false;
  for (int k = 0; k < 3; k++) normal[k] /= length;
  return true;
}

// Projects the positions of the loop onto the plane with this normal and stores the two coordinates
// there in each corner. Returns false if the normal is zero.
bool project(std::vector<dotPolygonCorner>* loop, const double normal[3]) {
  // Find a direction in the plane: swapping the normal's largest component m and its neighbour l,
  // and changing one sign, gives a vector perpendicular to the normal.
  int m = 0;
  if (std::fabs(normal[1]) > std::fabs(normal[m])) m = 1;
  if (std::fabs(normal[2]) > std::fabs(normal[m])) m = 2;
  const int l = (m + 2) % 3;
  double u[3] = {};
  u[m] = normal[l];
  u[l] = -normal[m];
  const double v[3] = {normal[1] * u[2] - normal[2] * u[1], normal[2] * u[0] - normal[0] * u[2],
                       normal[0] * u[1] - normal[1] * u[0]};
  const double lengthU = std::hypot(u[0], u[1], u[2]), lengthV = std::hypot(v[0], v[1], v[2]);
  if (!(lengthU > 0) || !(lengthV > 0)) return false;
  for (dotPolygonCorner& corner : *loop) {
    const float* p = corner.vertex->coord->pos;
    corner.point[0] = (u[0] * p[0] + u[1] * p[1] + u[2] * p[2]) / lengthU;
    corner.point[1] = (v[0] * p[0] + v[1] * p[1] + v[2] * p[2]) / lengthV;
  }
  return true;
}

// Returns the distance by which a corner may miss its place because positions have single
// precision.
double roundingOf(const std::vector<dotPolygonCorner>& loop) {
  float largest = 0;
  for (const dotPolygonCorner& corner : loop) {
    for (const float x : corner.vertex->coord->pos) largest = std::max(largest, std::fabs(x));
  }
  return double{largest} * std::numeric_limits<float>::epsilon();
}

// Marks positions for removal (see dotPolygonMarks): those candidates that lie to the left of the
// line from the first to the last corner, between its ends. With `wide` (DOT_POLYGON_WIDE) they may
// lie somewhat beyond the ends, and only one end has to be a position that is kept.
void markBesideClosingEdge(const std::vector<dotPolygonCorner>& loop, bool wide,
                           dotPolygonMarks* marks) {
  const auto markOf = [](const dotPolygonCorner& c) {
    return static_cast<int32_t>(c.vertex->coord->mark);
  };
  const dotPolygonCorner &first = loop.front(), &last = loop.back();
  const int kept = (markOf(first) == 1) + (markOf(last) == 1);
  if (kept < (wide ? 1 : 2)) return;

  const double e[2] = {last.point[0] - first.point[0], last.point[1] - first.point[1]};
  const double square = e[0] * e[0] + e[1] * e[1];
  const double margin = wide ? 0.707 * square : 0;
  for (size_t i = loop.size() - 2; i > 0; i--) {
    if (markOf(loop[i]) != 2) continue;
    const double d[2] = {loop[i].point[0] - first.point[0], loop[i].point[1] - first.point[1]};
    const double along = d[0] * e[0] + d[1] * e[1];
    if (d[1] * e[0] - d[0] * e[1] < 0 || along < -margin || along > square + margin) continue;
    uint64_t& mark = loop[i].vertex->coord->mark;
    mark = (mark & ~uint64_t{0xFFFFFFFF}) | static_cast<uint32_t>(marks->value);
    marks->count++;
  }
}

bool isFinite(const dotPolygonCorner& corner) {
  const float* pos = corner.vertex->coord->pos;
  return std::isfinite(pos[0]) && std::isfinite(pos[1]) && std::isfinite(pos[2]) &&
         std::isfinite(corner.point[0]) && std::isfinite(corner.point[1]);
}

}  // namespace

int dotPolygonTriangulate(dotOctree* octree, uint32_t flags, dotGroup* group, int32_t count,
                          dotVertex* const* vertices, const double (*points)[2],
                          const double normal[3], dotTriangle** chain, dotPolygonMarks* marks) {
  const bool tolerant = flags & DOT_POLYGON_TOLERANT;
  if (!points) flags &= ~DOT_POLYGON_POINTS;
  std::vector<dotPolygonCorner> loop = makeLoop(count, vertices, points);

  const size_t unusable = std::erase_if(loop, [](const auto& corner) { return !isFinite(corner); });
  if (unusable && !tolerant) return -1;
  const auto sameVertex = [flags](const dotPolygonCorner& a, const dotPolygonCorner& b) {
    return flags & DOT_POLYGON_POINTS ? a.vertex == b.vertex : a.vertex->coord == b.vertex->coord;
  };
  if (!dropRepeated(&loop, tolerant, sameVertex) || loop.size() < 3) return -1;

  double ownNormal[3], rounding = 0;
  if (!points) {
    rounding = roundingOf(loop);
    if (!normal) {
      if (!calcNormal(loop, ownNormal)) return -1;
      normal = ownNormal;
    }
    if (!project(&loop, normal)) return -1;
  }
  if (!dropRepeated(&loop, tolerant, samePoint) || loop.size() < 3) return -1;

  if (marks && flags & DOT_POLYGON_MARK) {
    markBesideClosingEdge(loop, flags & DOT_POLYGON_WIDE, marks);
  }
  return Cutter(octree, flags, group, normal, chain, rounding).splitLoops(&loop) ? 0 : -1;
}

bool dotPolygonCut(uint32_t flags, std::vector<dotPolygonCorner>* loop,
                   std::vector<std::array<int32_t, 3>>* triangles) {
  const bool isTolerant = flags & DOT_POLYGON_TOLERANT;
  const bool isFinite = std::all_of(loop->begin(), loop->end(), [](const dotPolygonCorner& c) {
    return std::isfinite(c.point[0]) && std::isfinite(c.point[1]);
  });
  return isFinite && dropRepeated(loop, isTolerant, samePoint) && loop->size() > 2 &&
         Cutter(flags & DOT_POLYGON_TOLERANT, triangles).splitLoops(loop);
}

int dotPolygonSplitLoops(dotOctree* octree, uint32_t flags, dotGroup* group, int32_t count,
                         dotVertex* const* vertices, const double (*points)[2],
                         const double normal[3], dotTriangle** chain) {
  std::vector<dotPolygonCorner> loop = makeLoop(count, vertices, points);
  return Cutter(octree, flags, group, normal, chain).splitLoops(&loop) ? 0 : -1;
}

int dotPolygonTriangulateSimple(dotOctree* octree, uint32_t flags, dotGroup* group, int32_t count,
                                dotVertex* const* vertices, const double (*points)[2],
                                const double normal[3], dotTriangle** chain) {
  std::vector<dotPolygonCorner> loop = makeLoop(count, vertices, points);
  return Cutter(octree, flags, group, normal, chain).cutSimple(&loop) ? 0 : -1;
}
