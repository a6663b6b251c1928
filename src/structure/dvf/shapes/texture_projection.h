// Texture projections as recipes describe them.
//
//   type    1 polar, 2 cube, 3 cylinder, 4 plane, 5 sphere, 6 box
//   axes    "X,Z": for u and v; "Auto" or nothing: by the extent of the mesh
//   origin  0: in the centre of the mesh          auto  1: turned to the directions of the mesh
//   scalex  rotz  transx ...                      place the mapping; degrees and metres
//   size    1: wrapu, wrapv repeats               2: a repeat is as long as unitu, unitv
#pragma once

struct dotGroup;
struct dotOctree;
struct dregNode;

// Gives the triangles of a group texture coordinates. Without a known type nothing happens.
void dvfTextureProjectionRead(const dregNode* node, dotOctree* octree, dotGroup* group);
