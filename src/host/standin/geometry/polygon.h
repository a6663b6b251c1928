// Triangles that fill a flat outline with holes.
#pragma once

#include <array>
#include <cstddef>
#include <vector>

namespace host {

using FlatPoint = std::array<double, 2>;

// Places in `points`. The outline comes first and runs counter-clockwise, holes clockwise; so do the
// triangles. All points are corners of some triangle. Contours that cross leave a part unfilled.
std::vector<std::array<int, 3>> fillPolygon(const std::vector<FlatPoint>& points,
                                            const std::vector<std::vector<int>>& contours);

// A contour that can't bound an area together with the others.
struct MisplacedContour {
  size_t place;         // among the contours
  const char* problem;  // null when all are fine
};

// Looks for contours that cross themselves or one another, and for holes that lie beside the outline or
// within another hole. Contours may touch. The outline comes first.
MisplacedContour findMisplaced(const std::vector<std::vector<FlatPoint>>& contours);

}  // namespace host
