#include "geometry/dgl/tessellation/grid_line.h"

#include <algorithm>
#include <cassert>
#include <cmath>
#include <vector>

#include "geometry/dgl/tessellation/trim.h"

namespace {

// The surface is divided into squares by lines along u and v. This is a side of a polygon, prepared
// for finding where it crosses the lines along u (or v). Its lower end is the one with the smaller
// v (or u). `run` is its extent along the lines, and rise() its extent across them.
struct Segment {
  int64_t low;
  int64_t high;
  int64_t start;  // position of the lower end along the line
  int64_t run;
  int32_t polygon;
  int32_t number;
  bool ascends;  // the polygon runs from the lower to the upper end

  int64_t rise() const { return high - low; }
};

std::vector<Segment> listSegments(const std::vector<dglTrimPolygon>& polygons, int direction) {
  const int along = direction, across = !direction;
  std::vector<Segment> segments;
  for (size_t k = 0; k < polygons.size(); k++) {
    const std::vector<dglPlace>& points = polygons[k].points;
    for (size_t i = 0; i < points.size(); i++) {
      const dglPlace &a = points[i], &b = points[i + 1 < points.size() ? i + 1 : 0];
      if (a[across] == b[across]) continue;
      const bool ascends = a[across] < b[across];
      const dglPlace &lower = ascends ? a : b, &upper = ascends ? b : a;
      segments.push_back({lower[across], upper[across], lower[along], upper[along] - lower[along],
                          static_cast<int32_t>(k), static_cast<int32_t>(i), ascends});
    }
  }
  std::sort(segments.begin(), segments.end(),
            [](const Segment& a, const Segment& b) { return a.low < b.low; });
  return segments;
}

// The place where a side of a polygon crosses a line of the lattice, which divides the surface into
// squares. `line` is the position of that line across its direction.
struct Passage {
  const Segment* segment;
  int64_t height;   // above the segment's lower end
  double estimate;  // of the place on the line, to a small part of a quantum

  Passage(const Segment* segment, int64_t line)
      : segment(segment),
        height(line - segment->low),
        estimate(segment->start + static_cast<double>(height) / segment->rise() * segment->run) {}

  int64_t place() const {
    if (height == 0) return segment->start;
    const int64_t rise = segment->rise();
    return segment->start + dglDivideRounded(dglWide{height} * segment->run, rise);
  }

  // Compares the position at which the segment crosses the line with `place`, another position on
  // the line. Returns a negative number when the segment crosses before `place`, 0 when it crosses
  // exactly there, and a positive number when it crosses behind it. No rounding affects the result.
  int compareWith(int64_t place) const {
    return dglSign(dglWide{segment->start - place} * segment->rise() +
                   dglWide{height} * segment->run);
  }
};

// Lines along u and v divide the surface into squares. Sorts the places where polygons cross such a
// line, exactly by their positions on it. What counts is an imaginary line right beside it
// (grid_line.h). So crossings at the same place are sorted by the slopes of their segments, which
// cross the imaginary line at different places.
class Order {
 public:
  explicit Order(int side) : outwards_(side ? 1 : -1) {}

  bool operator()(const Passage& a, const Passage& b) const {
    constexpr double kClear = 2;  // in quanta: far more than the estimates are wrong
    if (std::fabs(a.estimate - b.estimate) > kClear) return a.estimate < b.estimate;
    const Segment &s = *a.segment, &t = *b.segment;
    const dglWide apart = dglWide{s.start - t.start} * s.rise() * t.rise() +
                          dglWide{a.height} * s.run * t.rise() -
                          dglWide{b.height} * t.run * s.rise();
    if (apart != 0) return apart < 0;
    const dglWide slopes = dglWide{s.run} * t.rise() - dglWide{t.run} * s.rise();
    if (slopes != 0) return outwards_ * dglSign(slopes) < 0;
    return a.segment < b.segment;
  }

 private:
  int outwards_;
};

// Lines along u and v, the lattice, divide the surface into squares. Finds the places where
// polygons cross one side of a square. They are computed for an imaginary line right beside this
// side (grid_line.h). The imaginary lines beside lines along v are closer to the squares' corners
// than those beside lines along u. So a polygon that enters a square exactly at a corner crosses
// only the square's side along v.
class EdgeMarker {
 public:
  EdgeMarker(const std::vector<Passage>& passages, int direction, int side)
      : passages_(passages), along_(direction), outwards_(side ? 1 : -1) {}

  // The lattice divides the surface into squares, and the crossings on one of its lines are sorted
  // by position. Returns the index of the first crossing on the square's side that begins at the
  // point `corner`. findFrom() gives the end of that side's crossings.
  int32_t findBehind(int64_t corner) const {
    return find([this, corner](const Passage& p) {
      const int at = p.compareWith(corner);
      return at < 0 || (at == 0 && (along_ == 0 || outwards_ * dglSign(p.segment->run) <= 0));
    });
  }
  // The lattice divides the surface into squares, and the crossings on one of its lines are sorted
  // by position. Returns the index after that of the last crossing on the square's side that ends
  // at the point `corner`.
  int32_t findFrom(int64_t corner) const {
    return find([this, corner](const Passage& p) {
      const int at = p.compareWith(corner);
      return at < 0 || (at == 0 && along_ == 1 && outwards_ * dglSign(p.segment->run) < 0);
    });
  }

 private:
  template <class IsBefore>
  int32_t find(IsBefore isBefore) const {
    return static_cast<int32_t>(std::partition_point(passages_.begin(), passages_.end(), isBefore) -
                                passages_.begin());
  }

  const std::vector<Passage>& passages_;
  int along_;
  int outwards_;
};

// Returns the edges of the lattice (the sides of the squares into which the surface is divided)
// along u (`direction` 0) or v (1), sorted by line and then by their position on the line.
std::vector<dglGridEdge*> listEdges(dglGrid* grid, int direction) {
  std::vector<dglGridEdge*> edges;
  for (dglGridEdge& edge : grid->edges[direction]) edges.push_back(&edge);
  std::sort(edges.begin(), edges.end(), [direction](const dglGridEdge* a, const dglGridEdge* b) {
    const dglPlace &p = a->start->place, &q = b->start->place;
    return p[!direction] != q[!direction] ? p[!direction] < q[!direction]
                                          : p[direction] < q[direction];
  });
  return edges;
}

// Turns polygon corners that lie on a line of the lattice along u (`direction` 0) or v (1), which
// divides the surface into squares, into points of the lattice, as the squares on both sides need
// them. False where the surface has no point.
bool insertCorners(dglTrimContext* context, int direction) {
  const int along = direction, across = !direction;
  const auto isBefore = [=](const dglPlace& a, const dglPlace& b) {
    return a[across] != b[across] ? a[across] < b[across] : a[along] < b[along];
  };
  std::vector<dglPlace> corners;
  for (const dglTrimPolygon& polygon : context->polygons) {
    corners.insert(corners.end(), polygon.points.begin(), polygon.points.end());
  }
  std::sort(corners.begin(), corners.end(), isBefore);
  corners.erase(std::unique(corners.begin(), corners.end()), corners.end());

  auto corner = corners.begin();
  for (dglGridEdge* edge : listEdges(&context->grid, direction)) {
    while (corner != corners.end() && !isBefore(edge->start->place, *corner)) ++corner;
    dglGridPoint *start = edge->start, *const end = edge->end;
    for (; corner != corners.end() && isBefore(*corner, end->place); corner++) {
      start = dglGridEdgeSubDivide(context, direction, start, end, (*corner)[along]);
      if (!start) return false;
    }
  }
  return true;
}

}  // namespace

int dglGridLineIntersect(dglTrimContext* context, int direction) {
  if (!insertCorners(context, direction)) return -1;
  const int along = direction, across = !direction;
  const std::vector<Segment> segments = listSegments(context->polygons, direction);
  const std::vector<dglGridEdge*> edges = listEdges(&context->grid, direction);
  const auto lineOf = [across](const dglGridEdge* edge) { return edge->start->place[across]; };

  std::vector<const Segment*> active;  // segments that may reach the line
  std::vector<Passage> passages;
  auto upcoming = segments.begin();
  for (size_t i = 0, next; i < edges.size(); i = next) {
    const int64_t line = lineOf(edges[i]);
    for (next = i; next < edges.size() && lineOf(edges[next]) == line;) next++;
    for (; upcoming != segments.end() && upcoming->low <= line; upcoming++) {
      active.push_back(&*upcoming);
    }
    std::erase_if(active, [line](const Segment* segment) { return segment->high < line; });

    for (int side = 0; side < 2; side++) {
      passages.clear();
      for (const Segment* segment : active) {
        if (side ? segment->high > line : segment->low < line) passages.emplace_back(segment, line);
      }
      assert(passages.size() % 2 == 0);
      std::sort(passages.begin(), passages.end(), Order(side));

      std::vector<dglGridCrossing>& crossings = context->grid.crossings[direction][side];
      const auto before = static_cast<int32_t>(crossings.size());
      for (const Passage& passage : passages) {
        const Segment& segment = *passage.segment;
        dglGridCrossing crossing = {};
        crossing.place[along] = passage.place();
        crossing.place[across] = line;
        crossing.polygon = segment.polygon;
        crossing.segment = segment.number;
        crossing.enters = segment.ascends == (side == 1);
        crossing.isAtCorner = passage.height == 0 || passage.height == segment.rise();
        crossings.push_back(crossing);
      }
      const EdgeMarker marker(passages, direction, side);
      for (size_t k = i; k < next; k++) {
        edges[k]->first[side] = before + marker.findBehind(edges[k]->start->place[along]);
        edges[k]->last[side] = before + marker.findFrom(edges[k]->end->place[along]);
      }
    }
  }
  return 0;
}
