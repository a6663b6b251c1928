#include "geometry/dgl/tessellation/facet_mesh.h"

#include <algorithm>
#include <cfloat>
#include <cmath>

#include "foundation/dpg/error.h"
#include "geometry/dgl/init.h"
#include "geometry/dgl/surface.h"
#include "geometry/dgl/surface_eval.h"
#include "geometry/dgl/tessellation/trim.h"
#include "geometry/dgl/tessellation/trim_repair.h"
#include "mesh/dot/group.h"
#include "mesh/dot/octree.h"
#include "mesh/dot/polygon_ears.h"
#include "mesh/dot/vertex.h"

int32_t dglFacetMesh::vertexAt(const dglPlace& place, dglFacetRole role) {
  const auto [found, isNew] = byPlace_.try_emplace(place, static_cast<int32_t>(vertices_.size()));
  if (isNew) {
    vertices_.push_back({place, role});
    const auto position = context_->positions.find(place);
    if (position != context_->positions.end()) share(found->second, position->second);
  }
  dglFacetVertex& vertex = vertices_[found->second];
  vertex.role = std::min(vertex.role, role);
  return found->second;
}

void dglFacetMesh::share(int32_t number, const std::array<double, 3>& position) {
  dglFacetVertex& vertex = vertices_[number];
  std::copy(position.begin(), position.end(), vertex.position);
  vertex.isPlaced = vertex.isShared = true;
}

int32_t dglFacetMesh::vertexAt(dglGridPoint* point) {
  if (point->vertex < 0) {
    point->vertex = vertexAt(point->place, dglFacetRole::LATTICE);
    dglFacetVertex& vertex = vertices_[point->vertex];
    if (!vertex.isPlaced) std::copy_n(point->position, 3, vertex.position);
    vertex.isPlaced = true;
  }
  return point->vertex;
}

void dglFacetMesh::addTriangle(const std::array<int32_t, 3>& corners) {
  const auto number = static_cast<int32_t>(triangles_.size());
  dglFacet& triangle = triangles_.emplace_back(dglFacet{corners, {}});
  for (int i = 0; i < 3; i++) {
    triangle.nextUse[i] = vertices_[corners[i]].firstUse;
    vertices_[corners[i]].firstUse = 3 * number + i;
  }
}

// Cuts a polygon into triangles. On the surface, one unit of the coordinate v is `stretch` times as
// long as one unit of u. False when a part of the polygon is left over.
bool dglFacetMesh::cut(const Polygon& polygon, double stretch, Triangles* triangles) const {
  // The corners have whole numbers as coordinates. Those of v are multiplied by `stretch`, so that
  // the polygon has the same proportions as on the surface. `stretch` is rounded to a power of two
  // for that, because the computation then stays exact.
  constexpr double kMostStretch = 1e9;  // 0 and infinity have no exponent
  const int exponent = std::ilogb(std::clamp(stretch, 1 / kMostStretch, kMostStretch));
  std::vector<dotPolygonCorner> loop;
  dglWide area = 0;
  double perimeter = 0;
  const auto from = [&](size_t i) {
    return vertices_[polygon[i % polygon.size()]].place - vertices_[polygon[0]].place;
  };
  for (size_t i = 0; i < polygon.size(); i++) {
    const dglPlace here = from(i), next = from(i + 1);
    loop.push_back({nullptr, {static_cast<double>(here[0]), std::ldexp(here[1], exponent)}});
    area += dglCross(here, next);
    perimeter += std::abs(next[0] - here[0]) + std::abs(next[1] - here[1]);
  }
  // The corners are rounded to whole steps of u and v, so they may lie slightly beside the sides of
  // the original polygon. Very thin triangles may face the wrong way for that reason. The second
  // attempt leaves them out.
  for (bool tolerant : {false, true}) {
    std::vector<dotPolygonCorner> rest = loop;
    dglWide missing = area;
    triangles->clear();
    dotPolygonCutEars(
        &rest, 2, tolerant,
        [&](const dotPolygonCorner& a, const dotPolygonCorner& b, const dotPolygonCorner& c) {
          const auto number = [&](const dotPolygonCorner& corner) {
            return polygon[&corner - rest.data()];
          };
          triangles->push_back({number(a), number(b), number(c)});
          const auto& t = triangles->back();
          missing -= dglTurn(vertices_[t[0]].place, vertices_[t[1]].place, vertices_[t[2]].place);
          return true;
        });
    // `missing` is the area of the polygon that has no triangles. The rounding of corners can cause
    // a difference of up to this size, so the polygon is completely filled.
    if (std::fabs(static_cast<double>(missing)) <= 4 * perimeter) return true;
  }
  return false;
}

// Separates polygons that touch themselves or each other into single pieces with the same sides:
// where several sides meet at a vertex, the outline always turns left as far as it can.
std::vector<dglFacetMesh::Polygon> dglFacetMesh::separate(
    const std::vector<Polygon>& polygons) const {
  struct Corner {
    int32_t vertex, before, after;  // `before` and `after` are the neighbouring vertices
    int32_t next;                   // index of the polygon's next corner
  };
  std::vector<Corner> corners;
  for (const Polygon& polygon : polygons) {
    const size_t count = polygon.size(), first = corners.size();
    for (size_t i = 0; i < count; i++) {
      corners.push_back({polygon[i], polygon[(i + count - 1) % count], polygon[(i + 1) % count],
                         static_cast<int32_t>(first + (i + 1) % count)});
    }
  }
  std::vector<int32_t> order(corners.size());
  for (size_t i = 0; i < order.size(); i++) order[i] = static_cast<int32_t>(i);
  std::sort(order.begin(), order.end(),
            [&](int32_t a, int32_t b) { return corners[a].vertex < corners[b].vertex; });

  constexpr int32_t kNone = -1;
  // One side of a polygon ends at each of its corners. This has, for each corner, the one from
  // which the outline continues: the same corner, or another one at the same vertex, which may
  // belong to another polygon.
  std::vector<int32_t> wayOn(corners.size(), kNone);
  for (size_t i = 0, end; i < order.size(); i = end) {
    const int32_t vertex = corners[order[i]].vertex;
    for (end = i + 1; end < order.size() && corners[order[end]].vertex == vertex;) end++;
    if (end == i + 1) {
      wayOn[order[i]] = order[i];
      continue;
    }
    // All sides that meet at the vertex are sorted counter-clockwise. A side that arrives continues
    // with the next leaving side clockwise from it.
    struct Way {
      dglPlace direction;
      int32_t corner;
      bool leadsOut;
    };
    std::vector<Way> ways;
    const dglPlace at = vertices_[vertex].place;
    for (size_t k = i; k < end; k++) {
      const Corner& corner = corners[order[k]];
      ways.push_back({vertices_[corner.before].place - at, order[k], false});
      ways.push_back({vertices_[corner.after].place - at, order[k], true});
    }
    std::sort(ways.begin(), ways.end(), [](const Way& a, const Way& b) {
      const int order = dglCompareDirections(a.direction, b.direction);
      return order ? order < 0 : a.leadsOut && !b.leadsOut;
    });
    std::vector<int32_t> waiting;  // leaving sides that no arriving side has yet
    for (size_t k = 0; k < 2 * ways.size(); k++) {
      const Way& way = ways[k % ways.size()];
      if (way.leadsOut) {
        if (k < ways.size()) waiting.push_back(way.corner);
      } else if (wayOn[way.corner] == kNone && !waiting.empty()) {
        wayOn[way.corner] = waiting.back();
        waiting.pop_back();
      }
    }
  }

  std::vector<Polygon> pieces;
  std::vector<bool> used(corners.size());
  for (size_t i = 0; i < corners.size(); i++) {
    Polygon piece;
    for (int32_t k = static_cast<int32_t>(i); !used[k]; k = corners[wayOn[k]].next) {
      used[k] = true;
      piece.push_back(corners[k].vertex);
    }
    if (piece.size() > 2) pieces.push_back(std::move(piece));
  }
  return pieces;
}

bool dglFacetMesh::addPolygons(const std::vector<Polygon>& polygons, double stretch) {
  bool isFull = true;
  Triangles triangles;
  for (const Polygon& piece : separate(polygons)) {
    if (!cut(piece, stretch, &triangles)) {
      isFull = fillUntangled(piece, stretch) && isFull;
      continue;
    }
    for (const auto& corners : triangles) addTriangle(corners);
  }
  return isFull;
}

// Fills a polygon that crosses itself with triangles. Such polygons can occur in narrow places,
// because their corners are rounded. On the surface, one unit of the coordinate v is `stretch`
// times as long as one unit of u. False when a part stayed empty.
bool dglFacetMesh::fillUntangled(const Polygon& polygon, double stretch) {
  std::vector<dglPlace> places;
  for (int32_t vertex : polygon) places.push_back(vertices_[vertex].place);
  std::vector<Polygon> parts;
  for (const std::vector<dglPlace>& part : dglTrimUntangle(places)) {
    parts.emplace_back();
    for (const dglPlace& place : part) {
      parts.back().push_back(vertexAt(place, dglFacetRole::CROSSING));
    }
  }
  bool isFull = !parts.empty();
  Triangles triangles;
  for (const Polygon& piece : separate(parts)) {
    isFull = cut(piece, stretch, &triangles) && isFull;
    for (const auto& corners : triangles) addTriangle(corners);
  }
  return isFull;
}

const double* dglFacetMesh::position(int32_t number) {
  dglFacetVertex& vertex = vertices_[number];
  if (!vertex.isPlaced) {
    double uv[2];
    dglTrimParameters(context_, vertex.place, uv);
    if (dglSurfaceGetPoint(context_->surface, uv, vertex.position)) return nullptr;
    vertex.isPlaced = true;
  }
  return vertex.position;
}

namespace {

// Adds a vertex at `position` to the shape's mesh. Its normal is that of the surface at `place`.
dotVertex* dglTrimVertex(const dglTrimContext* context, const dglPlace& place,
                         const float position[3]) {
  double uv[2], normal[3];
  dglTrimParameters(context, place, uv);
  float turned[3] = {0, 0, 1};
  if (dglSurfaceGetNormal(context->surface, uv, normal) == 0) {
    const double side = dglSurfaceIsForward(context->surface) ? 1 : -1;
    for (int i = 0; i < 3; i++) turned[i] = static_cast<float>(side * normal[i]);
  }
  return dotOctreeInsertVertex(context->octree, DOT_VERTEX_NORMAL, position, turned, nullptr,
                               nullptr, nullptr);
}

}  // namespace

// Sets the positions of all used vertices in single precision. False when a position is missing or
// too large.
bool dglFacetMesh::listPositions(std::vector<std::array<float, 3>>* positions) {
  double size = 0;
  std::vector<bool> isUsed(vertices_.size());
  for (const dglFacet& triangle : triangles_) {
    if (triangle.corners[0] < 0) continue;
    for (int32_t corner : triangle.corners) {
      corner = inSpace(corner);
      if (isUsed[corner]) continue;
      isUsed[corner] = true;
      const double* point = position(corner);
      if (!point || !std::isfinite(point[0] + point[1] + point[2])) return false;
      for (int i = 0; i < 3; i++) size = std::max(size, std::fabs(point[i]));
    }
  }
  // Coordinates below this size, relative to the largest one, become 0. They are rounding errors
  // (the sine of a whole turn is only almost 0). Where a closed surface meets itself, both sides
  // need the same position.
  constexpr double kNoise = 1e-11;
  positions->resize(vertices_.size());
  for (size_t i = 0; i < vertices_.size(); i++) {
    for (int k = 0; isUsed[i] && k < 3; k++) {
      const double value = vertices_[i].position[k];
      const bool isNoise = !vertices_[i].isShared && std::fabs(value) <= kNoise * size;
      (*positions)[i][k] = isNoise ? 0 : static_cast<float>(value);
    }
  }
  return size <= FLT_MAX;
}

bool dglFacetMesh::emit() {
  std::vector<std::array<float, 3>> positions;
  if (!listPositions(&positions)) {
    dpgError(DGL_ERROR_GEOMETRY, 2, "A face has corners without a place in space\n");
    return false;
  }
  std::vector<dotVertex*> made(vertices_.size());
  const bool forward = dglSurfaceIsForward(context_->surface);
  size_t added = 0, skipped = 0;
  for (const dglFacet& triangle : triangles_) {
    if (triangle.corners[0] < 0) continue;
    dotVertex* corners[3];
    for (int i = 0; i < 3; i++) {
      const int32_t corner = inSpace(triangle.corners[i]);
      if (!made[corner]) {
        made[corner] = dglTrimVertex(context_, vertices_[corner].place, positions[corner].data());
      }
      corners[i] = made[corner];
    }
    // Skip triangles of which two corners are the same point, as at a pole.
    if (corners[0]->coord == corners[1]->coord || corners[1]->coord == corners[2]->coord ||
        corners[2]->coord == corners[0]->coord) {
      skipped++;
      continue;
    }
    if (!forward) std::swap(corners[1], corners[2]);
    dotGroupAddTriangle(context_->octree, context_->group, corners[0], corners[1], corners[2]);
    added++;
  }
  // A very narrow face may have lost all its triangles when removeBends() made its edges the same
  // line. Its neighbours meet there, so that is no error.
  if (added > 0 || skipped == 0) return true;
  dpgError(DGL_ERROR_GEOMETRY, 2, "A face has no area\n");
  return false;
}
