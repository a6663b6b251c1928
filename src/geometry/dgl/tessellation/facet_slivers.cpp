// Improves slivers, very thin triangles that arise where the lattice (the lines of constant u and v
// by which a face is cut) passes close to an edge of the face. They run the right way in the
// parameter plane, but on a curved surface they may face backwards.

#include <algorithm>
#include <cmath>

#include "geometry/dgl/settings.h"
#include "geometry/dgl/surface.h"
#include "geometry/dgl/surface_eval.h"
#include "geometry/dgl/tessellation/facet_mesh.h"
#include "geometry/dgl/tessellation/trim.h"
#include "geometry/dmd/vector.h"

int32_t dglFacetMesh::findTriangle(int32_t a, int32_t b) const {
  for (int32_t use = vertices_[a].firstUse; use >= 0; use = triangles_[use / 3].nextUse[use % 3]) {
    const auto& corners = triangles_[use / 3].corners;
    if (corners[0] >= 0 && corners[(use % 3 + 1) % 3] == b) return use / 3;
  }
  return -1;
}

// Returns the rating of the worst triangle: its height divided by its longest side, so thin
// triangles get little. A negative value means that a triangle faces away from `up`, the surface's
// normal.
double dglFacetMesh::rateShape(const Triangles& triangles, const dmdVector& up) {
  double worst = 1;
  for (const auto& corners : triangles) {
    const double* points[3];
    for (int i = 0; i < 3; i++) {
      points[i] = position(corners[i]);
      if (!points[i]) return -1;
    }
    const dmdVector a = points[0], b = points[1], c = points[2];
    const double longest =
        std::max({squaredLength(b - a), squaredLength(c - b), squaredLength(a - c)});
    if (longest > 0) worst = std::min(worst, dot(cross(b - a, c - a), up) / longest);
  }
  return worst;
}

// Tries to replace the triangle with the index `number` if it is a sliver, a very thin triangle.
// First its longest side is replaced by the other diagonal of the two triangles there. If that
// doesn't help, the corner opposite to that side is removed, provided that it lies inside the face.
// On the surface, one unit of the coordinate v is `stretch` times as long as one unit of u.
void dglFacetMesh::improve(int32_t number, double stretch) {
  // The next limits are heights of a triangle, relative to its longest side.
  constexpr double kThin = 0.25;    // triangles that are less thin don't face backwards
  constexpr double kSliver = 0.05;  // bad even if it faces the right way
  constexpr double kBetter = 1.01;  // smaller gains aren't worth a change
  std::array<int32_t, 3> corners = triangles_[number].corners;
  const double *a = position(corners[0]), *b = position(corners[1]), *c = position(corners[2]);
  if (!a || !b || !c) return;
  const dmdVector sides[3] = {dmdVector(b) - dmdVector(a), dmdVector(c) - dmdVector(b),
                              dmdVector(a) - dmdVector(c)};
  const auto longest = std::max_element(sides, sides + 3, [](const auto& x, const auto& y) {
    return squaredLength(x) < squaredLength(y);
  });
  const dmdVector across = cross(sides[0], sides[1]);
  const double shape = length(across) / squaredLength(*longest);
  if (!(shape < kThin)) return;
  std::rotate(corners.begin(), corners.begin() + (longest - sides), corners.end());

  double uv[2], normal[3];
  dglTrimParameters(context_, vertices_[corners[2]].place, uv);
  if (dglSurfaceGetNormal(context_->surface, uv, normal)) return;
  if (shape > kSliver && dot(across, normal) > 0) return;
  const auto tryInstead = [&](const std::vector<int32_t>& old, const Triangles& triangles) {
    Triangles before;
    for (int32_t triangle : old) before.push_back(triangles_[triangle].corners);
    const double rating = rateShape(triangles, normal), ratingBefore = rateShape(before, normal);
    if (rating <= 0 || rating <= kBetter * ratingBefore) return false;
    // A triangle that faces the wrong way is worse than one that is somewhat too far from the
    // surface. So triangles that replace it may be 1.5 times as far away as the job otherwise
    // allows.
    const double tolerance = (ratingBefore <= 0 ? 1.5 : 1) * context_->limits.maxChordHeight;
    if (!followsSurface(triangles, normal, tolerance)) return false;
    replace(old, triangles);
    return true;
  };

  const auto [p, q, apex] = corners;
  const int32_t neighbour = findTriangle(q, p);
  if (neighbour >= 0) {
    const auto& others = triangles_[neighbour].corners;
    const int32_t opposite = others[0] + others[1] + others[2] - p - q;
    const dglPlace &from = vertices_[opposite].place, &to = vertices_[apex].place;
    if (dglTurn(vertices_[p].place, from, to) > 0 && dglTurn(from, vertices_[q].place, to) > 0 &&
        tryInstead({number, neighbour}, {{p, opposite, apex}, {opposite, q, apex}})) {
      return;
    }
  }
  if (vertices_[apex].role != dglFacetRole::LATTICE) return;
  const Fan fan = findFan(apex);
  Triangles triangles;
  if (!fan.outline.empty() && fan.isClosed && cut(fan.outline, stretch, &triangles)) {
    tryInstead(fan.triangles, triangles);
  }
}

void dglFacetMesh::removeSlivers(double stretch) {
  if (context_->surface->type == DGL_SURFACE_PLANE) return;
  const auto isAtEdge = [this](int32_t v) { return vertices_[v].role == dglFacetRole::CORNER; };
  // The triangles are gone through several times: a change that didn't help at first may do so when
  // the neighbours have changed.
  constexpr int kMostRounds = 4;  // enough for 98 of 100 random faces
  size_t before = 0;
  for (int round = 0; round < kMostRounds && triangles_.size() != before; round++) {
    before = triangles_.size();
    for (size_t i = 0; i < before; i++) {
      const auto& corners = triangles_[i].corners;
      if (corners[0] >= 0 && std::any_of(corners.begin(), corners.end(), isAtEdge)) {
        improve(static_cast<int32_t>(i), stretch);
      }
    }
  }
}
