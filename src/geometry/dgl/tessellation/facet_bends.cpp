// Removes the corners that an edge has only in the parameter plane. An edge that is almost straight
// in space may bend there, and in a narrow face, the outline follows its edges more closely than in
// others. The neighbouring face has no such corners.
//
// A triangle without these corners covers different areas in the parameter plane and in space. So
// the gaps are filled by their shape in space, with the smallest area, as by Barequet and Sharir.

#include <algorithm>
#include <cmath>
#include <limits>

#include "geometry/dgl/tessellation/facet_mesh.h"
#include "geometry/dgl/tessellation/trim.h"
#include "geometry/dmd/vector.h"

// Fills an outline with triangles, choosing them by the corners' positions in space instead of the
// parameter plane. False when a corner has no finite position, or when the outline has too many
// corners.
bool dglFacetMesh::cutInSpace(const Polygon& outline, Triangles* triangles) {
  constexpr size_t kMostCorners = 100;  // time grows with the third power
  // An outline can be filled with triangles in many ways. The way with the smallest area is chosen,
  // but the lengths of the triangles' sides count too, with this weight. So of two ways with the
  // same area, the one with shorter sides is taken.
  constexpr double kSides = 1e-3;
  const size_t count = outline.size();
  triangles->clear();
  if (count > kMostCorners) return false;
  std::vector<dmdVector> points;
  for (const int32_t corner : outline) {
    const double* point = position(corner);
    if (!point) return false;
    points.emplace_back(point);
  }
  // The cheapest triangles between the corners i to k of the outline. `middle` is the third corner
  // of the triangle at the line from i to k.
  struct Part {
    double cost = 0;
    size_t middle = 0;
  };
  std::vector<Part> parts(count * count);
  const auto part = [&](size_t i, size_t k) -> Part& { return parts[i * count + k]; };
  for (size_t size = 2; size < count; size++) {
    for (size_t i = 0; i + size < count; i++) {
      const size_t k = i + size;
      part(i, k).cost = std::numeric_limits<double>::infinity();
      for (size_t middle = i + 1; middle < k; middle++) {
        const dmdVector a = points[middle] - points[i], b = points[k] - points[middle];
        const double cost = part(i, middle).cost + part(middle, k).cost + length(cross(a, b)) +
                            kSides * (squaredLength(a) + squaredLength(b));
        if (cost < part(i, k).cost) part(i, k) = {cost, middle};
      }
    }
  }
  if (!std::isfinite(part(0, count - 1).cost)) return false;
  std::vector<std::pair<size_t, size_t>> left = {{0, count - 1}};
  while (!left.empty()) {
    const auto [i, k] = left.back();
    left.pop_back();
    if (k < i + 2) continue;
    const size_t middle = part(i, k).middle;
    triangles->push_back({outline[i], outline[middle], outline[k]});
    left.emplace_back(i, middle);
    left.emplace_back(middle, k);
  }
  return true;
}

bool dglFacetMesh::removeBend(int32_t vertex, int32_t round) {
  if (vertices_[vertex].busy == round) return false;
  const Fan fan = findFan(vertex);
  if (fan.triangles.empty()) return true;
  Triangles triangles;
  if (fan.outline.empty() || fan.isClosed || !cutInSpace(fan.outline, &triangles)) return false;
  replace(fan.triangles, triangles);
  vertices_[fan.outline.front()].busy = vertices_[fan.outline.back()].busy = round;
  return true;
}

void dglFacetMesh::removeBends() {
  std::vector<int32_t> bends;
  for (const dglPlace& place : context_->bends) {
    const auto found = byPlace_.find(place);
    if (found != byPlace_.end() && !vertices_[found->second].isShared) {
      bends.push_back(found->second);
    }
  }
  std::sort(bends.begin(), bends.end());
  for (int32_t vertex : bends) vertices_[vertex].busy = -1;
  dglRemoveInRounds(std::move(bends),
                    [this](int32_t vertex, int32_t round) { return removeBend(vertex, round); });
}
