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

// Prepares a face. A plane without a frame gets one (its origin and axes), and each edge gets a
// curve in the parameter plane and one in space. Loops that go round a closed surface, or end at a
// pole (where a whole side of the surface is one point), get further edges so that they are closed
// in the parameter plane. Returns 0, or -1 for a face that can't be used.
int dglFaceCheck(dglFace* face, const dglSettings& limits);

// The main step of dglFaceCheck, which prepares a face for use. On a closed surface, joins loops
// that go round it along a seam (a line along which the surface is cut open), or leads them to a
// pole (a line of the parameter plane that is one point in space). So each loop becomes a closed
// outline in the parameter plane. If the face's field `publishEdges` is set, its edges also go into
// the edge list of its body. Returns 0 when at least one loop can be used, else -1.
int dglFaceResolveLoops(dglFace* face, const dglSettings& limits);

enum dglTessellationMode : uint32_t {
  DGL_TESSELLATE_FACETS = 0x1,
  DGL_TESSELLATE_OUTLINE = 0x2,
  DGL_TESSELLATE_LOOP_TYPES = 0x4,  // finds out which loops are holes
};

// Returns the face's triangles and makes them in `octree`, the mesh of the shape, when there are
// none yet. `mode` (DGL_TESSELLATE_...) chooses between triangles and outlines. Returns null and
// leaves nothing behind when that fails or the face has no surface.
dotLodSet* dglFaceGetTessellation(dotOctree* octree, dglFace* face, const dglSettings& limits,
                                  uint32_t mode);

// Gives the face a secondary surface: the same shape as a NURB surface, with the edges' curves in
// its parameters, unless one of its surfaces is NURB already. Returns 0 on success, else -1.
int dglFaceEnsureNurbSurface(dglFace* face, const dglSettings& limits);
// Gives the face a secondary surface, a NURB surface of the same shape, unless one of its surfaces
// is NURB already. Also turns the edges' curves in the parameters of the NURB surface into NURB
// curves. Returns 0 on success, else -1.
int dglFaceMakeNurbForm(dglFace* face, const dglSettings& limits);

// Computes the edges' curves in the parameters of the secondary surface, which has the same shape
// in another form (mostly NURB). Returns 0, or -1 when an edge has such a curve already or can't
// get one; the curves made until then remain.
int dglFaceBuildSecondaryPSCurves(dglFace* face, double tolerance);
