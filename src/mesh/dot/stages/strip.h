// Strips, fans and polylines: arranges the primitives of finished groups for the writers.
//
// Afterwards every triangle and every line of a group is in exactly one strip, fan or polyline, or
// recorded as a single one (group.h). Groups for which this is true already aren't changed. The
// fields `mark` of triangles, lines and positions and the `degree` of vertices are used for temporary
// values.
#pragma once

#include <cstddef>
#include <cstdint>
#include <vector>

struct dotGroup;
struct dotLine;
struct dotOctree;
struct dotStrip;
struct dotTriangle;
struct dotVertex;

// Sets the parameters of dotGroupOptimise for this thread. `fans`, `strips` and `polylines` say
// whether to build any (1) or none (0). A strip gets about stripSize - 2 triangles; the first pass
// builds only fans with at least `fanSize` triangles. Initially 1, 1, 1, 60, 10.
void dotSetOptimiseParameters(uint8_t fans, uint8_t strips, uint8_t polylines, int32_t stripSize,
                              int32_t fanSize);

// Joins the triangles of each group to fans and strips, and its lines to polylines, in LODs with
// this near distance (kLodEvery: all LODs).
void dotGroupOptimise(dotOctree* octree, float distance);

// The lines of a group by the positions of their ends. dotCoord::mark is the index of the first one
// there, which is the newest. A vertex itself lists the lines of all groups, and those of thousands
// of annotations may begin at the same point.
struct dotLineEnds {
  explicit dotLineEnds(const dotGroup* group);

  struct End {
    dotLine* line;
    size_t next;  // index of the next line at the same position; 0: none
  };
  std::vector<End> list = {{nullptr, 0}};
};

// The functions below are the steps in which dotGroupOptimise joins triangles to fans and strips,
// and lines to polylines.
void dotGroupBuildTriangleRecords(dotGroup* group);
void dotGroupBuildFans(dotGroup* group, uint32_t minimum);
dotStrip* dotTriangleBuildFan(dotTriangle* triangle, dotVertex* vertex, uint32_t minimum);
void dotGroupBuildStrips(dotGroup* group);
dotStrip* dotTriangleBuildStrip(dotTriangle* seed);
void dotTriangleConsume(dotTriangle* triangle);
dotLine* dotGroupBuildPolyline(dotLine* start, const dotLineEnds& ends, int32_t* remaining);
dotLine* dotPolylineNextLine(const dotVertex* vertex, const dotLineEnds& ends, uint32_t length,
                             uint32_t remaining);
