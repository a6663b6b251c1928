// The extent of a mesh: along the axes, along its principal directions, or in a given frame.
//
// All positions in the tree count, also those that no primitive uses. Boxes are the minimum x, y, z
// and the maximum x, y, z; an empty one has its minimum above its maximum.
#pragma once

struct dotOctree;

// Measured anew. Reports an error when the octree's own box differs, which is too large after
// positions were removed (dotOctreeCompact shrinks it).
void dotOctreeCheckBox(const dotOctree* octree, float box[6]);

void dotOctreeGetCentre(const dotOctree* octree, float centre[3]);  // mean position

// The rotation that gives a point's coordinates along the principal directions of the positions
// about `centre`: point * matrix.
void dotOctreePrincipalFrame(const dotOctree* octree, float matrix[16], const float centre[3]);
void dotOctreePrincipalBox(const dotOctree* octree, float matrix[16], float box[6]);

// The box of all positions turned by the rotation of the matrix; its translation and scale don't
// count.
void dotOctreeBoxInFrame(const dotOctree* octree, const float matrix[16], float box[6]);

// Unit eigenvectors of a symmetric matrix as the rows 0 to 2 of a 4x4 one, in no order of size.
void dotJacobiEigen(float out[16], const float symmetric[9]);
