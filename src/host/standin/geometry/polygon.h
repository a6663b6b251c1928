// Triangles that fill a flat outline with holes.
#pragma once

#include <array>
#include <cstddef>
#include <vector>

namespace host {

using FlatPoint = std::array<double, 2>;

// Fills an area with triangles. The first contour bounds it and runs counter-clockwise; the other
// contours are holes and run clockwise. Contours and triangles consist of indices in `points`. The
// triangles run counter-clockwise and use every point. When contours cross, a part stays unfilled.
std::vector<std::array<int, 3>> fillPolygon(const std::vector<FlatPoint>& points,
                                            const std::vector<std::vector<int>>& contours);

// A contour that can't bound an area together with the other contours.
struct MisplacedContour {
  size_t place;         // index of the contour
  const char* problem;  // null when all contours are fine
};

// Returns the first contour found that crosses itself or another one, has a side in common with
// another one, or is a hole outside the outline or within another hole. The `problem` of the result
// is null when there is none. The outline is the first of the contours. Contours may touch in
// points.
MisplacedContour findMisplaced(const std::vector<std::vector<FlatPoint>>& contours);

}  // namespace host
