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

// Removes holes smaller than `factor` times the diagonal of the shape, together with the faces in
// them, whose number goes to `faceCount`. Returns 0 for a node without bodies, else 1.
int dvfAssemblyRemoveSmallFeatures(dvfAssembly* node, double factor, int32_t* faceCount);

// Computes new triangles for all exact faces, within the current limits of `file`. Textures keep
// their place. With `keep` 1 nothing is changed. `faceCount` receives the number of faces that were
// treated. Returns how many faces lost their triangles.
int dvfAssemblyRetessellateFaces(dvfFile* file, dvfAssembly* node, uint32_t keep,
                                 int32_t* faceCount);

enum dvfReplaceMode : uint32_t {
  DVF_REPLACE_BY_BOX = 0x80,
  DVF_REPLACE_BY_POINT = 0x100,
  DVF_REPLACE_BY_LABEL = 0x200,  // a point with the node's name
};

// Replaces the shape by its box, a point or a labelled point, but keeps copyright notices. Returns
// 0 if the node has neither a shape that can be measured nor a box, else 1.
int dvfAssemblyReplaceByBox(dvfFile* file, dvfAssembly* node, uint32_t mode);

// The two steps of dvfAssemblyReplaceByBox. Coordinates are in the units and axes of the file. Both
// functions return 1.
int dvfAssemblyAddCentrePoint(dvfFile* file, dvfAssembly* node, const double minimum[3],
                              const double maximum[3], bool annotate, dappAppearance* appearance);
int dvfAssemblyAddPlaneFace(dvfFile* file, dvfAssembly* node, const double origin[3],
                            const double first[3], const double second[3]);

// ---- Holes

struct dvfHoleMarks {
  std::unordered_set<dglFace*> faces;  // faces that form the inside of holes
  std::unordered_set<dglLoop*> loops;  // rims of these holes in the surrounding faces
};

// These functions mark a whole hole, starting from its rim or from a face inside it. They go from
// face to face across outer loops and stop at inner loops, which are the rims of the hole.
void dvfLoopWalkHole(dglLoop* rim, dvfHoleMarks* marks);
void dvfFaceWalkHole(dglFace* face, dvfHoleMarks* marks);
