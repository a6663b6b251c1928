// Inside the library: triangles for the hole that a removed position leaves, chosen so that the
// surface changes little.
//
// `corners` are the corners of the polygon around the hole, relative to the removed position: x and
// y in the plane of the polygon, z the height above it. Triangles are given by indices into
// `corners`.
#pragma once

#include <array>
#include <cstdint>
#include <span>
#include <vector>

#include "geometry/dmd/vector.h"

struct dotDecimateParameters;

// Fills the hole that a removed position has left in the mesh. `corners` is the outline of the
// hole. Its corners are cut off one by one, as triangles that stay close to the removed ones.
// Returns false for a large outline, for one that may intersect itself and if no corner can be cut
// off; some triangles may have been added even then.
bool dotFanCutEars(const std::vector<dmdVector>& corners, bool isClosed,
                   const dotDecimateParameters& parameters,
                   std::vector<std::array<int32_t, 3>>* triangles);

// When a position is removed, new triangles fill the hole. Returns whether they are within the
// tolerance of the removed triangles. It isn't enough that the plane of the hole is: at a saddle,
// the new triangles can form a ridge where there was a valley.
bool dotFanStaysNear(const std::vector<dmdVector>& corners,
                     std::span<const std::array<int32_t, 3>> triangles,
                     const dotDecimateParameters& parameters);
