// Brings triangles closer to the surface. After vertices were removed from the edges of the face,
// the new triangles may reach across a bend of the surface. They get another diagonal, or a vertex
// in the middle of a side, which also shortens sides that are too long.

#include <algorithm>
#include <cmath>
#include <limits>
#include <queue>
#include <tuple>

#include "geometry/dgl/settings.h"
#include "geometry/dgl/surface.h"
#include "geometry/dgl/surface_eval.h"
#include "geometry/dgl/tessellation/facet_mesh.h"
#include "geometry/dgl/tessellation/trim.h"
#include "geometry/dmd/vector.h"

namespace {

// Points of a triangle, given by the weights of its three corners.
constexpr double kMiddle[3] = {1.0 / 3, 1.0 / 3, 1.0 / 3};
constexpr double kMiddlesOfSides[3][3] = {{0.5, 0.5, 0}, {0, 0.5, 0.5}, {0.5, 0, 0.5}};

// Returns the distance between the surface and the plane of a triangle at one point of the
// triangle, which `shares` gives by the weights of the corners. Infinite where the surface has no
// point.
double heightAt(const dglSurface* surface, const dglPlacedFacet& facet, const double shares[3]) {
  double uv[2], point[3];
  facet.mix(shares, uv);
  if (dglSurfaceGetPoint(surface, uv, point)) return std::numeric_limits<double>::infinity();
  const dmdVector normal = facet.normal();
  const double size = length(normal);
  return size > 0 ? std::fabs(dot(dmdVector(point) - facet.points[0], normal)) / size : 0;
}

// Returns 0 for a triangle that faces to the same side as the surface. A triangle that faces
// backwards lies on top of its neighbour. For such a triangle, returns how far it reaches over the
// neighbour: its height above its longest side.
double overlap(const dglSurface* surface, const dglPlacedFacet& facet) {
  const double longest = std::sqrt(facet.longestSquared());
  double uv[2], up[3];
  facet.mix(kMiddle, uv);
  if (!(longest > 0) || dglSurfaceGetNormal(surface, uv, up)) return 0;
  return std::max(0.0, -dot(facet.normal(), up) / longest);
}

}  // namespace

bool dglFacetMesh::locate(const std::array<int32_t, 3>& corners, dglPlacedFacet* facet) {
  for (int i = 0; i < 3; i++) {
    const double* point = position(corners[i]);
    if (!point) return false;
    facet->points[i] = point;
    dglTrimParameters(context_, vertices_[corners[i]].place, facet->uv[i]);
  }
  return true;
}

double dglFacetMesh::measureHeight(const Triangles& triangles, const double up[3], double most) {
  constexpr double kInfinity = std::numeric_limits<double>::infinity();
  const dglSurface* surface = context_->surface;
  if (surface->type == DGL_SURFACE_PLANE) return 0;
  double highest = 0;
  for (const auto& corners : triangles) {
    dglPlacedFacet facet;
    if (!locate(corners, &facet)) return kInfinity;
    if (dot(facet.normal(), up) < 0) {
      // `up` is a single normal for all these triangles. Where the surface turns over within a few
      // triangles, it may point to the wrong side. So the triangle is also compared with the
      // surface's normal at its own middle.
      double uv[2], here[3];
      facet.mix(kMiddle, uv);
      if (dglSurfaceGetNormal(surface, uv, here) || dot(facet.normal(), here) < 0) return kInfinity;
    }
    for (const double* shares :
         {kMiddle, kMiddlesOfSides[0], kMiddlesOfSides[1], kMiddlesOfSides[2]}) {
      const double height = heightAt(surface, facet, shares);
      if (height > most) return kInfinity;
      highest = std::max(highest, height);
    }
  }
  return highest;
}

// The triangle with the index `number` shares the side that begins at its corner `side` (0 to 2)
// with a neighbour. Replaces this side by the other diagonal of the two triangles. Does so only if
// both new triangles are close to the surface and face in the direction `up`. Returns whether the
// side was replaced.
bool dglFacetMesh::turnSide(int32_t number, int side, const double up[3]) {
  const auto& corners = triangles_[number].corners;
  const int32_t p = corners[side], q = corners[(side + 1) % 3], apex = corners[(side + 2) % 3];
  const int32_t neighbour = findTriangle(q, p);
  if (neighbour < 0) return false;
  const auto& others = triangles_[neighbour].corners;
  const int32_t opposite = others[0] + others[1] + others[2] - p - q;
  const dglPlace &from = vertices_[opposite].place, &to = vertices_[apex].place;
  if (dglTurn(vertices_[p].place, from, to) <= 0 || dglTurn(from, vertices_[q].place, to) <= 0) {
    return false;
  }
  const Triangles turned = {{p, opposite, apex}, {opposite, q, apex}};
  if (!followsSurface(turned, up, context_->limits.maxChordHeight)) return false;
  replace({number, neighbour}, turned);
  return true;
}

// Inserts a vertex into the triangle with the index `number`: in the middle of the side that begins
// at its corner number `side` (0 to 2), or in the middle of the triangle when `side` is -1. Does
// nothing when the new vertex would be too close to another one.
void dglFacetMesh::insertVertex(int32_t number, int side) {
  const std::array<int32_t, 3> corners = triangles_[number].corners;
  std::vector<int32_t> old = {number};
  Polygon outline(corners.begin(), corners.end());
  dglPlace place = {};
  if (side < 0) {
    for (int k = 0; k < 2; k++) {
      dglWide sum = 0;
      for (const int32_t corner : corners) sum += vertices_[corner].place[k];
      place[k] = dglDivideRounded(sum, 3);
    }
  } else {
    const int32_t p = corners[side], q = corners[(side + 1) % 3];
    old.push_back(findTriangle(q, p));
    const auto& others = triangles_[old.back()].corners;
    outline = {p, others[0] + others[1] + others[2] - p - q, q, corners[(side + 2) % 3]};
    const dglPlace &from = vertices_[p].place, &to = vertices_[q].place;
    place = {{from[0] + (to[0] - from[0]) / 2, from[1] + (to[1] - from[1]) / 2}};
  }
  if (byPlace_.count(place)) return;
  for (size_t i = 0; i < outline.size(); i++) {
    const int32_t next = outline[(i + 1) % outline.size()];
    if (dglTurn(place, vertices_[outline[i]].place, vertices_[next].place) <= 0) return;
  }
  // Smallest distance from the other vertices, relative to the chord height. (That is the largest
  // distance that the job allows between triangles and surface.) A nearer vertex would be merged
  // with its neighbour.
  constexpr double kApart = 0.05;
  const double apart = kApart * context_->limits.maxChordHeight;
  double uv[2], point[3];
  dglTrimParameters(context_, place, uv);
  if (dglSurfaceGetPoint(context_->surface, uv, point)) return;
  for (const int32_t corner : outline) {
    const double* other = position(corner);
    if (!other || length(dmdVector(other) - point) < apart) return;
  }
  const int32_t middle = vertexAt(place, dglFacetRole::LATTICE);
  Triangles triangles;
  for (size_t i = 0; i < outline.size(); i++) {
    triangles.push_back({middle, outline[i], outline[(i + 1) % outline.size()]});
  }
  replace(old, triangles);
}

const double* dglFacetMesh::normal(int32_t vertex) {
  if (normals_.size() < vertices_.size()) normals_.resize(vertices_.size());
  Normal& normal = normals_[vertex];
  if (normal.status > 0) {
    double uv[2];
    dglTrimParameters(context_, vertices_[vertex].place, uv);
    normal.status = static_cast<int8_t>(dglSurfaceGetNormal(context_->surface, uv, normal.up));
  }
  return normal.status == 0 ? normal.up : nullptr;
}

// Whether the surface folds back within a triangle, so that the triangle covers only a part of it.
bool dglFacetMesh::isFolded(const std::array<int32_t, 3>& corners, const dglPlacedFacet& facet) {
  constexpr double kBack = -0.5;  // cosine; sharp bends turn by less within a triangle
  const uint8_t type = context_->surface->type;
  if (type != DGL_SURFACE_NURB && type != DGL_SURFACE_RULED) return false;
  const dmdVector up = facet.normal();
  const double area = length(up);
  const double chordHeight = context_->limits.maxChordHeight;
  if (area * area <= chordHeight * chordHeight * facet.longestSquared()) return false;
  for (int i = 0; i < 3; i++) {
    const double* there = normal(corners[i]);
    if (!there || dot(up, there) >= kBack * area) continue;
    // At the tip of a cone, the surface has no useful normal at the corner itself. So compare the
    // triangle with the normal at a place a little beside the corner.
    constexpr double kNext = 0.1;  // share of each of the other corners
    double shares[3] = {kNext, kNext, kNext}, uv[2], here[3];
    shares[i] = 1 - 2 * kNext;
    facet.mix(shares, uv);
    if (dglSurfaceGetNormal(context_->surface, uv, here) == 0 && dot(up, here) < kBack * area) {
      return true;
    }
  }
  return false;
}

void dglFacetMesh::bringCloser(int32_t number) {
  const std::array<int32_t, 3> corners = triangles_[number].corners;
  dglPlacedFacet facet;
  if (!locate(corners, &facet)) return;
  // Only sides inside the face may be changed, not those on its edge.
  const auto isInside = [&](int side) {
    return findTriangle(corners[(side + 1) % 3], corners[side]) >= 0;
  };
  double highest = 0;
  int worst = -1;
  for (int side = 0; side < 3; side++) {
    if (!isInside(side)) continue;
    const double height = heightAt(context_->surface, facet, kMiddlesOfSides[side]);
    if (!(height > highest)) continue;
    highest = height;
    worst = side;
  }
  const double inside = heightAt(context_->surface, facet, kMiddle);
  const bool folded = isFolded(corners, facet);
  const double chordHeight = context_->limits.maxChordHeight;
  const bool isOver = folded || overlap(context_->surface, facet) > chordHeight;
  if (std::max(highest, inside) <= chordHeight && !isOver) return;

  double up[3];
  if (dglSurfaceGetNormal(context_->surface, facet.uv[0], up)) return;
  for (int side = 0; side < 3 && !folded; side++) {
    if (turnSide(number, side, up)) return;
  }
  if (isOver) {
    double longest = 0;
    for (int side = 0; side < 3; side++) {
      const double size = squaredLength(facet.points[(side + 1) % 3] - facet.points[side]);
      if (size <= longest || !isInside(side)) continue;
      longest = size;
      worst = side;
    }
  }
  insertVertex(number, isOver || highest > 0.5 * chordHeight ? worst : -1);
}

void dglFacetMesh::refine(size_t first) {
  if (context_->surface->type == DGL_SURFACE_PLANE) return;
  const auto isAtEdge = [this](int32_t v) { return vertices_[v].role == dglFacetRole::CORNER; };
  // No more triangles are made than this. Halving a side brings it four times closer to the
  // surface, so far fewer are needed.
  const size_t most = 9 * triangles_.size();
  for (size_t i = 0; i < triangles_.size() && triangles_.size() < most; i++) {
    const auto& corners = triangles_[i].corners;
    if (corners[0] < 0) continue;
    if (i < first && std::none_of(corners.begin(), corners.end(), isAtEdge)) continue;
    bringCloser(static_cast<int32_t>(i));
  }
}

// Halves all triangle sides that are longer than the limit. A side is halved only when it is the
// longest one of both its triangles. All new sides are then shorter, on a plane by at least an
// eighth (M.-C. Rivara, New longest-edge algorithms, 1997). In an almost flat triangle, the middle
// may already have another vertex; the side is then replaced by the other diagonal.
void dglFacetMesh::shortenSides() {
  const double longest = context_->limits.maxEdgeLength;
  if (!(longest > 0)) return;
  const double limit = longest * longest;
  constexpr double kSame = 1 + 1e-9;  // far above rounding, far below what a bisection gains
  std::priority_queue<std::tuple<double, int32_t, int32_t>> sides;  // squared length, from, to
  const auto addSides = [&](const dglFacet& triangle, double most) {
    dglPlacedFacet facet;
    if (triangle.corners[0] < 0 || !locate(triangle.corners, &facet)) return;
    for (int i = 0; i < 3; i++) {
      const double size = squaredLength(facet.points[(i + 1) % 3] - facet.points[i]);
      if (size > limit && size < most) {
        sides.emplace(size, triangle.corners[i], triangle.corners[(i + 1) % 3]);
      }
    }
  };
  const auto turnToShorter = [&](const int32_t numbers[2], int side, double most) {
    const auto& corners = triangles_[numbers[0]].corners;
    const int32_t from = corners[side], to = corners[(side + 1) % 3];
    const auto apex = [&](int32_t number) {
      const auto& [a, b, c] = triangles_[number].corners;
      return dmdVector(position(a + b + c - from - to));
    };
    const double* up = normal(from);
    if (up && squaredLength(apex(numbers[1]) - apex(numbers[0])) < most) {
      turnSide(numbers[0], side, up);
    }
  };
  for (const dglFacet& triangle : triangles_) {
    addSides(triangle, std::numeric_limits<double>::infinity());
  }
  while (!sides.empty()) {
    const auto [size, from, to] = sides.top();
    sides.pop();
    const int32_t numbers[2] = {findTriangle(from, to), findTriangle(to, from)};
    const bool isLongest = std::all_of(numbers, numbers + 2, [&, most = size](int32_t number) {
      dglPlacedFacet facet;
      return number >= 0 && locate(triangles_[number].corners, &facet) &&
             facet.longestSquared() <= kSame * most;
    });
    if (!isLongest) continue;
    const auto& corners = triangles_[numbers[0]].corners;
    const size_t first = triangles_.size();
    const auto side =
        static_cast<int>(std::find(corners.begin(), corners.end(), from) - corners.begin());
    insertVertex(numbers[0], side);
    if (triangles_.size() == first) turnToShorter(numbers, side, size);
    for (size_t i = first; i < triangles_.size(); i++) addSides(triangles_[i], size);
  }
}
