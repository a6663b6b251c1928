// Triangles that fill a flat outline with holes.
#pragma once

#include <array>
#include <vector>

namespace host {

using FlatPoint = std::array<double, 2>;

// Places in `points`. The outline comes first and runs counter-clockwise, holes clockwise; so do the
// triangles. All points are corners of some triangle. Contours that cross leave a part unfilled.
std::vector<std::array<int, 3>> fillPolygon(const std::vector<FlatPoint>& points,
                                            const std::vector<std::vector<int>>& contours);

}  // namespace host
