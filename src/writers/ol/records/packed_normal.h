// Normals in four bytes: their angles from the z axis (lower half) and around it, in steps of a 65536th
// of a half and of a whole turn. Zero for the first one stands for an axis that the other one names.
#pragma once

#include <array>
#include <cstdint>

namespace ol {

uint32_t packedNormal(const float normal[3]);
std::array<float, 3> unpackedNormal(uint32_t packed);

}  // namespace ol
