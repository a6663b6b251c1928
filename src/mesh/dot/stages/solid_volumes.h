// Inside the library: keeps solids from being laid flat or turned inside out where positions go one
// by one, each as harmless as the next.
#pragma once

#include <cstddef>
#include <cstdint>
#include <vector>

struct dotCoord;
struct dotOctree;
class dotLevelMesh;

class dotSolidVolumes {
 public:
  // Finds the connected parts and what lies inside them. Positions have their numbers in the level
  // mesh; without one they get numbers, which stand in their marks from bit 1 on. These bits must
  // be clear.
  void measure(const dotLevelMesh& mesh);
  void measure(const dotOctree* octree, float distance);

  // Whether a solid keeps half of its volume when `goes` joins `stays`, which counts as done then.
  // Always for what isn't closed, and before measure().
  bool allowJoin(float distance, const dotCoord* goes, const dotCoord* stays);

  // The same for a change of the triangles round a position that adds a sixth of `volume`.
  bool allowChange(int32_t coord, double volume);

 private:
  struct Part {
    double volume = 0;
    double least = 0;  // below 0 for a hollow; 0 when it doesn't matter
  };
  template <class PositionOf, class ForEachTriangle>
  void measure(size_t coords, PositionOf positionOf, ForEachTriangle forEachTriangle);

  std::vector<int32_t> partOf_;  // by the number of a position
  std::vector<Part> parts_;
};
