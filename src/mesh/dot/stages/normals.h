// Vertex normals: removes them, or adds one to every triangle corner that has neither a normal nor
// a colour.
//
// The triangles at a position form fans of neighbours that meet at less than the crease angle. The
// corners of a fan share one vertex and one normal: the mean of the triangle normals, weighted by
// the angles of the triangles at this position.
#pragma once

#include <cstdint>

struct dotCoord;
struct dotOctree;
struct dotTriangle;

// Sets the cosine of the crease angle: greater angles aren't smoothed. The initial angle is 70
// degrees.
void dotGroupSetNormaliseAngle(float cosine);

void dotGroupNormalise(dotOctree* octree, float distance);
void doGroupRemoveTriangleNormals(dotOctree* octree, float distance);

// Adds the normals at one position. Returns the number of its fans minus 1, or 0 if it has none.
// Call dotGroupClearRecords for its groups first.
int dotCoordNormalise(dotOctree* octree, float distance, dotCoord* coord);

// Collects one fan, starting with `triangle`, and gives it a normal. Only triangles with the mark 0
// are included; their mark becomes 1.
void dotTriangleGrowNormalFan(dotOctree* octree, float distance, dotTriangle* triangle,
                              dotCoord* coord);
