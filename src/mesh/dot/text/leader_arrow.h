// Draws arrow heads, dots, ticks and similar marks at the ends of leader lines.
#pragma once

#include <cstdint>

struct dotGroup;
struct dotLod;
struct dotOctree;

constexpr int32_t kArrowTypes = 44;  // types 0 and 43 draw nothing

// Draws an arrow head or another mark at one end of a leader line, as lines or triangles in
// `group`. `type` (1 to 42) chooses the mark. `plane` is the LOD of a markup that contains the
// leader lines. Its field `centre` doesn't hold a point, but the normal of the plane in which the
// mark lies. If `end` is 0 the mark is at the first point of the leader, if 1 at the last one.
// Round, square and crossed marks are as long as they are wide and ignore `length`.
//
// With some types the leader line has to end behind the mark: then its end point is moved there and
// the result is true.
bool dotLeaderStrokeArrow(const dotLod* plane, dotOctree* octree, dotGroup* group, int32_t end,
                          int32_t type, double width, double length, int32_t pointCount,
                          double (*points)[3]);
