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

// Fills the polygon with triangles that stay close to the old surface, by cutting off ears. Returns
// false for large polygons, for those that may intersect themselves and if no ear is found; some
// triangles may have been added even then.
bool dotFanCutEars(const std::vector<dmdVector>& corners, bool isClosed,
                   const dotDecimateParameters& parameters,
                   std::vector<std::array<int32_t, 3>>* triangles);

// Whether the new surface is within the tolerance of the old one. The plane of the polygon can be
// within the tolerance while its triangles aren't: at a saddle they can form a ridge where there
// was a valley.
bool dotFanStaysNear(const std::vector<dmdVector>& corners,
                     std::span<const std::array<int32_t, 3>> triangles,
                     const dotDecimateParameters& parameters);
