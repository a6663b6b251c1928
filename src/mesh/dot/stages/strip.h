// Strips, fans and polylines: arranges the primitives of finished groups for the writers.
//
// Afterwards every triangle and every line of a group is in exactly one strip, fan or polyline, or
// recorded as a single one (group.h). Groups for which this is true already aren't changed. The
// field `mark` of triangles and lines and the `degree` of vertices are used for temporary values.
#pragma once

#include <cstdint>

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

// The functions below are the steps in which dotGroupOptimise joins triangles to fans and strips,
// and lines to polylines.
void dotGroupBuildTriangleRecords(dotGroup* group);
void dotGroupBuildFans(dotGroup* group, uint32_t minimum);
dotStrip* dotTriangleBuildFan(dotTriangle* triangle, dotVertex* vertex, uint32_t minimum);
void dotGroupBuildStrips(dotGroup* group);
dotStrip* dotTriangleBuildStrip(dotTriangle* seed);
void dotTriangleConsume(dotTriangle* triangle);
dotLine* dotGroupBuildPolyline(dotLine* start, dotGroup* group, int32_t* remaining);
dotLine* dotPolylineNextLine(const dotVertex* vertex, const dotGroup* group, uint32_t length,
                             uint32_t remaining);
