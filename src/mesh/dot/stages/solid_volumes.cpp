#include "mesh/dot/stages/solid_volumes.h"

#include <cmath>

#include "mesh/dot/group.h"
#include "mesh/dot/stages/stage.h"
#include "mesh/dot/triangle.h"
#include "mesh/dot/vertex.h"
#include "mesh/dot/walk.h"

int32_t dotSolidVolumes::find(int32_t part) {
  while (parts_[part].parent != part) {
    part = parts_[part].parent = parts_[parts_[part].parent].parent;
  }
  return part;
}

int32_t dotSolidVolumes::partOf(dotCoord* coord) {
  if (coord->mark >> 1 == 0) {
    const auto number = static_cast<int32_t>(parts_.size());
    parts_.push_back({number, dotCoordPosition(coord)});
    coord->mark |= static_cast<uint64_t>(number + 1) << 1;
  }
  return find(static_cast<int32_t>((coord->mark >> 1) - 1));
}

void dotSolidVolumes::measure(const dotOctree* octree, float distance) {
  dotForEachGroup(octree, distance, [&](const dotGroup* group) {
    for (const dotTriangle* triangle = group->triangles; triangle; triangle = triangle->next) {
      const int32_t part = partOf(triangle->corners[0]->coord);
      for (int i = 1; i < 3; i++) parts_[partOf(triangle->corners[i]->coord)].parent = part;
    }
  });
  dotForEachGroup(octree, distance, [&](const dotGroup* group) {
    for (const dotTriangle* triangle = group->triangles; triangle; triangle = triangle->next) {
      Part& part = parts_[partOf(triangle->corners[0]->coord)];
      dmdVector corners[3];
      for (int i = 0; i < 3; i++) {
        corners[i] = dotCoordPosition(triangle->corners[i]->coord) - part.origin;
      }
      const dmdVector area = cross(corners[1] - corners[0], corners[2] - corners[0]);
      part.areas = part.areas + area;
      part.area += length(area);
      part.volume += dot(corners[0], cross(corners[1], corners[2]));
    }
  });
  constexpr double kClosed = 1e-5;  // far above what single precision leaves
  constexpr double kLeast = 0.5;
  for (Part& part : parts_) {
    if (length(part.areas) <= kClosed * part.area) part.least = kLeast * part.volume;
  }
}

bool dotSolidVolumes::allowJoin(float distance, const dotCoord* goes, const dotCoord* stays) {
  if (parts_.empty()) return true;
  // What lies between the triangles and the place where they go.
  const dmdVector origin = dotCoordPosition(stays);
  double lost = 0;
  for (const dotTriangle* triangle : dotTrianglesAt(goes, distance)) {
    dmdVector corners[3];
    for (int i = 0; i < 3; i++) {
      corners[i] = dotCoordPosition(triangle->corners[i]->coord) - origin;
    }
    lost += dot(corners[0], cross(corners[1], corners[2]));
  }
  return allowChange(goes, -lost);
}

bool dotSolidVolumes::allowChange(const dotCoord* coord, double volume) {
  if (parts_.empty() || coord->mark >> 1 == 0) return true;
  Part& part = parts_[find(static_cast<int32_t>((coord->mark >> 1) - 1))];
  if (part.least == 0) return true;
  const double left = part.volume + volume;
  if (part.least > 0 ? left < part.least : left > part.least) return false;
  part.volume = left;
  return true;
}
