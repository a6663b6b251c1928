// Inside the library: the samples of a surface from which searches start.
//
// They lie in blocks of eight by eight with a box around each, so that a search looks at few of
// them.
#pragma once

#include <cstdint>
#include <vector>

struct dnrbSurfaceSampleGrid {
  static constexpr int32_t kSide = 8;
  struct Block {
    double x[kSide * kSide];  // infinite where the grid has ended
    double y[kSide * kSide];
    double z[kSide * kSide];
  };

  struct Box {
    double limits[6];
    double distance;  // squared, from the point of the latest search
  };

  std::vector<double> uParameters;
  std::vector<double> vParameters;
  int32_t blocksV;
  std::vector<Block> blocks;  // v runs fastest
  std::vector<Box> boxes;     // of the blocks
};
