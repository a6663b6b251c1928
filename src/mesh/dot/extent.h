// The bounding box of a mesh: along the axes, along its principal directions, or in a given frame.
//
// All positions in the octree count, also positions that no triangle, line, point or text uses.
// Boxes are the minimum x, y, z and the maximum x, y, z; an empty box has its minimum above its
// maximum.
#pragma once

struct dotOctree;

// Computes the box from the positions, and reports an error when it differs from the stored box,
// octree->bbox. That also happens after positions were removed, since only dotOctreeCompact shrinks
// the stored box.
void dotOctreeCheckBox(const dotOctree* octree, float box[6]);

void dotOctreeGetCentre(const dotOctree* octree, float centre[3]);  // mean position

// Sets `matrix` to the rotation for which point * matrix gives the point's coordinates along the
// principal directions of all positions: those in which they are spread most and least around
// `centre`.
void dotOctreePrincipalFrame(const dotOctree* octree, float matrix[16], const float centre[3]);
void dotOctreePrincipalBox(const dotOctree* octree, float matrix[16], float box[6]);

// Computes the box of all positions after they were turned by the rotation in `matrix`. Translation
// and scale in the matrix are ignored.
void dotOctreeBoxInFrame(const dotOctree* octree, const float matrix[16], float box[6]);

// Writes the unit eigenvectors of a symmetric 3x3 matrix to rows 0 to 2 of a 4x4 matrix. The
// eigenvectors aren't sorted by eigenvalue.
void dotJacobiEigen(float out[16], const float symmetric[9]);
