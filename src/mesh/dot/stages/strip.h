// Strips, fans and polylines: arranges the primitives of finished groups for the writers.
//
// Afterwards every triangle and every line of a group lies in exactly one record (group.h). Groups
// whose records are complete already are left alone. Uses the marks of triangles and lines and the
// degrees of vertices.
#pragma once

#include <cstdint>

struct dotGroup;
struct dotLine;
struct dotOctree;
struct dotStrip;
struct dotTriangle;
struct dotVertex;

// Of this thread. A `stripSize` of n gives strips of about n - 2 triangles; `fanSize` is what
// a fan of the first pass needs at least. At first 1, 1, 1, 60, 10.
void dotSetOptimiseParameters(uint8_t fans, uint8_t strips, uint8_t polylines, int32_t stripSize,
                              int32_t fanSize);

// All groups of the LODs of one near distance; kLodEvery takes all.
void dotGroupOptimise(dotOctree* octree, float distance);

// Its steps.
void dotGroupBuildTriangleRecords(dotGroup* group);
void dotGroupBuildFans(dotGroup* group, uint32_t minimum);
dotStrip* dotTriangleBuildFan(dotTriangle* triangle, dotVertex* vertex, uint32_t minimum);
void dotGroupBuildStrips(dotGroup* group);
dotStrip* dotTriangleBuildStrip(dotTriangle* seed);
void dotTriangleConsume(dotTriangle* triangle);
dotLine* dotGroupBuildPolyline(dotLine* start, dotGroup* group, int32_t* remaining);
dotLine* dotPolylineNextLine(const dotVertex* vertex, const dotGroup* group, uint32_t length,
                             uint32_t remaining);
