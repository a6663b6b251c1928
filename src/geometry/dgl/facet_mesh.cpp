/*
 * Cuts polygons of whole-numbered places into triangles, takes out vertices the face can do
 * without and hands the rest to the shape's mesh. Polygons pass through separate and then cut,
 * with fillUntangled for pieces that cut can't fill. Triangles refer to vertices by number, and
 * each vertex heads a list of its uses, which removeCrossing walks to find the triangles around
 * it. A removed triangle keeps its slot, since those lists hold its number, so walks over
 * triangles must skip it. Crossings can go only once the triangles around them are there, and emit
 * comes last.
 */
#include "geometry/dgl/facet_mesh.h"

#include <algorithm>
#include <cmath>

#include "foundation/dpg/error.h"
#include "geometry/dgl/init.h"
#include "geometry/dgl/surface.h"
#include "geometry/dgl/surface_eval.h"
#include "geometry/dgl/trim.h"
#include "geometry/dgl/trim_repair.h"
#include "mesh/dot/group.h"
#include "mesh/dot/octree.h"
#include "mesh/dot/polygon_ears.h"
#include "mesh/dot/vertex.h"

int32_t dglFacetMesh::vertexAt(const dglPlace& place, dglFacetRole role) {
  // The number is the index that push_back fills next, so the map and the array must grow
  // together.
  const auto [found, isNew] = byPlace_.try_emplace(place, static_cast<int32_t>(vertices_.size()));
  if (isNew) vertices_.push_back({place, role, -1, nullptr, -1});
  dglFacetVertex& vertex = vertices_[found->second];
  // Smaller roles are stronger: a place first asked for as LATTICE and then as CORNER stays a
  // CORNER, and removeCrossings leaves it alone.
  vertex.role = std::min(vertex.role, role);
  return found->second;
}

int32_t dglFacetMesh::vertexAt(dglGridPoint* point) {
  if (point->vertex < 0) {
    point->vertex = vertexAt(point->place, dglFacetRole::LATTICE);
    // Only a pointer is kept, so the coordinates must last until emit has read them. A place that
    // was a corner already gets the lattice's position too.
    vertices_[point->vertex].position = point->position;
  }
  return point->vertex;
}

void dglFacetMesh::addTriangle(const std::array<int32_t, 3>& corners) {
  const auto number = static_cast<int32_t>(triangles_.size());
  dglFacet& triangle = triangles_.emplace_back(dglFacet{corners, {}});
  for (int i = 0; i < 3; i++) {
    // Puts the use at the head of the vertex's list. Corner 2 of triangle 4 is 3 * 4 + 2 = 14, and
    // 14 / 3 and 14 % 3 give both back.
    triangle.nextUse[i] = vertices_[corners[i]].firstUse;
    vertices_[corners[i]].firstUse = 3 * number + i;
  }
}

// Into triangles. False when some of the polygon is left over.
bool dglFacetMesh::cut(const std::vector<int32_t>& polygon, double stretch,
                       std::vector<std::array<int32_t, 3>>* triangles) const {
  // Whole numbers, and a power of two between the directions, keep the cutter's answers exact.
  const int exponent = std::ilogb(std::clamp(stretch, 1e-9, 1e9));
  std::vector<dotPolygonCorner> loop;
  dglWide area = 0;
  double perimeter = 0;
  // Counted from the first corner, the numbers stay small, and the modulo closes the polygon.
  const auto from = [&](size_t i) {
    return vertices_[polygon[i % polygon.size()]].place - vertices_[polygon[0]].place;
  };
  for (size_t i = 0; i < polygon.size(); i++) {
    const dglPlace here = from(i), next = from(i + 1);
    // A stretch of 5 has exponent 2, so v is multiplied by 4; 0.3 has exponent -2, which makes it
    // a quarter. The clamp keeps zero away from ilogb.
    loop.push_back({nullptr, {static_cast<double>(here[0]), std::ldexp(here[1], exponent)}});
    // This is twice the area. A square of side 2 gives 8, and its two triangles take off 4 each.
    area += dglCross(here, next);
    perimeter += std::abs(next[0] - here[0]) + std::abs(next[1] - here[1]);
  }
  // Crossings lie up to half a quantum beside their edge, which may turn slivers over: then the
  // second attempt leaves these out.
  for (bool tolerant : {false, true}) {
    // Each attempt cuts up its own copy.
    std::vector<dotPolygonCorner> rest = loop;
    dglWide missing = area;
    // After a failure the triangles of the tolerant attempt remain here. fillUntangled adds them
    // all the same, the other callers don't.
    triangles->clear();
    dotPolygonCutEars(
        &rest, 2, tolerant,
        [&](const dotPolygonCorner& a, const dotPolygonCorner& b, const dotPolygonCorner& c) {
          const auto number = [&](const dotPolygonCorner& corner) {
            // The index comes from the corner's address, so the cutter must pass references into
            // rest and leave the corners at their places.
            return polygon[&corner - rest.data()];
          };
          triangles->push_back({number(a), number(b), number(c)});
          const auto& t = triangles->back();
          missing -= dglTurn(vertices_[t[0]].place, vertices_[t[1]].place, vertices_[t[2]].place);
          return true;
        });
    // The slack grows with the outline, as the rounding does. For a square with sides of 1000
    // quanta, twice the area is 2,000,000 and up to 4 * 4000 = 16,000 may be missing.
    if (std::fabs(static_cast<double>(missing)) <= 4 * perimeter) return true;
  }
  return false;
}

// Polygons with the same sides, each around a single piece: where several ways lead through a
// vertex, each one turns left as far as it can.
std::vector<std::vector<int32_t>> dglFacetMesh::separate(
    const std::vector<std::vector<int32_t>>& polygons) const {
  struct Corner {
    int32_t vertex, before, after;  // vertices
    int32_t next;                   // number of the corner after this one
  };
  std::vector<Corner> corners;
  for (const std::vector<int32_t>& polygon : polygons) {
    const size_t count = polygon.size(), first = corners.size();
    for (size_t i = 0; i < count; i++) {
      // Both neighbours wrap within their own polygon: with three corners numbered from 4, the
      // corner after 6 is 4 again. Adding count before the - 1 keeps the unsigned index from going
      // below zero.
      corners.push_back({polygon[i], polygon[(i + count - 1) % count], polygon[(i + 1) % count],
                         static_cast<int32_t>(first + (i + 1) % count)});
    }
  }
  std::vector<int32_t> order(corners.size());
  for (size_t i = 0; i < order.size(); i++) order[i] = static_cast<int32_t>(i);
  // Brings all visits to one vertex together, whichever polygon they come from.
  std::sort(order.begin(), order.end(),
            [&](int32_t a, int32_t b) { return corners[a].vertex < corners[b].vertex; });

  constexpr int32_t kNone = -1;
  // For each way in the corner with the way out.
  std::vector<int32_t> wayOn(corners.size(), kNone);
  for (size_t i = 0, end; i < order.size(); i = end) {
    const int32_t vertex = corners[order[i]].vertex;
    for (end = i + 1; end < order.size() && corners[order[end]].vertex == vertex;) end++;
    if (end == i + 1) {
      // With a single visit there is no choice: the way in goes on by its own way out.
      wayOn[order[i]] = order[i];
      continue;
    }
    // All ways counter-clockwise; from each way in the next way out lies clockwise.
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
      // In the same direction the way out comes first, so a way in can turn straight back. Where
      // two squares share a side, that side becomes a piece of two vertices, dropped below, and
      // the other six corners form one outline.
      return order ? order < 0 : a.leadsOut && !b.leadsOut;
    });
    std::vector<int32_t> waiting;  // ways out without a way in
    // The second lap serves ways in that came before any way out. For in, out, out, in the last
    // takes the nearer way out, and the first gets the other on the second lap. Ways out are
    // queued in the first lap only, so none is given away twice.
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

  std::vector<std::vector<int32_t>> pieces;
  std::vector<bool> used(corners.size());
  for (size_t i = 0; i < corners.size(); i++) {
    std::vector<int32_t> piece;
    // Every vertex has as many ways in as ways out, so wayOn is set for each corner and no two
    // share one. The walk therefore comes back to where it began.
    for (int32_t k = static_cast<int32_t>(i); !used[k]; k = corners[wayOn[k]].next) {
      used[k] = true;
      piece.push_back(corners[k].vertex);
    }
    if (piece.size() > 2) pieces.push_back(std::move(piece));
  }
  return pieces;
}

bool dglFacetMesh::addPolygons(const std::vector<std::vector<int32_t>>& polygons, double stretch) {
  bool isFull = true;
  std::vector<std::array<int32_t, 3>> triangles;
  for (const std::vector<int32_t>& piece : separate(polygons)) {
    if (!cut(piece, stretch, &triangles)) {
      // The call stands before isFull, so that it still runs after an earlier piece has failed.
      isFull = fillUntangled(piece, stretch) && isFull;
      continue;
    }
    for (const auto& corners : triangles) addTriangle(corners);
  }
  return isFull;
}

// For polygons that cross themselves: crossings with the lattice lie up to half a quantum beside
// their edge, which is enough in narrow places.
bool dglFacetMesh::fillUntangled(const std::vector<int32_t>& polygon, double stretch) {
  std::vector<dglPlace> places;
  for (int32_t vertex : polygon) places.push_back(vertices_[vertex].place);
  std::vector<std::vector<int32_t>> parts;
  for (const std::vector<dglPlace>& part : dglTrimUntangle(places)) {
    parts.emplace_back();
    for (const dglPlace& place : part) {
      // A place that is a corner already keeps its role; only new places, where sides meet, become
      // crossings that may be removed later.
      parts.back().push_back(vertexAt(place, dglFacetRole::CROSSING));
    }
  }
  bool isFull = !parts.empty();
  std::vector<std::array<int32_t, 3>> triangles;
  for (const std::vector<int32_t>& piece : separate(parts)) {
    isFull = cut(piece, stretch, &triangles) && isFull;
    for (const auto& corners : triangles) addTriangle(corners);
  }
  return isFull;
}

// The triangles round a crossing make a fan that begins and ends on the same edge of the face. Its
// outline without the crossing has the same shape.
bool dglFacetMesh::removeCrossing(int32_t vertex, double stretch) {
  // The side of a triangle that faces the crossing. When the crossing is 8 in triangle (7, 8, 9),
  // the step leads from 9 to 7.
  struct Step {
    int32_t from, to, triangle;
  };
  std::vector<Step> steps;
  for (int32_t use = vertices_[vertex].firstUse; use >= 0;) {
    const dglFacet& triangle = triangles_[use / 3];
    const int corner = use % 3;
    if (triangle.corners[0] >= 0) {
      steps.push_back(
          {triangle.corners[(corner + 1) % 3], triangle.corners[(corner + 2) % 3], use / 3});
    }
    use = triangle.nextUse[corner];
  }
  // No triangle uses it any more, so it counts as removed.
  if (steps.empty()) return true;
  std::sort(steps.begin(), steps.end(),
            [](const Step& a, const Step& b) { return a.from < b.from; });
  const auto findStep = [&](int32_t from) {
    const auto step = std::lower_bound(steps.begin(), steps.end(), from,
                                       [](const Step& a, int32_t b) { return a.from < b; });
    return step != steps.end() && step->from == from ? &*step : nullptr;
  };
  std::vector<int32_t> ends;
  for (const Step& step : steps) ends.push_back(step.to);
  std::sort(ends.begin(), ends.end());
  std::vector<int32_t> outline;
  for (const Step& step : steps) {
    if (!std::binary_search(ends.begin(), ends.end(), step.from)) outline.push_back(step.from);
  }
  // A fan has just one start that no other step leads to. A closed ring round the vertex has none
  // and two separate fans have two, and neither can be replaced by one outline.
  if (outline.size() != 1) return false;
  while (const Step* step = findStep(outline.back())) {
    // Steps that run in a circle would never end otherwise.
    if (outline.size() > steps.size()) return false;
    outline.push_back(step->to);
  }
  if (outline.size() != steps.size() + 1) return false;
  if (!isOnEdge(vertex, outline.front(), outline.back())) return false;

  std::vector<std::array<int32_t, 3>> triangles;
  // Three triangles have an outline of four corners, which takes two. A lone triangle has only two
  // corners left and goes without a replacement.
  if (outline.size() > 2 && !cut(outline, stretch, &triangles)) return false;
  // Nothing is changed before this point, so a false return leaves the mesh as it was.
  for (const Step& step : steps) triangles_[step.triangle].corners[0] = -1;
  for (const auto& corners : triangles) addTriangle(corners);
  return true;
}

void dglFacetMesh::removeCrossings(double stretch) {
  std::vector<int32_t> left, kept;
  for (size_t i = 0; i < vertices_.size(); i++) {
    if (vertices_[i].role == dglFacetRole::CROSSING) left.push_back(static_cast<int32_t>(i));
  }
  // One that couldn't go may be free when its neighbours are gone.
  for (size_t before = 0; left.size() != before;) {
    // The passes end when one of them removes nothing.
    before = left.size();
    kept.clear();
    for (int32_t vertex : left) {
      if (!removeCrossing(vertex, stretch)) kept.push_back(vertex);
    }
    left.swap(kept);
  }
}

bool dglFacetMesh::findPosition(int32_t number, float position[3]) const {
  const dglFacetVertex& vertex = vertices_[number];
  double uv[2], evaluated[3];
  const double* point = vertex.position;
  if (!point) {
    dglTrimParameters(context_, vertex.place, uv);
    if (dglSurfaceGetPoint(context_->surface, uv, evaluated)) return false;
    point = evaluated;
  }
  std::copy_n(point, 3, position);
  // Tested as float, so that a coordinate too large for single precision fails as well.
  return std::isfinite(position[0]) && std::isfinite(position[1]) && std::isfinite(position[2]);
}

// Whether a crossing lies between two vertices, on an edge that has a length in space.
bool dglFacetMesh::isOnEdge(int32_t vertex, int32_t a, int32_t b) const {
  const dglPlace &from = vertices_[a].place, &to = vertices_[b].place;
  const dglPlace edge = to - from;
  const dglWide beside = dglTurn(from, to, vertices_[vertex].place);
  // Half a quantum of rounding in u and v changes the turn by at most half of |du| + |dv|; four
  // times that is allowed. For an edge of (300, 400) the limit is 1400, which is 2.8 quanta beside
  // it.
  const int64_t rounded = 2 * (std::abs(edge[0]) + std::abs(edge[1]));
  float pointA[3], pointB[3];
  return beside <= rounded && beside >= -rounded && findPosition(a, pointA) &&
         findPosition(b, pointB) && !std::equal(pointA, pointA + 3, pointB);
}

// The vertex of the shape's mesh at a place of the surface.
static dotVertex* dglTrimVertex(const dglTrimContext* context, const dglPlace& place,
                                const float position[3]) {
  double uv[2], normal[3];
  dglTrimParameters(context, place, uv);
  // Stays when the surface has no normal at this place.
  float turned[3] = {0, 0, 1};
  if (dglSurfaceGetNormal(context->surface, uv, normal) == 0) {
    const double side = dglSurfaceIsForward(context->surface) ? 1 : -1;
    for (int i = 0; i < 3; i++) turned[i] = static_cast<float>(side * normal[i]);
  }
  return dotOctreeInsertVertex(context->octree, DOT_VERTEX_NORMAL, position, turned, nullptr,
                               nullptr, nullptr);
}

bool dglFacetMesh::emit() const {
  struct Position {
    float at[3];
  };
  std::vector<Position> positions(vertices_.size());
  std::vector<bool> isUsed(vertices_.size());
  for (const dglFacet& triangle : triangles_) {
    if (triangle.corners[0] < 0) continue;
    for (int32_t corner : triangle.corners) {
      corner = inSpace(corner);
      if (isUsed[corner]) continue;
      isUsed[corner] = true;
      // All positions are found before the first triangle is added, so that a failure leaves the
      // group untouched.
      if (!findPosition(corner, positions[corner].at)) {
        dpgError(DGL_ERROR_GEOMETRY, 2, "A face has corners without a place in space\n");
        return false;
      }
    }
  }
  std::vector<dotVertex*> made(vertices_.size());
  const bool forward = dglSurfaceIsForward(context_->surface);
  for (const dglFacet& triangle : triangles_) {
    if (triangle.corners[0] < 0) continue;
    dotVertex* corners[3];
    for (int i = 0; i < 3; i++) {
      const int32_t corner = inSpace(triangle.corners[i]);
      // Made at the first use, so vertices whose triangles are all gone never reach the octree.
      if (!made[corner]) {
        made[corner] = dglTrimVertex(context_, vertices_[corner].place, positions[corner].at);
      }
      corners[i] = made[corner];
    }
    // In a pole two corners are one point.
    if (corners[0]->coord == corners[1]->coord || corners[1]->coord == corners[2]->coord ||
        corners[2]->coord == corners[0]->coord) {
      // Two vertices can differ in their normals and still share a point, hence the comparison by
      // coord.
      continue;
    }
    // Counter-clockwise in the parameters is clockwise when seen from the side of the turned
    // normal.
    if (!forward) std::swap(corners[1], corners[2]);
    dotGroupAddTriangle(context_->octree, context_->group, corners[0], corners[1], corners[2]);
  }
  return true;
}
