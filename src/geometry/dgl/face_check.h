// Prepares exact faces, turns them into triangles and gives them NURB forms.
//
// Check all faces of a shape before the first one is turned into triangles: a check may cut an edge
// in two, which also changes the face on the other side of the edge.
#pragma once

#include <cstdint>

struct dglFace;
struct dglSettings;
struct dotLodSet;
struct dotOctree;

// Prepares a face: computes the frame of a plane that has none, gives each edge a curve in the
// parameter plane and one in space, and makes loops close across seams and poles. Returns 0, or -1
// for a face that can't be used.
int dglFaceCheck(dglFace* face, const dglSettings& limits);

// The main step of dglFaceCheck. It joins loops that go round a closed surface along a seam or
// leads them to a pole, so that each loop becomes a closed outline in the parameter plane. With
// `publishEdges` set, the face's edges go into its owner's edge list. Returns 0 when at least one
// loop can be used, else -1.
int dglFaceResolveLoops(dglFace* face, const dglSettings& limits);

enum dglTessellationMode : uint32_t {
  DGL_TESSELLATE_FACETS = 0x1,
  DGL_TESSELLATE_OUTLINE = 0x2,
  DGL_TESSELLATE_LOOP_TYPES = 0x4,  // finds out which loops are holes
};

// Returns the face's triangles and makes them in `octree` when there are none yet. Returns null and
// leaves nothing behind when that fails or the face has no surface.
dotLodSet* dglFaceGetTessellation(dotOctree* octree, dglFace* face, const dglSettings& limits,
                                  uint32_t mode);

// Gives the face a secondary surface of type NURB, with the edges' curves in its parameters, unless
// one of its surfaces is NURB already. Returns 0 on success, else -1.
int dglFaceEnsureNurbSurface(dglFace* face, const dglSettings& limits);
// Does the work of dglFaceEnsureNurbSurface and also turns the edges' curves on the NURB surface
// into NURB curves. Returns 0 on success, else -1.
int dglFaceMakeNurbForm(dglFace* face, const dglSettings& limits);

// Computes the edges' curves in the parameters of the secondary surface. Returns -1 when an edge
// has such a curve already or can't get one; the curves made until then remain.
int dglFaceBuildSecondaryPSCurves(dglFace* face, double tolerance);
