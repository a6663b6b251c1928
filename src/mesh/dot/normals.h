// Vertex normals: takes them away, or gives one to every triangle corner that has neither a normal
// nor a colour.
//
// The triangles at a position form fans of neighbours that meet at less than the crease angle. Each
// fan shares one normal there, the mean of its triangles weighted by their angles, and has its own
// vertex.
#pragma once

#include <cstdint>

struct dotCoord;
struct dotOctree;
struct dotTriangle;

// Cosine of the greatest angle that is smoothed over; at first that of 70 degrees.
void dotGroupSetNormaliseAngle(float cosine);

void dotGroupNormalise(dotOctree* octree, float distance);
void doGroupRemoveTriangleNormals(dotOctree* octree, float distance);

// Its step for one position: the number of fans there less one, 0 when there is none.
int dotCoordNormalise(dotOctree* octree, float distance, dotCoord* coord);

// One fan, from a triangle whose mark is 0. Triangles taken into it get the mark 1.
void dotTriangleGrowNormalFan(dotOctree* octree, float distance, dotTriangle* triangle,
                              dotCoord* coord);
