#include "writers/ol/records/packed_normal.h"

#include <cmath>
#include <iterator>

namespace ol {

constexpr double kSteps = 0x10000;
constexpr std::array<float, 3> kAxes[] = {{0, 0, 1},  {0, 1, 0},  {1, 0, 0},
                                          {-1, 0, 0}, {0, -1, 0}, {0, 0, -1}};

uint32_t packedNormal(const float normal[3]) {
  const double x = normal[0], y = normal[1], z = normal[2];
  // The smallest angle that can be stored is 180 degrees divided by 65536. This is the square of
  // that angle in radians. If a normal is closer than that to an axis, the stored angles can't tell
  // them apart.
  constexpr double kOneStep = 2.298e-9;
  int axis = -1;
  if (x * x + z * z < kOneStep) {
    axis = y < 0 ? 4 : 1;
  } else if (y * y + z * z < kOneStep) {
    axis = x < 0 ? 3 : 2;
  } else if (x * x + y * y < kOneStep) {
    axis = z < 0 ? 5 : 0;
  }
  if (axis >= 0) return static_cast<uint32_t>(axis) << 16;
  const auto steps = [](double turn) { return static_cast<uint32_t>(turn * kSteps + 0.5); };
  const double around = std::atan2(x, -y) / (2 * M_PI);
  return (steps(around < 0 ? around + 1 : around) << 16) |
         (steps(std::atan2(std::hypot(x, y), z) / M_PI) & 0xFFFF);
}

std::array<float, 3> unpackedNormal(uint32_t packed) {
  const uint32_t fromZ = packed & 0xFFFF, aroundZ = packed >> 16;
  if (fromZ == 0) return kAxes[aroundZ < std::size(kAxes) ? aroundZ : 0];
  const double theta = fromZ * (M_PI / kSteps), phi = aroundZ * (2 * M_PI / kSteps);
  return {static_cast<float>(std::sin(phi) * std::sin(theta)),
          static_cast<float>(-std::cos(phi) * std::sin(theta)),
          static_cast<float>(std::cos(theta))};
}

}  // namespace ol
