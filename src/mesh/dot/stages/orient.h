// Winding: makes the triangles of every connected section of a mesh run the same way round and, on
// request, face outward.
//
// A section is what hangs together by edges of exactly two triangles. One that can't be wound
// consistently, such as a Moebius strip, stays as it is.
#pragma once

#include <cstdint>

struct dotOctree;
struct dotTriangle;

enum dotFlipMode : uint32_t {
  DOT_FLIP_CONVEX = 0x1,    // outward, by the section's volume or its outermost positions
  DOT_FLIP_SEED = 0x2,      // against the first triangle
  DOT_FLIP_PROGRESS = 0x4,  // report progress
  DOT_FLIP_ASK = 0x8,       // ask the operator for each section
};

// Whether the operator decides about each section: then one thread does everything.
bool dotFlipIsAsked();

// DOT_FLIP_... of this thread, at first 0: as most triangles of the section are wound.
extern constinit thread_local uint32_t dotLogicFlipMode;
void dotGroupSetLogicFlipMode(bool convex);

void dotGroupLogicFlipTriangles(dotOctree* octree, float distance);

// Winds the section of one triangle against it. The number of triangles flipped.
int dotGroupLogicFlipSeed(dotOctree* octree, dotTriangle* seed);

// The same for one section in any mode. Its triangles must have the mark 16 and get the mark 8.
int dotTriangleOrientSection(dotOctree* octree, dotTriangle* seed, uint32_t mode);

// Gives the neighbours that weren't reached yet a mark that fits the triangle's, and chains them
// behind `tail` by their stripNext. False when one has another mark already.
bool dotTriangleOrientStep(dotTriangle* triangle, dotTriangle** tail);

// Reverses a triangle and the normals of its corners.
void dotTriangleFlip(dotOctree* octree, dotTriangle* triangle);
