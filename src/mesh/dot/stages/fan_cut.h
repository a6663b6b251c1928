// Inside the library: triangles over the hole that a removed position leaves, chosen and judged by
// what they do to the surface.
//
// `corners` are those of the polygon round the hole, from the removed position: x and y in its
// plane, z the height over it. Triangles name them by their places in the polygon.
#pragma once

#include <array>
#include <cstdint>
#include <span>
#include <vector>

#include "geometry/dmd/vector.h"

struct dotDecimateParameters;

// Adds triangles that stay near the old surface. False for large polygons and for those that may
// cross themselves, and where no ear is found; some triangles may have come all the same.
bool dotFanCutEars(const std::vector<dmdVector>& corners, bool isClosed,
                   const dotDecimateParameters& parameters,
                   std::vector<std::array<int32_t, 3>>* triangles);

// Whether the new surface is within the tolerance of the old one. The plane of the polygon can be
// while its triangles are not: over a saddle they form a ridge where there was a valley.
bool dotFanStaysNear(const std::vector<dmdVector>& corners,
                     std::span<const std::array<int32_t, 3>> triangles,
                     const dotDecimateParameters& parameters);
