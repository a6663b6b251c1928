// Inside the library: keeps solids from being flattened or turned inside out by many small changes,
// each of which looks harmless.
#pragma once

#include <cstddef>
#include <cstdint>
#include <vector>

struct dotCoord;
struct dotOctree;
class dotLevelMesh;

class dotSolidVolumes {
 public:
  // Finds the connected parts of the mesh and their volumes, with which later changes are compared.
  // For a dotLevelMesh, a position is identified by its index there. For an octree, positions are
  // numbered, and the numbers are stored in their field `mark` from bit 1 on; these bits must be
  // clear before.
  void measure(const dotLevelMesh& mesh);
  void measure(const dotOctree* octree, float distance);

  // Whether the solid keeps at least half of its original volume if `goes` is merged into `stays`,
  // in LODs with this near distance. If so, the change is recorded as made. Always true if the
  // surface isn't closed or measure() wasn't called.
  bool allowJoin(float distance, const dotCoord* goes, const dotCoord* stays);

  // Whether the solid keeps at least half of its original volume if the triangles around a position
  // are changed. If so, the change is recorded as made. `volume` is six times the volume that the
  // solid gains.
  bool allowChange(int32_t coord, double volume);

 private:
  struct Part {
    double volume = 0;
    double least = 0;  // least volume allowed: negative for a cavity, 0 if any volume is allowed
  };
  template <class PositionOf, class ForEachTriangle>
  void measure(size_t coords, PositionOf positionOf, ForEachTriangle forEachTriangle);

  std::vector<int32_t> partOf_;  // index of the part for each position
  std::vector<Part> parts_;
};
