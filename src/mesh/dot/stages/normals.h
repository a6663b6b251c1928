// Vertex normals: takes them away, or gives one to every triangle corner that has neither a normal
// nor a colour.
//
// The triangles at a position form fans of neighbours that meet at less than the crease angle. The
// corners of a fan share one normal, the mean of its triangles weighted by their angles there, and
// have a vertex of their own.
#pragma once

#include <cstdint>

struct dotCoord;
struct dotOctree;
struct dotTriangle;

// Cosine of the greatest angle that is smoothed over; at first that of 70 degrees.
void dotGroupSetNormaliseAngle(float cosine);

void dotGroupNormalise(dotOctree* octree, float distance);
void doGroupRemoveTriangleNormals(dotOctree* octree, float distance);

// The step for one position: the number of its fans less one, 0 when there is none. Strip records
// must be gone.
int dotCoordNormalise(dotOctree* octree, float distance, dotCoord* coord);

// One fan of triangles with the mark 0, which becomes 1.
void dotTriangleGrowNormalFan(dotOctree* octree, float distance, dotTriangle* triangle,
                              dotCoord* coord);
