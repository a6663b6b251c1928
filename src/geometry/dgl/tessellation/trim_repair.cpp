// Cuts polygons where they meet, which gives a planar graph. The edges of the graph are then joined
// to new polygons that touch at common corners without crossing.
//
// Crossings are rounded to whole quanta, which bends the segments a little, so the search is
// repeated until there is nothing left to cut. It ends soon because places that are almost equal
// become one; otherwise segments at a small angle would be cut again and again.

#include "geometry/dgl/tessellation/trim_repair.h"

#include <algorithm>
#include <cassert>
#include <unordered_map>
#include <vector>

#include "foundation/dpg/error.h"
#include "geometry/dgl/face.h"
#include "geometry/dgl/loop.h"
#include "geometry/dgl/tessellation/trim.h"
#include "geometry/dgl/tessellation/trim_contacts.h"
#include "geometry/dgl/tessellation/trim_crossing.h"
#include "platform/plat/env.h"

namespace {

constexpr int32_t kNone = -1;
constexpr int64_t kCell = kTrimSame + 1;  // width of a cell, which contains at most one vertex

// A side of a polygon, from one vertex to the next.
struct Segment {
  int32_t ends[2];
  int32_t polygon;
  int32_t position;  // index within the polygon
};

struct Cut {
  int32_t segment;
  int32_t vertex;
};

// The segments that meet at a vertex. Each is given by a number: 2 * segment if the segment begins
// at this vertex, and 2 * segment + 1 if it ends there.
using Ends = std::vector<int32_t>;

class Graph {
 public:
  void add(const std::vector<dglPlace>& polygon) {
    std::vector<int32_t>& path = paths_.emplace_back();
    for (const dglPlace& point : polygon) append(vertexAt(point), &path);
  }

  // Cuts the polygons wherever they meet. Their sides are straight lines in space, so they don't
  // cross exactly where straight lines in the parameter plane would. If `context` isn't null, the
  // crossings found first are corrected for that. False when the polygons are too entangled.
  bool cutAll(const dglTrimContext* context) {
    listSegments();
    refinesFor_ = context;
    constexpr int kMostRounds = 50;  // 5000 random tangles took three at most
    constexpr size_t kFew = 100000;  // so many are always allowed
    const size_t most = std::max(2 * segments_.size(), kFew);
    size_t crossings = 0;
    for (int round = 0; round < kMostRounds; round++) {
      const std::vector<Cut> cuts = findCuts(most - crossings);
      if (cuts.empty()) return true;
      refinesFor_ = nullptr;
      crossings += cuts.size() / 2;
      if (crossings > most) return false;
      apply(cuts);
      listSegments();
    }
    return false;
  }

  struct Region {
    std::vector<dglPlace> points;
    int32_t polygon;  // the polygon that all points come from, or kNone
  };

  // Joins the segments to closed outlines with the inside on the left. Where a polygon touches
  // itself or another one without crossing, it continues with its own next side. Only the polygons
  // that were added first, `cutCount` in number, are cut at such places: each piece of the inside
  // gets a corner of its own there.
  std::vector<Region> trace(int32_t cutCount);

 private:
  int32_t vertexAt(const dglPlace& place);
  static void append(int32_t vertex, std::vector<int32_t>* path) {
    if (path->empty() || path->back() != vertex) path->push_back(vertex);
  }
  const dglPlace& place(const Segment& segment, int end) const {
    return places_[segment.ends[end]];
  }

  void listSegments();
  std::vector<Cut> findCuts(size_t most);
  void findCuts(int32_t first, int32_t second, std::vector<Cut>* cuts);
  void apply(const std::vector<Cut>& cuts);
  bool isOn(const Segment& segment, const dglPlace& point) const;  // the ends don't count

  void dropDoubled();
  std::vector<Ends> collectEnds() const;
  void sortAround(Ends* ends) const;
  void orient(const std::vector<Ends>& around);
  void joinAt(const Ends& ends, int32_t cutCount);
  bool keepWays(const Ends& ends);

  dglPlace direction(int32_t end) const {  // away from the vertex
    const Segment& segment = segments_[end / 2];
    return place(segment, !(end % 2)) - place(segment, end % 2);
  }

  const dglTrimContext* refinesFor_ = nullptr;
  std::vector<dglPlace> places_;
  std::unordered_map<dglPlace, int32_t, dglPlaceHash> vertexOfCell_;  // cells are kCell wide
  std::vector<std::vector<int32_t>> paths_;                           // the polygons' vertices
  std::vector<Segment> segments_;                                     // in the order of the paths

  // At a vertex, the outline comes along one segment and continues along another one. For each end
  // of a segment, this has the end of that other segment at the same vertex.
  std::vector<int32_t> partner_;
  std::vector<int8_t> leftInside_;  // of each segment; -1: not known yet
};

int32_t Graph::vertexAt(const dglPlace& place) {
  const auto cellOf = [](int64_t value) {
    return value >= 0 ? value / kCell : -1 - (-1 - value) / kCell;
  };
  const dglPlace cell = {{cellOf(place[0]), cellOf(place[1])}};
  for (int i = -1; i <= 1; i++) {
    for (int j = -1; j <= 1; j++) {
      const auto found = vertexOfCell_.find({{cell[0] + i, cell[1] + j}});
      if (found == vertexOfCell_.end()) continue;
      const dglPlace apart = places_[found->second] - place;
      if (std::abs(apart[0]) <= kTrimSame && std::abs(apart[1]) <= kTrimSame) return found->second;
    }
  }
  const auto vertex = static_cast<int32_t>(places_.size());
  places_.push_back(place);
  vertexOfCell_.emplace(cell, vertex);
  return vertex;
}

void Graph::listSegments() {
  segments_.clear();
  for (size_t k = 0; k < paths_.size(); k++) {
    const std::vector<int32_t>& path = paths_[k];
    for (size_t i = 0; i < path.size(); i++) {
      segments_.push_back({{path[i], path[(i + 1) % path.size()]},
                           static_cast<int32_t>(k),
                           static_cast<int32_t>(i)});
    }
  }
}

// Segments are the sides of the polygons. Finds all places where they cross or touch, and returns
// where each segment has to be cut. Stops after more than `most` crossings. The search sweeps over
// the segments along u or v, the direction in which they overlap less.
std::vector<Cut> Graph::findCuts(size_t most) {
  struct Extent {
    int64_t low[2], high[2];
    int32_t segment;
  };
  std::vector<Extent> extents;
  double lengths[2] = {}, spans[2];
  for (int axis = 0; axis < 2; axis++) {
    const auto [low, high] = std::minmax_element(
        places_.begin(), places_.end(),
        [axis](const dglPlace& a, const dglPlace& b) { return a[axis] < b[axis]; });
    spans[axis] = static_cast<double>((*high)[axis] - (*low)[axis]) + 1;
  }
  for (size_t i = 0; i < segments_.size(); i++) {
    Extent extent;
    extent.segment = static_cast<int32_t>(i);
    for (int axis = 0; axis < 2; axis++) {
      const int64_t a = place(segments_[i], 0)[axis], b = place(segments_[i], 1)[axis];
      extent.low[axis] = std::min(a, b);
      extent.high[axis] = std::max(a, b);
      lengths[axis] += (extent.high[axis] - extent.low[axis]) / spans[axis];
    }
    extents.push_back(extent);
  }
  const int axis = lengths[1] < lengths[0], other = !axis;
  std::sort(extents.begin(), extents.end(),
            [axis](const Extent& a, const Extent& b) { return a.low[axis] < b.low[axis]; });

  std::vector<Cut> cuts;
  std::vector<const Extent*> active;
  for (const Extent& extent : extents) {
    for (size_t i = 0; i < active.size();) {
      const Extent* before = active[i];
      if (before->high[axis] < extent.low[axis]) {
        active[i] = active.back();
        active.pop_back();
        continue;
      }
      if (before->low[other] <= extent.high[other] && extent.low[other] <= before->high[other]) {
        findCuts(before->segment, extent.segment, &cuts);
        if (cuts.size() / 2 > most) return cuts;
      }
      i++;
    }
    active.push_back(&extent);
  }
  return cuts;
}

void Graph::findCuts(int32_t first, int32_t second, std::vector<Cut>* cuts) {
  const int32_t pair[2] = {first, second};
  bool meetsEnd = false;
  for (int k = 0; k < 2; k++) {
    const Segment &segment = segments_[pair[k]], &other = segments_[pair[!k]];
    for (int32_t vertex : other.ends) {
      if (vertex == segment.ends[0] || vertex == segment.ends[1]) {
        meetsEnd = true;
      } else if (isOn(segment, places_[vertex])) {
        cuts->push_back({pair[k], vertex});
        meetsEnd = true;
      }
    }
  }
  if (meetsEnd) return;

  const dglTrimSide2D sides[2] = {{place(segments_[first], 0), place(segments_[first], 1)},
                                  {place(segments_[second], 0), place(segments_[second], 1)}};
  dglPlace crossing;
  if (!dmdSegmentIntersect2D(sides[0], sides[1], &crossing)) return;
  if (refinesFor_) dglTrimRefineCrossing(refinesFor_, sides[0], sides[1], &crossing);
  const int32_t vertex = vertexAt(crossing);
  for (int32_t segment : pair) {
    const int32_t* ends = segments_[segment].ends;
    if (vertex != ends[0] && vertex != ends[1]) cuts->push_back({segment, vertex});
  }
}

// Whether a point lies on a segment, but not at its ends. Coordinates are whole numbers of very
// small steps. A point about one step beside the segment counts too, as places that near are equal
// anyway.
bool Graph::isOn(const Segment& segment, const dglPlace& point) const {
  const dglPlace &a = place(segment, 0), &b = place(segment, 1), way = b - a;
  const dglWide beside = dglTurn(a, b, point);
  const int64_t slack = std::abs(way[0]) + std::abs(way[1]);
  return beside <= slack && beside >= -slack && dglDot(point - a, way) > 0 &&
         dglDot(b - point, way) > 0;
}

void Graph::apply(const std::vector<Cut>& cuts) {
  struct Entry {
    int32_t segment;
    dglWide along;
    int32_t vertex;
  };
  std::vector<Entry> entries;
  for (const Cut& cut : cuts) {
    const dglPlace &a = place(segments_[cut.segment], 0), &b = place(segments_[cut.segment], 1);
    entries.push_back({cut.segment, dglDot(places_[cut.vertex] - a, b - a), cut.vertex});
  }
  std::sort(entries.begin(), entries.end(), [](const Entry& a, const Entry& b) {
    return a.segment != b.segment ? a.segment < b.segment : a.along < b.along;
  });
  std::vector<std::vector<int32_t>> paths(paths_.size());
  auto entry = entries.begin();
  for (size_t i = 0; i < segments_.size(); i++) {
    std::vector<int32_t>& path = paths[segments_[i].polygon];
    append(segments_[i].ends[0], &path);
    for (; entry != entries.end() && entry->segment == static_cast<int32_t>(i); entry++) {
      append(entry->vertex, &path);
    }
  }
  for (std::vector<int32_t>& path : paths) {
    while (path.size() > 1 && path.back() == path.front()) path.pop_back();
  }
  paths_ = std::move(paths);
}

// Removes pairs of segments between the same vertices, as a line that is passed twice bounds
// nothing.
void Graph::dropDoubled() {
  const auto key = [](const Segment& segment) {
    return std::minmax(segment.ends[0], segment.ends[1]);
  };
  std::vector<int32_t> order(segments_.size());
  for (size_t i = 0; i < order.size(); i++) order[i] = static_cast<int32_t>(i);
  std::sort(order.begin(), order.end(), [&](int32_t a, int32_t b) {
    const auto keyA = key(segments_[a]), keyB = key(segments_[b]);
    return keyA != keyB ? keyA < keyB : a < b;
  });
  for (size_t i = 0, next; i < order.size(); i = next) {
    const auto shared = key(segments_[order[i]]);
    for (next = i + 1; next < order.size() && key(segments_[order[next]]) == shared;) next++;
    const bool keepsOne = (next - i) % 2 && shared.first != shared.second;
    for (size_t k = i + keepsOne; k < next; k++) segments_[order[k]].polygon = kNone;
  }
}

std::vector<Ends> Graph::collectEnds() const {
  std::vector<Ends> around(places_.size());
  for (size_t i = 0; i < segments_.size(); i++) {
    if (segments_[i].polygon == kNone) continue;
    for (int end = 0; end < 2; end++) {
      around[segments_[i].ends[end]].push_back(static_cast<int32_t>(2 * i + end));
    }
  }
  for (Ends& ends : around) {
    if (ends.size() > 2) sortAround(&ends);
  }
  return around;
}

// Sorts the segments that meet at a vertex counter-clockwise by the directions in which they leave
// it, starting from straight down.
void Graph::sortAround(Ends* ends) const {
  std::sort(ends->begin(), ends->end(), [this](int32_t a, int32_t b) {
    return dglCompareDirections(direction(a), direction(b)) < 0;
  });
}

// Finds out for each segment whether the inside of the face lies to its left. Inside and outside
// alternate around every vertex, and the area to the left of the leftmost vertex is outside.
void Graph::orient(const std::vector<Ends>& around) {
  leftInside_.assign(segments_.size(), -1);
  std::vector<int32_t> order(places_.size()), stack;
  for (size_t i = 0; i < order.size(); i++) order[i] = static_cast<int32_t>(i);
  std::sort(order.begin(), order.end(), [this](int32_t a, int32_t b) {
    return places_[a].at[0] != places_[b].at[0] ? places_[a].at[0] < places_[b].at[0]
                                                : places_[a].at[1] < places_[b].at[1];
  });
  // Finds out for each segment at a vertex on which of its sides the inside of the polygons lies.
  // `inside` says whether that is the left side of the first segment, seen from the vertex. Inside
  // and outside alternate from one segment to the next.
  const auto spread = [&](int32_t vertex, bool inside) {
    for (int32_t end : around[vertex]) {
      if (leftInside_[end / 2] < 0) {
        leftInside_[end / 2] = inside != (end % 2 == 1);
        stack.push_back(segments_[end / 2].ends[!(end % 2)]);
      }
      inside = !inside;
    }
  };
  for (int32_t leftmost : order) {
    Ends ends = around[leftmost];
    if (ends.empty() || leftInside_[ends[0] / 2] >= 0) continue;
    // The segments at this vertex are needed in the order of their directions. Where more than two
    // segments meet, they have been sorted already.
    if (ends.size() == 2) sortAround(&ends);
    spread(leftmost, ends[0] == around[leftmost][0]);
    while (!stack.empty()) {
      const int32_t vertex = stack.back();
      stack.pop_back();
      const Ends& here = around[vertex];
      for (size_t i = 0; i < here.size(); i++) {
        const int8_t known = leftInside_[here[i] / 2];
        if (known < 0) continue;
        const bool insideOfThis = (known == 1) != (here[i] % 2 == 1);
        spread(vertex, insideOfThis != (i % 2 == 1));
        break;
      }
    }
  }
}

// `ends` are all sides of polygons that meet at one vertex. When the polygons only touch there,
// lets each of them continue with its own next side. False when they cross.
bool Graph::keepWays(const Ends& ends) {
  const auto wayOn = [this](int32_t end) {
    const Segment& segment = segments_[end / 2];
    const int32_t count = static_cast<int32_t>(paths_[segment.polygon].size());
    const int32_t position = (segment.position + (end % 2 ? 1 : count - 1)) % count;
    const int32_t other = end / 2 - segment.position + position;
    return 2 * other + !(end % 2);
  };
  Ends open;
  for (int32_t end : ends) {
    if (!open.empty() && wayOn(open.back()) == end) {
      open.pop_back();
    } else {
      open.push_back(end);
    }
  }
  if (!open.empty()) return false;
  for (int32_t end : ends) partner_[end] = wayOn(end);
  return true;
}

void Graph::joinAt(const Ends& ends, int32_t cutCount) {
  const bool isCut = std::any_of(
      ends.begin(), ends.end(), [&](int32_t end) { return segments_[end / 2].polygon < cutCount; });
  if (ends.size() > 2 && !isCut && keepWays(ends)) return;
  // Polygons cross at this vertex or have to be cut there, or only one passes it. Each piece of the
  // inside that comes to a point at the vertex gets a corner of its own.
  const size_t count = ends.size();
  for (size_t i = 0; i < count; i++) {
    const int32_t end = ends[i], next = ends[(i + 1) % count];
    if ((leftInside_[end / 2] == 1) == (end % 2 == 1)) continue;
    partner_[end] = next;
    partner_[next] = end;
  }
}

std::vector<Graph::Region> Graph::trace(int32_t cutCount) {
  dropDoubled();
  const std::vector<Ends> around = collectEnds();
  orient(around);
  partner_.assign(2 * segments_.size(), kNone);
  for (const Ends& ends : around) joinAt(ends, cutCount);

  std::vector<Region> regions;
  std::vector<bool> used(segments_.size());
  for (size_t i = 0; i < segments_.size(); i++) {
    if (used[i] || segments_[i].polygon == kNone) continue;
    Region region = {{}, segments_[i].polygon};
    for (int32_t start = static_cast<int32_t>(2 * i + !leftInside_[i]); !used[start / 2];) {
      const Segment& segment = segments_[start / 2];
      used[start / 2] = true;
      region.points.push_back(place(segment, start % 2));
      if (segment.polygon != region.polygon) region.polygon = kNone;
      start = partner_[start ^ 1];
      assert(start != kNone);
    }
    regions.push_back(std::move(region));
  }
  return regions;
}

// Whether the environment variable "KSTEL_USE_LEAST_ANGLE" is set, even to an empty value. Outer
// loops are then cut apart where they touch themselves or each other. The variable is read once.
bool usesLeastAngle() {
  static const bool isSet = plat::FindEnv("KSTEL_USE_LEAST_ANGLE") != nullptr;
  return isSet;
}

// Returns how many polygons come before the first hole of the face. The outer loops are the first
// in the face's list.
int32_t countOutlines(const std::vector<dglTrimPolygon>& polygons) {
  const auto hole = std::find_if(polygons.begin(), polygons.end(), [](const auto& polygon) {
    return polygon.loop && polygon.loop->type == DGL_LOOP_INNER;
  });
  return static_cast<int32_t>(hole - polygons.begin());
}

void reportTangle(const dglFace* face) {
  const char* id = dpgAttrListGetId(&face->attributes);
  if (id) {
    dpgWarning(1, "Bad face (id: %s) found\n", id);
  } else {
    dpgWarning(1, "Bad face found\n");
  }
}

}  // namespace

int dmdTrimLoopsResolve(dglTrimContext* context) {
  std::vector<dglTrimPolygon>& polygons = context->polygons;
  if (!dglTrimPolygonsMeet(polygons)) return 0;
  Graph graph;
  for (const dglTrimPolygon& polygon : polygons) graph.add(polygon.points);
  if (!graph.cutAll(context)) {
    reportTangle(context->face);
    return -1;
  }

  // A loop's polygon may have become several outlines. The loop gets the one with the most corners,
  // among those whose corners all come from this loop.
  std::vector<dglTrimPolygon> resolved(polygons.size()), others;
  const int32_t cutCount = usesLeastAngle() ? countOutlines(polygons) : 0;
  for (Graph::Region& region : graph.trace(cutCount)) {
    dglTrimPolygon polygon = {};
    polygon.points = std::move(region.points);
    if (polygon.points.size() < 3 || !dglTrimOrientLoop(&polygon)) continue;
    const dglPlace extent = polygon.high - polygon.low;
    if (extent[0] < kTrimNarrow || extent[1] < kTrimNarrow) continue;
    if (region.polygon != kNone) {
      dglTrimPolygon& kept = resolved[region.polygon];
      if (polygon.points.size() > kept.points.size()) std::swap(polygon, kept);
    }
    if (!polygon.points.empty()) others.push_back(std::move(polygon));
  }
  for (size_t i = 0; i < polygons.size(); i++) {
    resolved[i].loop = polygons[i].loop;
    resolved[i].clockwise = polygons[i].clockwise;
  }
  std::erase_if(resolved, [](const dglTrimPolygon& polygon) { return polygon.points.empty(); });
  std::move(others.begin(), others.end(), std::back_inserter(resolved));
  if (!resolved.empty()) polygons = std::move(resolved);
  return 0;
}

std::vector<std::vector<dglPlace>> dglTrimUntangle(const std::vector<dglPlace>& polygon) {
  Graph graph;
  graph.add(polygon);
  std::vector<std::vector<dglPlace>> parts;
  if (!graph.cutAll(nullptr)) return parts;
  for (Graph::Region& region : graph.trace(0)) parts.push_back(std::move(region.points));
  return parts;
}
