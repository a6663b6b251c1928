// Simplifies a shape that was read from a file: removes small holes, computes new triangles, or
// replaces the shape by its box or a point.
#pragma once

#include <cstdint>
#include <unordered_set>

struct dappAppearance;
struct dglFace;
struct dglLoop;
struct dvfAssembly;
struct dvfFile;

// Removes small holes, together with the faces in them, whose number goes to `faceCount`. A hole is
// small if the diagonal of the box around its rim is less than `factor` times the diagonal of the
// shape's box. Returns 0 for a node without bodies, else 1.
int dvfAssemblyRemoveSmallFeatures(dvfAssembly* node, double factor, int32_t* faceCount);

// Replaces the triangles of all faces that have an exact surface, using the current tolerances of
// `file`. Textures keep their place. `faceCount` receives the number of faces with new triangles.
// Returns the number of faces that have lost their triangles because no new ones could be made.
// Pass 0 for `keep`: if it is 1, no triangles are changed and the result is 0.
int dvfAssemblyRetessellateFaces(dvfFile* file, dvfAssembly* node, uint32_t keep,
                                 int32_t* faceCount);

enum dvfReplaceMode : uint32_t {
  DVF_REPLACE_BY_BOX = 0x80,
  DVF_REPLACE_BY_POINT = 0x100,
  DVF_REPLACE_BY_LABEL = 0x200,  // a point with the node's name
};

// Replaces the shape by its box, a point or a labelled point, as `mode` says (dvfReplaceMode), but
// keeps copyright notices. Returns 0 if the node has neither a shape that can be measured nor a
// box, else 1.
int dvfAssemblyReplaceByBox(dvfFile* file, dvfAssembly* node, uint32_t mode);

// These functions add to the node's shape what dvfAssemblyReplaceByBox puts in place of it: the
// centre point of a box, or one side of the box, which is given by three corners. Coordinates are
// in the units and axes of the file. Both functions return 1.
int dvfAssemblyAddCentrePoint(dvfFile* file, dvfAssembly* node, const double minimum[3],
                              const double maximum[3], bool annotate, dappAppearance* appearance);
int dvfAssemblyAddPlaneFace(dvfFile* file, dvfAssembly* node, const double origin[3],
                            const double first[3], const double second[3]);

// ---- Holes

struct dvfHoleMarks {
  std::unordered_set<dglFace*> faces;  // faces that form the inside of holes
  std::unordered_set<dglLoop*> loops;  // rims of these holes in the surrounding faces
};

// These functions mark all faces inside a hole, and its rims. One begins at a rim, the other at a
// face inside the hole. They go from face to face and stop at inner loops, which are the rims of
// the hole in the surrounding faces.
void dvfLoopWalkHole(dglLoop* rim, dvfHoleMarks* marks);
void dvfFaceWalkHole(dglFace* face, dvfHoleMarks* marks);
