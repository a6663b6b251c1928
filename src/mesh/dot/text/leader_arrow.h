// Arrow heads, dots, ticks and the like at the ends of leader lines.
#pragma once

#include <cstdint>

struct dotGroup;
struct dotLod;
struct dotOctree;

constexpr int32_t kArrowTypes = 44;  // 0 and the last one draw nothing

// Draws a head into `group`, in the plane whose normal is the centre of `plane` (the leader level
// of a markup). `end` 0 puts it at the first point, 1 at the last one. Round, square and crossed
// heads are as long as they are wide, whatever `length`.
//
// Some types end the line behind the head: the end point is moved there, and the result is true.
bool dotLeaderStrokeArrow(const dotLod* plane, dotOctree* octree, dotGroup* group, int32_t end,
                          int32_t type, double width, double length, int32_t pointCount,
                          double (*points)[3]);
