// Winding: makes the triangles of every connected section of a mesh run the same way round and, on
// request, face outward.
//
// A section is what hangs together through edges of exactly two triangles. One that can't be wound
// consistently, such as a Moebius strip, stays as it is.
#pragma once

#include <cstdint>

struct dotOctree;
struct dotTriangle;

enum dotFlipMode : uint32_t {
  DOT_FLIP_CONVEX = 0x1,    // a section's outermost positions decide; otherwise its majority
  DOT_FLIP_SEED = 0x2,      // against the first triangle
  DOT_FLIP_PROGRESS = 0x4,  // report progress
  DOT_FLIP_ASK = 0x8,       // ask the operator for each section
};

// Of the whole process: DOT_FLIP_... for dotGroupLogicFlipTriangles, at first 0.
extern uint32_t dotLogicFlipMode;
void dotGroupSetLogicFlipMode(bool convex);

void dotGroupLogicFlipTriangles(dotOctree* octree, float distance);

// Turns the section of one triangle round, so that it agrees with the reverse of this triangle.
int dotGroupLogicFlipSeed(dotOctree* octree, dotTriangle* seed);  // number of triangles flipped

// The same for one section, whose triangles must have the mark 16. They are left with the mark 8.
int dotTriangleOrientSection(dotOctree* octree, dotTriangle* seed, uint32_t mode);

// Spreads a triangle's winding to its neighbours and puts those met for the first time behind
// `tail`, through their stripNext.
void dotTriangleOrientStep(dotTriangle* triangle, dotTriangle** tail);

// Reverses a triangle and the normals of its corners.
void dotTriangleFlip(dotOctree* octree, dotTriangle* triangle);
