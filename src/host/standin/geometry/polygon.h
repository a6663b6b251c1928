// Triangles that fill a flat outline with holes.
#pragma once

#include <array>
#include <cstddef>
#include <vector>

namespace host {

using FlatPoint = std::array<double, 2>;

// Fills the first contour, which runs counter-clockwise, but not the holes, which are the other
// contours and run clockwise. Contours and triangles consist of places in `points`. The triangles
// run counter-clockwise and use every point. When contours cross, a part stays unfilled.
std::vector<std::array<int, 3>> fillPolygon(const std::vector<FlatPoint>& points,
                                            const std::vector<std::vector<int>>& contours);

// A contour that can't bound an area together with the other contours.
struct MisplacedContour {
  size_t place;         // index of the contour
  const char* problem;  // null when all contours are fine
};

// Looks for contours that cross themselves or one another, and for holes outside the outline or
// within another hole. The outline comes first. Contours may touch in points.
MisplacedContour findMisplaced(const std::vector<std::vector<FlatPoint>>& contours);

}  // namespace host
