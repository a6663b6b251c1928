// Inside the library: the samples of a surface at which searches start.
//
// They are stored in blocks of eight by eight, with a bounding box for each, so that a search looks
// at only a few of them.
#pragma once

#include <array>
#include <cstdint>
#include <memory>
#include <vector>

struct dnrbSurface;

struct dnrbSurfaceSampleGrid {
  static constexpr int32_t kSide = 8;
  struct Block {
    double x[kSide * kSide];  // infinite beyond the end of the grid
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
    double step;      // largest distance of two neighbours; only set in finer grids
  };

  std::vector<double> uParameters;
  std::vector<double> vParameters;
  int32_t blocksV;
  std::vector<Block> blocks;  // v runs fastest
  std::vector<Box> boxes;     // one for each block
  double size;                // diagonal of the box round all samples

  // A finer grid of samples, for a second search when a search from these samples ended far from
  // the point. A surface that is curled up between these samples may come nearer elsewhere. Null
  // until it is first needed.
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

// Returns places (u, v) from which to search again for the point of the surface that is nearest to
// `point`, after a first search has ended at `known` (u, v). Near these places, the surface may be
// nearer to the point than `distance`. They are samples of a finer grid, at most `most`: one for
// each minimum of the distance, and more where the surface bends a lot between samples.
std::vector<std::array<double, 2>> dnrbSurfaceFindNearSamples(dnrbSurface* surface,
                                                              const double point[3],
                                                              const double known[2],
                                                              double distance, size_t most);
