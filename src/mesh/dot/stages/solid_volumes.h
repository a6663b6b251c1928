// Inside the library: keeps solids from being laid flat or turned inside out where positions go one
// by one, each as harmless as the next.
#pragma once

#include <cstdint>
#include <vector>

#include "geometry/dmd/vector.h"

struct dotCoord;
struct dotOctree;

class dotSolidVolumes {
 public:
  // Finds the connected parts of the mesh. Their numbers stand in the positions' marks from bit 1 on,
  // which must be clear.
  void measure(const dotOctree* octree, float distance);

  // Whether a solid keeps half of its volume when `goes` joins `stays`, which counts as done then.
  // Always for what isn't closed, and before measure().
  bool allowJoin(float distance, const dotCoord* goes, const dotCoord* stays);

  // The same for a change of the triangles round a position that adds a sixth of `volume`.
  bool allowChange(const dotCoord* coord, double volume);

 private:
  struct Part {
    int32_t parent;  // a part that it belongs to, or itself
    dmdVector origin;
    dmdVector areas = {0, 0, 0};  // their sum: none for a closed part
    double area = 0;
    double least = 0;  // volume, below 0 for a hollow; 0 when it doesn't matter
    double volume = 0;
  };
  int32_t find(int32_t part);
  int32_t partOf(dotCoord* coord);

  std::vector<Part> parts_;
};
