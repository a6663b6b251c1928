// Orientation: gives all triangles of a connected section of the mesh the same orientation and, on
// request, makes them face outward.
//
// Triangles belong to the same section if they are connected by edges with exactly two triangles. A
// section that can't be oriented consistently, such as a Moebius strip, stays unchanged.
#pragma once

#include <cstdint>

struct dotOctree;
struct dotTriangle;

enum dotFlipMode : uint32_t {
  // Make each section (connected part of the mesh) face outward. Its volume or its outermost
  // positions tell which side is outside.
  DOT_FLIP_CONVEX = 0x1,
  DOT_FLIP_SEED = 0x2,      // face opposite to the first triangle as it is now
  DOT_FLIP_PROGRESS = 0x4,  // report progress
  DOT_FLIP_ASK = 0x8,       // ask the user about each section
};

// Whether the user is asked how to orient each section (connected part) of the mesh. Then all work
// must be done in one thread.
bool dotFlipIsAsked();

// The flags DOT_FLIP_... for this thread. With the initial value 0, the majority of a section's
// triangles decides its orientation.
extern constinit thread_local uint32_t dotLogicFlipMode;
void dotGroupSetLogicFlipMode(bool convex);

void dotGroupLogicFlipTriangles(dotOctree* octree, float distance);

// Turns the triangles of a section (a connected part of the mesh) so that `seed` faces the opposite
// way and all others agree with it. Returns the number of flipped triangles.
int dotGroupLogicFlipSeed(dotOctree* octree, dotTriangle* seed);

// Gives all triangles in the section (connected part) of `seed` the same orientation; `mode` are
// DOT_FLIP_... flags. The field `mark` of these triangles must be 16 (not visited yet) and becomes
// 8 (finished). Returns the number of flipped triangles.
int dotTriangleOrientSection(dotOctree* octree, dotTriangle* seed, uint32_t mode);

// Marks the unvisited neighbours of a triangle with the orientation that they must have, and
// appends them to the list `tail`, which is linked through stripNext. Returns false if a neighbour
// has a contradicting mark already.
bool dotTriangleOrientStep(dotTriangle* triangle, dotTriangle** tail);

// Reverses the orientation of a triangle and the normals of its corners.
void dotTriangleFlip(dotOctree* octree, dotTriangle* triangle);
