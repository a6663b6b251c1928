// Exact faces on their way to triangles and files.
//
// Check all faces of a shape before the first one is turned into triangles: a check may cut an edge
// in two, for the face on its other side too.
#pragma once

#include <cstdint>

struct dglFace;
struct dglSettings;
struct dotLodSet;
struct dotOctree;

// Makes a face ready: a frame for a plane that has none, curves in the parameter plane and in space
// for all edges, loops that close across seams and poles. 0, or -1 for a face that can't be used.
int dglFaceCheck(dglFace* face, const dglSettings& limits);

// Its main step. Loops that go round a closed surface are joined along a seam or led to a pole, and
// so on: in the parameter plane each loop is an outline then. With `publishEdges` the face's edges
// go to its owner's edge list. 0 when at least one loop is fine, else -1.
int dglFaceResolveLoops(dglFace* face, const dglSettings& limits);

enum dglTessellationMode : uint32_t {
  DGL_TESSELLATE_FACETS = 0x1,
  DGL_TESSELLATE_OUTLINE = 0x2,
  DGL_TESSELLATE_LOOP_TYPES = 0x4,  // finds out which loops are holes
};

// The face's triangles, made in `octree` when there are none yet. Null when that fails, and for a
// face without a surface; nothing is left behind then.
dotLodSet* dglFaceGetTessellation(dotOctree* octree, dglFace* face, const dglSettings& limits,
                                  uint32_t mode);

// Gives the face a NURB surface, as its secondary one unless it has one already, with the curves of
// its edges in the parameters of that surface. The second makes these curves NURB curves too. 0 or
// -1.
int dglFaceEnsureNurbSurface(dglFace* face, const dglSettings& limits);
int dglFaceMakeNurbForm(dglFace* face, const dglSettings& limits);

// The curves of the edges in the parameters of the secondary surface. -1 when an edge has one
// already or can't get it; those made so far stay.
int dglFaceBuildSecondaryPSCurves(dglFace* face, double tolerance);
