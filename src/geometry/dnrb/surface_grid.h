// Inside the library: the samples of a surface from which searches start.
//
// They lie in blocks of eight by eight with a box around each, so that a search looks at few of
// them.
#pragma once

#include <array>
#include <cstdint>
#include <memory>
#include <vector>

struct dnrbSurface;

struct dnrbSurfaceSampleGrid {
  static constexpr int32_t kSide = 8;
  struct Block {
    double x[kSide * kSide];  // infinite where the grid has ended
    double y[kSide * kSide];
    double z[kSide * kSide];

    double distance(int32_t i, const double point[3]) const {  // squared
      const double toX = x[i] - point[0], toY = y[i] - point[1], toZ = z[i] - point[2];
      return toX * toX + toY * toY + toZ * toZ;
    }
  };

  struct Box {
    double limits[6];
    double distance;  // squared, from the point of the latest search
    double step;      // the longest between two neighbours, in finer grids
  };

  std::vector<double> uParameters;
  std::vector<double> vParameters;
  int32_t blocksV;
  std::vector<Block> blocks;  // v runs fastest
  std::vector<Box> boxes;     // of the blocks
  double size;                // of all samples: the diagonal of their box

  // For points that searches from these samples don't reach; null until there is one.
  std::unique_ptr<dnrbSurfaceSampleGrid> finer;

  int32_t blockOf(int32_t u, int32_t v) const { return u / kSide * blocksV + v / kSide; }
  std::array<double, 3> point(int32_t u, int32_t v) const {
    const Block& block = blocks[blockOf(u, v)];
    const int32_t i = u % kSide * kSide + v % kSide;
    return {block.x[i], block.y[i], block.z[i]};
  }
  double distance(int32_t u, int32_t v, const double point[3]) const {  // squared
    return blocks[blockOf(u, v)].distance(u % kSide * kSide + v % kSide, point);
  }
};

// Where a search should begin that is to come as near to the point as `distance`, elsewhere than at
// `known` (u, v): the nearest samples of a finer grid, `most` at most. Of those in one valley of
// the distance one is enough, unless the surface bends further between them.
std::vector<std::array<double, 2>> dnrbSurfaceFindNearSamples(dnrbSurface* surface,
                                                              const double point[3],
                                                              const double known[2],
                                                              double distance, size_t most);
