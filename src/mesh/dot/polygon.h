// Triangulation of a closed loop of mesh vertices: a plane polygon, which may touch itself.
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
  DOT_POLYGON_CHECK = 0x1,    // make nothing, only say whether all triangles would face the normal
  DOT_POLYGON_REVERSE = 0x2,  // make the triangles clockwise
  DOT_POLYGON_POINTS = 0x4,   // with `points`: different vertices may share a position

  // Leave out what repeats or can't be cut instead of failing, and split the loop where it touches
  // itself.
  DOT_POLYGON_TOLERANT = 0x100,
  DOT_POLYGON_MARK = 0x200,  // see dotPolygonMarks
  DOT_POLYGON_WIDE = 0x400,  // with MARK: a wider corridor; with TOLERANT: drop triangles that face
                             // away from the normal
};

// DOT_POLYGON_MARK serves whoever removes positions pass by pass (mark 1: to keep, 2: a candidate).
// Candidates beside the line from the loop's last to its first vertex, when these two are to be
// kept, get `value` as their new mark and are counted.
struct dotPolygonMarks {
  int32_t value;
  int32_t count;
};

// 0, or -1 with the triangles made so far left in the group. When tolerant it fails only for fewer
// than three usable vertices or a normal of zero.
//
// `points` are the loop's plane coordinates; null: its positions, seen along the normal. `normal`
// may be null: then it is the polygon's own, or with given points none, and no triangle is checked.
// New triangles are put at the front of `chain` through their stripNext; it may be null. Without
// `marks` nothing is marked.
int dotPolygonTriangulate(dotOctree* octree, uint32_t flags, dotGroup* group, int32_t count,
                          dotVertex* const* vertices, const double (*points)[2],
                          const double normal[3], dotTriangle** chain,
                          dotPolygonMarks* marks = nullptr);

// Only the cut, for triangles of another kind: appends the places of their corners, which may run
// clockwise. The loop, whose corners need no vertices, is overwritten. Of the flags
// DOT_POLYGON_TOLERANT counts.
bool dotPolygonCut(uint32_t flags, std::vector<dotPolygonCorner>* loop,
                   std::vector<std::array<int32_t, 3>>* triangles);

// Its steps, for loops without neighbours at the same point: the split where the loop touches
// itself, and the cut of a loop that doesn't.
int dotPolygonSplitLoops(dotOctree* octree, uint32_t flags, dotGroup* group, int32_t count,
                         dotVertex* const* vertices, const double (*points)[2],
                         const double normal[3], dotTriangle** chain);
int dotPolygonTriangulateSimple(dotOctree* octree, uint32_t flags, dotGroup* group, int32_t count,
                                dotVertex* const* vertices, const double (*points)[2],
                                const double normal[3], dotTriangle** chain);

// Where c lies, seen along the line from a to b: a dotSide.
enum dotSide : int { DOT_LEFT = -1, DOT_STRAIGHT = 0, DOT_RIGHT = 1 };
int dotOrient2d(const double a[2], const double b[2], const double c[2]);

// Where the segment c-d meets a-b: a dotMeeting. Parallel segments don't meet.
enum dotMeeting : int {
  DOT_MEET_NOT = 0,
  DOT_MEET_AT_A = 1,
  DOT_MEET_AT_B = 2,
  DOT_MEET_AT_C = 3,
  DOT_MEET_AT_D = 4,
  DOT_MEET_INSIDE = 5,  // of both
};
int dotSegmentsIntersect2d(const double a[2], const double b[2], const double c[2],
                           const double d[2]);
