#include "geometry/dgl/tessellation/grid.h"

#include <algorithm>
#include <cassert>
#include <cmath>

#include "foundation/dpg/error.h"
#include "geometry/dgl/init.h"
#include "geometry/dgl/settings.h"
#include "geometry/dgl/surface_eval.h"
#include "geometry/dgl/tessellation/trim.h"
#include "geometry/dmd/vector.h"

dglGridPoint* dglGridPointCreate(dglTrimContext* context, const dglPlace& place) {
  dglGridPoint point = {place, {}, {}};
  double uv[2];
  dglTrimParameters(context, place, uv);
  if (dglSurfaceGetPoint(context->surface, uv, point.position)) return nullptr;
  return &context->grid.gridPoints.emplace_back(point);
}

dglGridEdge* dglGridEdgeCreate(dglTrimContext* context, int direction, dglGridPoint* start,
                               dglGridPoint* end) {
  dglGridEdge* edge = &context->grid.edges[direction].emplace_back(dglGridEdge{start, end});
  start->links[direction] = end->links[direction ^ 2] = edge;
  return edge;
}

namespace {

bool isFull(const dglGrid& grid) { return grid.store.size() >= kMostGridSquares; }

void reportTooFine() {
  dpgError(DGL_ERROR_GEOMETRY, 2, "A face takes too many triangles for its limits\n");
}

// The surface is divided into squares by lines along u and v. Whether dglGridLineIntersect has
// already found the places where polygons cross the lines along u (`direction` 0) or v (1).
[[maybe_unused]] bool isNumbered(const dglGrid& grid, int direction) {
  return !grid.crossings[direction][0].empty() || !grid.crossings[direction][1].empty();
}

// The surface is divided into squares by lines along u and v; `lines` has the values of u and v of
// these lines. Whether all polygons lie inside the outermost lines. Polygons that were repaired,
// because the loops of the face made no sense, may reach further.
bool surrounds(const std::vector<int64_t> lines[2], const std::vector<dglTrimPolygon>& polygons) {
  return std::all_of(polygons.begin(), polygons.end(), [=](const dglTrimPolygon& polygon) {
    return lines[0].front() < polygon.low[0] && polygon.high[0] < lines[0].back() &&
           lines[1].front() < polygon.low[1] && polygon.high[1] < lines[1].back();
  });
}

}  // namespace

int dglGridCreateLattice(dglTrimContext* context, const std::vector<double>& u,
                         const std::vector<double>& v) {
  // The outermost of the lines that divide the surface into squares lie this far outside the
  // surface's ranges. That is more than any distance by which polygons and lines are moved to
  // coincide, so all polygons stay inside.
  constexpr int64_t kBorder = 10 * kTrimNarrow;
  assert(u.size() > 1 && std::is_sorted(u.begin(), u.end()));
  assert(v.size() > 1 && std::is_sorted(v.begin(), v.end()));
  std::vector<int64_t> lines[2];
  for (int direction = 0; direction < 2; direction++) {
    for (double value : direction ? v : u) {
      lines[direction].push_back(std::llround(value / context->quantum[direction]));
    }
    std::vector<int64_t>& line = lines[direction];
    for (size_t i = 1; i + 1 < line.size(); i++) {
      line[i] = dglTrimSnapLine(context, direction, line[i], kTrimNarrow);
    }
    line.front() -= kBorder;
    line.back() += kBorder;
    line.erase(std::unique(line.begin(), line.end()), line.end());
    assert(std::is_sorted(line.begin(), line.end()));
    assert(line.back() - line.front() < kMostQuanta);
  }
  if (!surrounds(lines, context->polygons)) {
    return dpgError(DGL_ERROR_GEOMETRY, 2, "A face reaches beyond its surface\n");
  }

  const size_t rows = lines[1].size();
  if (lines[0].size() > kMostGridSquares / rows) {
    reportTooFine();
    return -1;
  }
  std::vector<dglGridPoint*> before, column(rows);
  dglGridSquare** link = &context->grid.squares;
  for (int64_t atU : lines[0]) {
    for (size_t j = 0; j < rows; j++) {
      column[j] = dglGridPointCreate(context, {{atU, lines[1][j]}});
      if (!column[j]) return -1;
      if (j > 0) dglGridEdgeCreate(context, DGL_UP_V, column[j - 1], column[j]);
      if (before.empty()) continue;
      dglGridEdgeCreate(context, DGL_UP_U, before[j], column[j]);
      if (j == 0) continue;
      dglGridSquare* square = &context->grid.store.emplace_back(dglGridSquare{
          nullptr, {before[j - 1], column[j - 1], column[j], before[j]}, 0, 0, -1, false});
      *link = square;
      link = &square->next;
    }
    before = column;
  }
  return 0;
}

dglGridPoint* dglGridEdgeSubDivide(dglTrimContext* context, int direction, dglGridPoint* a,
                                   dglGridPoint* b, int64_t value) {
  assert(!isNumbered(context->grid, direction));
  if (value <= a->place[direction] || value >= b->place[direction]) return nullptr;
  dglGridEdge* edge = a->links[direction];
  while (edge->end->place[direction] < value) edge = edge->end->links[direction];
  if (edge->end->place[direction] == value) return edge->end;

  dglPlace place = a->place;
  place[direction] = value;
  dglGridPoint* point = dglGridPointCreate(context, place);
  if (!point) return nullptr;
  dglGridEdgeCreate(context, direction, point, edge->end);
  point->links[direction ^ 2] = edge;
  edge->end = point;
  return point;
}

dglGridSquare* dglGridSquareSubDivide(dglTrimContext* context, dglGridSquare* square, int direction,
                                      int64_t value) {
  assert(!isNumbered(context->grid, direction ^ 1));
  if (isFull(context->grid)) return nullptr;
  // Cut the two sides of the square that run along u (`direction` 0) or v (1). Each is given by its
  // lower and its upper corner.
  dglGridPoint** corners = square->corners;
  const int upper = direction == 0 ? 1 : 3, lowerAcross = 4 - upper;
  dglGridPoint* first = dglGridEdgeSubDivide(context, direction, corners[0], corners[upper], value);
  if (!first) return nullptr;
  dglGridPoint* second =
      dglGridEdgeSubDivide(context, direction, corners[lowerAcross], corners[2], value);
  if (!second) return nullptr;
  dglGridEdgeCreate(context, direction ^ 1, first, second);

  (direction == 0 ? square->cutsU : square->cutsV)++;
  dglGridSquare* cut = &context->grid.store.emplace_back(*square);
  square->next = cut;
  corners[upper] = cut->corners[0] = first;
  corners[2] = cut->corners[lowerAcross] = second;
  return cut;
}

namespace {

// Returns into how many pieces a square has to be cut along u (`direction` 0) or v (1) to stay
// within the job's length limit. The lengths are those of its two sides and of its middle line.
int64_t countPieces(const dglTrimContext* context, const dglGridSquare* square, int direction) {
  const dglGridPoint *low = square->corners[0], *high = square->corners[2];
  const auto at = [&](double along, int64_t twiceAcross) {
    double uv[2], point[3];
    uv[direction] = along * context->quantum[direction];
    uv[direction ^ 1] = twiceAcross * 0.5 * context->quantum[direction ^ 1];
    return dglSurfaceGetPoint(context->surface, uv, point) ? dmdVector(NAN, NAN, NAN)
                                                           : dmdVector(point);
  };
  const int64_t from = low->place[direction], to = high->place[direction];
  double longest = 0;
  for (int i = 0; i < 3; i++) {
    const int64_t across = (2 - i) * low->place[direction ^ 1] + i * high->place[direction ^ 1];
    const dmdVector a = at(from, across), b = at((from + to) * 0.5, across), c = at(to, across);
    longest = std::max({longest, length(b - a), length(c - b), length(c - a)});
  }
  constexpr double kMost = kMostGridSquares;
  return static_cast<int64_t>(std::min(std::ceil(longest / context->limits.maxEdgeLength), kMost));
}

// Cuts a square into `count` equal pieces along u (`direction` 0) or v (1). The first piece is the
// old square itself. Returns the last piece.
dglGridSquare* cutEqually(dglTrimContext* context, dglGridSquare* square, int direction,
                          int64_t count) {
  const int64_t from = square->corners[0]->place[direction];
  const int64_t span = square->corners[2]->place[direction] - from;
  dglGridSquare* last = square;
  for (int64_t i = 1; i < count && !isFull(context->grid); i++) {
    const int64_t value = from + dglDivideRounded(dglWide{span} * i, count);
    if (dglGridSquare* cut = dglGridSquareSubDivide(context, last, direction, value)) last = cut;
  }
  return last;
}

}  // namespace

bool dglGridSplitLong(dglTrimContext* context) {
  dglGridSquare* square = context->limits.maxEdgeLength > 0 ? context->grid.squares : nullptr;
  while (square && !isFull(context->grid)) {
    dglGridSquare* const behind = square->next;
    const int64_t countU = countPieces(context, square, 0);
    const int64_t countV = countPieces(context, square, 1);
    cutEqually(context, square, 0, countU);
    for (dglGridSquare* next; square != behind; square = next) {
      next = square->next;
      cutEqually(context, square, 1, countV);
    }
  }
  if (!isFull(context->grid)) return true;
  reportTooFine();
  return false;
}
