// Reads texture projections, which recipes describe by these settings:
//
//   type    1 polar, 2 cube, 3 cylinder, 4 plane, 5 sphere, 6 box
//   axes    "X,Z" for u and v; "Auto" or nothing: chosen by the extent of the mesh
//   origin  0: in the centre of the mesh
//   auto    1: turned to the directions of the mesh
//   scalex  rotz  transx ...   place the mapping, in degrees and metres
//   size    1: the texture repeats wrapu and wrapv times
//           2: a repeat is as long as unitu and unitv
//
// Only programs outside the repository use this header.
#pragma once

struct dotGroup;
struct dotOctree;
struct dregNode;

// Computes texture coordinates for the triangles of `group`. `node` is the part of the recipe that
// contains the settings. Its "type" says on what the texture is projected: 1 polar, 2 cube, 3
// cylinder, 4 plane, 5 sphere, 6 box. Does nothing for any other type.
void dvfTextureProjectionRead(const dregNode* node, dotOctree* octree, dotGroup* group);
