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

// Adds normals to the triangles at one position, in LODs with this near distance. Neighbours that
// meet at less than the crease angle form a fan and share one normal. Returns the number of fans
// minus 1, or 0 if there is none. Call dotGroupClearRecords for the groups of the triangles first.
int dotCoordNormalise(dotOctree* octree, float distance, dotCoord* coord);

// Gives `triangle` and those of its neighbours around `coord` that meet at less than the crease
// angle one common normal at this position. Only triangles are included that are in LODs with this
// near distance and whose field `mark` is 0; it becomes 1.
void dotTriangleGrowNormalFan(dotOctree* octree, float distance, dotTriangle* triangle,
                              dotCoord* coord);
