// Triangulates a closed loop of mesh vertices: a plane polygon, which may touch itself.
//
// The loop runs counter-clockwise around its normal and doesn't repeat its first vertex at the end.
// It is cut along diagonals, so no vertex is added.
#pragma once

#include <array>
#include <cstdint>
#include <vector>

struct dotGroup;
struct dotOctree;
struct dotPolygonCorner;
struct dotTriangle;
struct dotVertex;

enum dotPolygonFlag : uint32_t {
  DOT_POLYGON_CHECK = 0x1,    // create no triangles, only check whether all would face the normal
  DOT_POLYGON_REVERSE = 0x2,  // create clockwise triangles
  DOT_POLYGON_POINTS = 0x4,   // if `points` are given: distinct vertices may share a position

  // Don't fail at repeated corners and parts that can't be cut, but leave them out, and split the
  // loop where it touches itself.
  DOT_POLYGON_TOLERANT = 0x100,
  DOT_POLYGON_MARK = 0x200,  // mark positions; see dotPolygonMarks
  // With DOT_POLYGON_MARK: also mark positions that lie somewhat beyond the ends of the line
  // between the loop's first and last vertex (see dotPolygonMarks). With DOT_POLYGON_TOLERANT:
  // leave out triangles that face away from the normal.
  DOT_POLYGON_WIDE = 0x400,
};

// Marks of positions, for a caller that removes positions in several passes. The caller sets the
// mark of a position to 1 if it must be kept and to 2 if it may be removed. With DOT_POLYGON_MARK,
// dotPolygonTriangulate looks at the line between the first and the last vertex of the loop: if
// both are to be kept (with DOT_POLYGON_WIDE, at least one), the removable positions beside the
// line get the mark `value` and are counted in `count`.
struct dotPolygonMarks {
  int32_t value;
  int32_t count;
};

// Cuts the loop of the `count` vertices in `vertices` into triangles and adds them to `group`.
// `flags` are DOT_POLYGON_... Returns 0 on success, or -1 with the triangles made so far left in
// the group. With DOT_POLYGON_TOLERANT it fails only if there are fewer than three usable vertices
// or the normal is zero.
//
// `points` are the plane coordinates of the loop; if null, the positions are projected along the
// normal. `normal` may be null: then the normal of the polygon is computed or, if `points` are
// given, no triangle is checked against a normal. New triangles are inserted at the front of the
// list `chain`, which is linked through stripNext; `chain` may be null. If `marks` is null, no
// position is marked.
int dotPolygonTriangulate(dotOctree* octree, uint32_t flags, dotGroup* group, int32_t count,
                          dotVertex* const* vertices, const double (*points)[2],
                          const double normal[3], dotTriangle** chain,
                          dotPolygonMarks* marks = nullptr);

// Cuts a loop without creating mesh triangles: appends to `triangles` the three corners of each
// triangle, given by their `place` in dotPolygonCorner. Returns false if the loop can't be cut. The
// triangles may run clockwise. The corners need no vertices, and the loop is overwritten. Only the
// flag DOT_POLYGON_TOLERANT is used.
bool dotPolygonCut(uint32_t flags, std::vector<dotPolygonCorner>* loop,
                   std::vector<std::array<int32_t, 3>>* triangles);

// dotPolygonSplitLoops and dotPolygonTriangulateSimple are the two steps of dotPolygonTriangulate,
// for loops whose neighbouring corners never share a point. The first one splits the loop where it
// touches itself, the second one cuts a loop that doesn't touch itself. Both return 0, or -1 if the
// loop can't be cut.
int dotPolygonSplitLoops(dotOctree* octree, uint32_t flags, dotGroup* group, int32_t count,
                         dotVertex* const* vertices, const double (*points)[2],
                         const double normal[3], dotTriangle** chain);
int dotPolygonTriangulateSimple(dotOctree* octree, uint32_t flags, dotGroup* group, int32_t count,
                                dotVertex* const* vertices, const double (*points)[2],
                                const double normal[3], dotTriangle** chain);

// The side of the line from a to b on which the point c lies, as dotOrient2d returns it.
enum dotSide : int { DOT_LEFT = -1, DOT_STRAIGHT = 0, DOT_RIGHT = 1 };
int dotOrient2d(const double a[2], const double b[2], const double c[2]);

// Where the segment c-d meets the segment a-b, as dotSegmentsIntersect2d returns it. Parallel
// segments never meet.
enum dotMeeting : int {
  DOT_MEET_NOT = 0,
  DOT_MEET_AT_A = 1,
  DOT_MEET_AT_B = 2,
  DOT_MEET_AT_C = 3,
  DOT_MEET_AT_D = 4,
  DOT_MEET_INSIDE = 5,  // at inner points of both segments
};
int dotSegmentsIntersect2d(const double a[2], const double b[2], const double c[2],
                           const double d[2]);
