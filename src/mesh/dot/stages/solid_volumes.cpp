#include "mesh/dot/stages/solid_volumes.h"

#include <algorithm>
#include <array>
#include <numeric>

#include "mesh/dot/group.h"
#include "mesh/dot/stages/level_mesh.h"
#include "mesh/dot/stages/stage.h"
#include "mesh/dot/triangle.h"
#include "mesh/dot/vertex.h"

namespace {

using Corners = std::array<int32_t, 3>;  // indices of three positions

// Returns the number of a position, which is stored in its field `mark` from bit 1 on, or -1 if it
// has none.
int32_t markedNumber(const dotCoord* coord) { return static_cast<int32_t>(coord->mark >> 1) - 1; }

// Returns the first position of the connected part to which `coord` belongs. While parts are being
// joined, `earlier` leads from each position to an earlier one of the same part, and from the first
// one to itself.
int32_t findFirst(std::vector<int32_t>* earlier, int32_t coord) {
  std::vector<int32_t>& e = *earlier;
  while (e[coord] != coord) coord = e[coord] = e[e[coord]];
  return coord;
}

void join(std::vector<int32_t>* earlier, int32_t a, int32_t b) {
  a = findFirst(earlier, a);
  b = findFirst(earlier, b);
  (*earlier)[std::max(a, b)] = std::min(a, b);
}

}  // namespace

template <class PositionOf, class ForEachTriangle>
void dotSolidVolumes::measure(size_t coords, PositionOf positionOf,
                              ForEachTriangle forEachTriangle) {
  partOf_.resize(coords);
  std::iota(partOf_.begin(), partOf_.end(), 0);
  forEachTriangle([&](const Corners& corners) {
    join(&partOf_, corners[0], corners[1]);
    join(&partOf_, corners[0], corners[2]);
  });

  struct Surface {
    dmdVector origin;
    dmdVector areas = {0, 0, 0};  // vector sum of the triangles' areas; zero if the part is closed
    double area = 0;
  };
  std::vector<Surface> surfaces;
  parts_.clear();
  for (size_t i = 0; i < coords; i++) {
    const auto earlier = static_cast<size_t>(partOf_[i]);
    partOf_[i] = earlier < i ? partOf_[earlier] : static_cast<int32_t>(parts_.size());
    if (earlier < i) continue;
    parts_.emplace_back();
    surfaces.push_back({positionOf(i)});
  }
  forEachTriangle([&](const Corners& corners) {
    const int32_t part = partOf_[corners[0]];
    Surface& surface = surfaces[part];
    const dmdVector a = positionOf(corners[0]) - surface.origin;
    const dmdVector b = positionOf(corners[1]) - surface.origin;
    const dmdVector c = positionOf(corners[2]) - surface.origin;
    const dmdVector area = cross(b - a, c - a);
    surface.areas = surface.areas + area;
    surface.area += length(area);
    parts_[part].volume += dot(a, area);
  });
  // The triangles of a closed surface, as vectors, add up to 0. This is the greatest sum, relative
  // to the area, at which a part still counts as closed. It is far above the rounding errors of
  // single precision.
  constexpr double kClosed = 1e-5;
  constexpr double kLeast = 0.5;
  for (size_t i = 0; i < parts_.size(); i++) {
    if (length(surfaces[i].areas) > kClosed * surfaces[i].area) continue;
    parts_[i].least = kLeast * parts_[i].volume;
  }
}

void dotSolidVolumes::measure(const dotLevelMesh& mesh) {
  const auto positionOf = [&](size_t coord) {
    const float* pos = mesh.vertices[mesh.coords[coord].begin].pos;
    return dmdVector(pos[0], pos[1], pos[2]);
  };
  measure(mesh.coords.size(), positionOf, [&](auto visit) {
    mesh.forEachTriangle([&](int32_t a, int32_t b, int32_t c) {
      visit(Corners{mesh.vertices[a].coord, mesh.vertices[b].coord, mesh.vertices[c].coord});
    });
  });
}

void dotSolidVolumes::measure(const dotOctree* octree, float distance) {
  std::vector<dmdVector> positions;
  std::vector<Corners> triangles;
  const auto numberOf = [&](dotCoord* coord) {
    if (markedNumber(coord) < 0) {
      positions.push_back(dotCoordPosition(coord));
      coord->mark |= uint64_t{positions.size()} << 1;
    }
    return markedNumber(coord);
  };
  dotForEachGroup(octree, distance, [&](const dotGroup* group) {
    for (const dotTriangle* triangle = group->triangles; triangle; triangle = triangle->next) {
      Corners& corners = triangles.emplace_back();
      for (int i = 0; i < 3; i++) corners[i] = numberOf(triangle->corners[i]->coord);
    }
  });
  measure(
      positions.size(), [&](size_t coord) { return positions[coord]; },
      [&](auto visit) { std::for_each(triangles.begin(), triangles.end(), visit); });
}

bool dotSolidVolumes::allowJoin(float distance, const dotCoord* goes, const dotCoord* stays) {
  const int32_t number = markedNumber(goes);
  if (parts_.empty() || number < 0) return true;
  // Compute the volume that the solid loses: that between the triangles at `goes` and the position
  // `stays`.
  const dmdVector origin = dotCoordPosition(stays);
  double lost = 0;
  for (const dotTriangle* triangle : dotTrianglesAt(goes, distance)) {
    dmdVector corners[3];
    for (int i = 0; i < 3; i++) {
      corners[i] = dotCoordPosition(triangle->corners[i]->coord) - origin;
    }
    lost += dot(corners[0], cross(corners[1], corners[2]));
  }
  return allowChange(number, -lost);
}

bool dotSolidVolumes::allowChange(int32_t coord, double volume) {
  if (parts_.empty()) return true;
  Part& part = parts_[partOf_[coord]];
  if (part.least == 0) return true;
  const double left = part.volume + volume;
  if (part.least > 0 ? left < part.least : left > part.least) return false;
  part.volume = left;
  return true;
}
