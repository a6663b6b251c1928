#include "geometry/dgl/tessellation/trim.h"

#include <algorithm>
#include <cmath>
#include <unordered_set>

#include "foundation/dpg/error.h"
#include "geometry/dgl/edge.h"
#include "geometry/dgl/face.h"
#include "geometry/dgl/loop.h"
#include "geometry/dgl/surface.h"
#include "geometry/dgl/tessellation/curve_tess.h"
#include "geometry/dgl/tessellation/trim_contacts.h"
#include "geometry/dgl/tessellation/trim_repair.h"
#include "geometry/dmd/vector.h"

namespace {

// Returns the size of a quantum, the smallest step in one parameter direction. A face gets up to
// 10^11 of them. Where the parameters themselves are very large, quanta are larger, so that doubles
// can represent all places.
double chooseQuantum(double low, double high) {
  constexpr double kSmallest = 1e-11;
  constexpr double kMostPlaces = 1e15;  // a double represents integers up to 9 * 10^15
  const double span = high - low, decades = std::log10(span);
  double quantum = kSmallest;
  if (span > 0 && (decades > 0 || decades < -1)) quantum *= std::pow(10, std::ceil(decades));
  while (std::max(std::fabs(low), std::fabs(high)) > kMostPlaces * quantum) quantum *= 10;
  return quantum;
}

void setBox(dglTrimPolygon* polygon) {
  polygon->low = polygon->high = polygon->points.front();
  for (const dglPlace& point : polygon->points) {
    for (int i = 0; i < 2; i++) {
      polygon->low[i] = std::min(polygon->low[i], point[i]);
      polygon->high[i] = std::max(polygon->high[i], point[i]);
    }
  }
}

}  // namespace

void dglTrimSetQuanta(dglTrimContext* context, const double box[4]) {
  for (int i = 0; i < 2; i++) context->quantum[i] = chooseQuantum(box[i], box[i + 2]);
}

dglPlace dglTrimQuantise(const dglTrimContext* context, const double uv[2]) {
  return {{std::llround(uv[0] / context->quantum[0]), std::llround(uv[1] / context->quantum[1])}};
}

// The coordinates of a place are whole numbers, which count very small steps of u and v. Converts
// them to the parameters u and v. At the ends of the surface's ranges the parameters are exact. So
// where a closed surface meets itself, both ends of the range are the same point in space.
void dglTrimParameters(const dglTrimContext* context, const dglPlace& place, double uv[2]) {
  const double* ranges[2] = {context->surface->rangeU, context->surface->rangeV};
  for (int i = 0; i < 2; i++) {
    uv[i] = place[i] * context->quantum[i];
    for (int end = 0; end < 2; end++) {
      if (std::fabs(uv[i] - ranges[i][end]) <= context->quantum[i]) uv[i] = ranges[i][end];
    }
  }
}

bool dglTrimRemoveSpikes(dglTrimPolygon* polygon) {
  setBox(polygon);
  double scale[2];
  for (int i = 0; i < 2; i++) {
    const double span = polygon->high[i] - polygon->low[i];
    scale[i] = span > 0 ? 1 / span : 1;
  }
  // Whether b is a corner at which the outline from a over b to c turns back on itself, or repeats
  // a point.
  const auto isSpike = [&scale](const dglPlace& a, const dglPlace& b, const dglPlace& c) {
    constexpr double kBack = -0.9999995;  // cosine: within a thousandth of a radian of a half turn
    constexpr double kNarrow = 1e-5;  // a spike that is wider at its open end is part of the face
    const dglPlace there = b - a, back = c - b;
    const double x[2] = {there[0] * scale[0], there[1] * scale[1]};
    const double y[2] = {back[0] * scale[0], back[1] * scale[1]};
    const double in = std::hypot(x[0], x[1]), out = std::hypot(y[0], y[1]);
    return in * out == 0 || (x[0] * y[0] + x[1] * y[1] < kBack * in * out &&
                             std::fabs(x[0] * y[1] - x[1] * y[0]) < kNarrow * std::max(in, out));
  };
  std::vector<dglPlace>& points = polygon->points;
  std::vector<dglPlace> kept;
  for (size_t count = 0; count != points.size() && points.size() >= 3;) {
    count = points.size();
    kept.clear();
    for (const dglPlace& point : points) {
      while (kept.size() >= 2 && isSpike(kept[kept.size() - 2], kept.back(), point)) {
        kept.pop_back();
      }
      if (kept.empty() || kept.back() != point) kept.push_back(point);
    }
    // Also test the corners where the end of the outline meets its start. What appears when such a
    // corner is removed is tested in the next round.
    if (kept.size() >= 3 && isSpike(kept[kept.size() - 2], kept.back(), kept.front())) {
      kept.pop_back();
    }
    if (kept.size() >= 3 && isSpike(kept.back(), kept.front(), kept[1])) kept.erase(kept.begin());
    points.swap(kept);
  }
  return points.size() >= 3;
}

// Returns twice the signed area, which is positive for a counter-clockwise polygon.
static dglWide areaOf(const dglTrimPolygon& polygon) {
  const std::vector<dglPlace>& points = polygon.points;
  dglWide area = 0;
  for (size_t i = 2; i < points.size(); i++) area += dglTurn(points[0], points[i - 1], points[i]);
  return area;
}

bool dglTrimOrientLoop(dglTrimPolygon* polygon) {
  setBox(polygon);
  const dglWide area = areaOf(*polygon);
  if (area == 0) return false;
  polygon->clockwise = area < 0;
  if (area < 0) std::reverse(polygon->points.begin() + 1, polygon->points.end());
  return true;
}

int64_t dglTrimSnapLine(const dglTrimContext* context, int direction, int64_t value,
                        int64_t reach) {
  const std::vector<int64_t>& corners = context->corners[direction];
  const auto above = std::lower_bound(corners.begin(), corners.end(), value);
  int64_t nearest = value;
  if (above != corners.end() && *above - value <= reach) {
    nearest = *above;
    reach = *above - value;
  }
  if (above != corners.begin() && value - above[-1] < reach) nearest = above[-1];
  return nearest;
}

// ---- The polygons of a face

namespace {

// Makes values of u (or of v) equal when they differ by next to nothing. Edges that should run
// along u or v then really do, and the lines by which the surface is cut into squares can coincide
// with them.
void alignCorners(std::vector<dglTrimPolygon>* polygons) {
  for (int direction = 0; direction < 2; direction++) {
    std::vector<int64_t*> values;
    for (dglTrimPolygon& polygon : *polygons) {
      for (dglPlace& point : polygon.points) values.push_back(&point[direction]);
    }
    std::sort(values.begin(), values.end(),
              [](const int64_t* a, const int64_t* b) { return *a < *b; });
    int64_t common = values.front()[0];
    for (int64_t* value : values) {
      if (*value - common > kTrimSame) common = *value;
      *value = common;
    }
  }
}

void listCorners(dglTrimContext* context) {
  for (int direction = 0; direction < 2; direction++) {
    std::vector<int64_t>& corners = context->corners[direction];
    for (const dglTrimPolygon& polygon : context->polygons) {
      for (const dglPlace& point : polygon.points) corners.push_back(point[direction]);
    }
    std::sort(corners.begin(), corners.end());
    corners.erase(std::unique(corners.begin(), corners.end()), corners.end());
  }
}

// Sets the surface's ranges to what the polygons cover. This may miss a little of curved edges;
// dglFaceSetSurfacePSRange is exact.
void fitSurface(dglTrimContext* context, const double box[4]) {
  dglSurface* surface = context->surface = dglFaceTakeSurface(context->face);
  double low[2], high[2];
  dglTrimParameters(context, dglTrimQuantise(context, box), low);
  dglTrimParameters(context, dglTrimQuantise(context, box + 2), high);
  double rangeU[2] = {low[0], high[0]}, rangeV[2] = {low[1], high[1]};
  dglSurfaceCalculateInfo(surface, DGL_RANGE_U | DGL_RANGE_V | DGL_RANGE_WIDEN, rangeU, rangeV);
  surface->flags &= ~DGL_SURFACE_FITTED;
}

// Moves loops without a polygon to the end, since polygons and loops correspond by their order.
void sortLoops(dglTrimContext* context) {
  dglFace* face = context->face;
  std::unordered_set<const dglLoop*> used;
  for (const dglTrimPolygon& polygon : context->polygons) used.insert(polygon.loop);
  std::vector<dglLoop*> unused;
  for (dglLoop* loop = face->loops; loop; loop = loop->next) {
    if (!used.count(loop)) unused.push_back(loop);
  }
  for (dglLoop* loop : unused) {
    if (loop->next) dglFaceAddLoop(face, loop);
  }
}

// The corners of a loop of the face. There are one or two when all of its edges have become the
// same straight line.
struct Outline {
  dglLoop* loop;
  std::vector<dglTrimSample> corners;
};

void getBox(const std::vector<Outline>& outlines, double box[4]) {
  dglCTessClearBox(box);
  for (const Outline& outline : outlines) {
    for (const dglTrimSample& corner : outline.corners) {
      for (int i = 0; i < 2; i++) {
        box[i] = std::min(box[i], corner.uv[i]);
        box[i + 2] = std::max(box[i + 2], corner.uv[i]);
      }
    }
  }
}

// Replaces the polygons of the context by those of the outlines. Returns whether each outline has
// become a polygon with an area.
bool makePolygons(dglTrimContext* context, const std::vector<Outline>& outlines) {
  std::vector<dglTrimPolygon>& polygons = context->polygons;
  polygons.clear();
  context->positions.clear();
  context->bends.clear();
  double box[4];
  getBox(outlines, box);
  dglTrimSetQuanta(context, box);
  for (const Outline& outline : outlines) {
    dglTrimPolygon& polygon = polygons.emplace_back();
    polygon.loop = outline.loop;
    for (const dglTrimSample& corner : outline.corners) {
      polygon.points.push_back(dglTrimQuantise(context, corner.uv));
    }
  }
  alignCorners(&polygons);
  for (size_t i = 0; i < outlines.size(); i++) {
    for (size_t k = 0; k < polygons[i].points.size(); k++) {
      const dglTrimSample& corner = outlines[i].corners[k];
      if (corner.isBend) context->bends.insert(polygons[i].points[k]);
      if (!corner.isShared) continue;
      const auto position = std::to_array(corner.position);
      const auto [known, isNew] = context->positions.try_emplace(polygons[i].points[k], position);
      if (isNew) continue;
      // Where the surface jumps, an edge passes the same place in the parameter plane twice, at
      // different positions in space. Where a closed surface meets itself, two edges run along the
      // same line. Both have to choose the same position, whatever their order.
      const double apart = length(dmdVector(known->second.data()) - dmdVector(corner.position));
      if (apart > context->limits.tolerance) known->second = std::min(known->second, position);
    }
  }
  std::erase_if(polygons, [](dglTrimPolygon& polygon) { return !dglTrimRemoveSpikes(&polygon); });
  bool areWide = polygons.size() == outlines.size();
  for (dglTrimPolygon& polygon : polygons) areWide = dglTrimOrientLoop(&polygon) && areWide;
  return areWide;
}

// Whether a loop follows a curve there and back. This is a seam, which doesn't tell how wide the
// face is.
bool hasSeam(const dglLoop* loop) {
  std::unordered_set<const dglMSCurve*> curves;
  for (const dglEdge* edge = loop->edges; edge; edge = edge->next) {
    if (edge->edge && !curves.insert(edge->edge).second) return true;
  }
  return false;
}

// Whether all edges of each loop have become the same straight line.
bool areLines(const std::vector<Outline>& outlines) {
  return std::all_of(outlines.begin(), outlines.end(), [](const Outline& outline) {
    return outline.corners.size() < 3 && !hasSeam(outline.loop);
  });
}

// Whether all corners are within `distance` of the first one, in space.
bool areWithin(const std::vector<Outline>& outlines, double distance) {
  const dmdVector first = outlines.front().corners.front().position;
  for (const Outline& outline : outlines) {
    for (const dglTrimSample& corner : outline.corners) {
      if (length(dmdVector(corner.position) - first) > distance) return false;
    }
  }
  return true;
}

size_t countCorners(const std::vector<Outline>& outlines) {
  size_t count = 0;
  for (const Outline& outline : outlines) count += outline.corners.size();
  return count;
}

// Lists the corners of all loops again, for sides that are at most `bend` from the edges.
void followEdges(const dglTrimContext* context, double bend, std::vector<Outline>* outlines) {
  for (Outline& outline : *outlines) {
    std::vector<dglTrimSample> corners =
        dglTrimLoopToPolygon(context->surface, outline.loop, context->limits, bend);
    if (!corners.empty()) outline.corners = std::move(corners);
  }
}

}  // namespace

int dglTrimBoundaries(dglTrimContext* context) {
  // How far the sides of polygons may be from the edges, in chord heights (the largest distance
  // that the job allows between triangles and surface). Triangles follow the surface well enough
  // with the first value. But if polygons cross or have no area then, as in narrow faces, the next
  // ones are tried. The corners that they add are removed in the end.
  constexpr double kBend = 16, kNarrowBends[] = {1, 1.0 / 16, 1.0 / 256, 1.0 / 4096};
  constexpr double kSmall = 4 * kBend;    // a face of this size, in chord heights, needs them too
  constexpr size_t kMostCorners = 10000;  // each value gives up to four times as many as the last
  if (!context->polygons.empty()) return 0;
  const double chordHeight = context->limits.maxChordHeight;
  std::vector<Outline> outlines;
  for (dglLoop* loop = context->face->loops; loop; loop = loop->next) {
    outlines.push_back({loop, {}});
  }
  followEdges(context, kBend * chordHeight, &outlines);
  std::erase_if(outlines, [](const Outline& outline) {
    if (outline.corners.empty()) dpgError(9003, 4, "Failed to convert face boundary\n");
    return outline.corners.empty();
  });
  if (outlines.empty()) return dpgError(9004, 3, "Failed to convert face boundaries\n");

  std::vector<dglTrimPolygon>& polygons = context->polygons;
  const bool isSmall =
      context->surface->type != DGL_SURFACE_PLANE && areWithin(outlines, kSmall * chordHeight);
  bool areClear = !isSmall && makePolygons(context, outlines) && dglTrimUncross(context);
  for (const double bend : kNarrowBends) {
    if (areClear || countCorners(outlines) > kMostCorners) break;
    followEdges(context, bend * chordHeight, &outlines);
    areClear = makePolygons(context, outlines) &&
               (bend < 1 || isSmall ? !dglTrimPolygonsMeet(polygons) : dglTrimUncross(context));
    if (!areClear && areLines(outlines)) {
      polygons.clear();
      return 0;
    }
  }
  if (!areClear) {
    followEdges(context, kBend * chordHeight, &outlines);
    makePolygons(context, outlines);
  }
  if (polygons.empty()) return dpgError(9006, 3, "Failed to convert face boundaries\n");
  double box[4];
  getBox(outlines, box);
  fitSurface(context, box);
  if (!areClear) {
    for (const dglTrimPolygon& polygon : polygons) {
      if (areaOf(polygon) == 0) dpgError(9005, 2, "Failed to orientate face boundary\n");
    }
    if (dmdTrimLoopsResolve(context) || polygons.empty()) {
      return dpgError(9007, 3, "Failed to convert face boundaries\n");
    }
  }
  sortLoops(context);
  listCorners(context);
  return 0;
}
