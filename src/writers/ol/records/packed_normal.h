// Normals packed into four bytes: the lower half is the angle from the z axis in units of 1/65536
// of a half turn, the upper half the angle around it in units of 1/65536 of a whole turn. If the
// lower half is 0, the normal lies along an axis, and the upper half tells its direction: 0 to 5
// stand for z, y, x, -x, -y and -z.
#pragma once

#include <array>
#include <cstdint>

namespace ol {

uint32_t packedNormal(const float normal[3]);
std::array<float, 3> unpackedNormal(uint32_t packed);

}  // namespace ol
