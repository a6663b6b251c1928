// Simplified forms of a shape that was read from a file: without small holes, divided anew, or only
// its box or a point.
#pragma once

#include <cstdint>
#include <unordered_set>

struct dappAppearance;
struct dglFace;
struct dglLoop;
struct dvfAssembly;
struct dvfFile;

// Removes holes smaller than `factor` times the diagonal of the shape, with the faces in them. 0
// for a node without bodies, else 1.
int dvfAssemblyRemoveSmallFeatures(dvfAssembly* node, double factor, int32_t* faceCount);

// New triangles for all exact faces, within the limits now in force. Textures stay in their place.
// With `keep` 1 the triangles stay as they are. `faceCount` is the number of faces done; the result
// is how many lost their triangles.
int dvfAssemblyRetessellateFaces(dvfFile* file, dvfAssembly* node, uint32_t keep,
                                 int32_t* faceCount);

enum dvfReplaceMode : uint32_t {
  DVF_REPLACE_BY_BOX = 0x80,
  DVF_REPLACE_BY_POINT = 0x100,
  DVF_REPLACE_BY_LABEL = 0x200,  // a point with the node's name
};

// Copyright notices stay. 0 when the node has neither a shape to measure nor a box, else 1.
int dvfAssemblyReplaceByBox(dvfFile* file, dvfAssembly* node, uint32_t mode);

// Its parts, in the units and axes of the file. They return 1.
int dvfAssemblyAddCentrePoint(dvfFile* file, dvfAssembly* node, const double minimum[3],
                              const double maximum[3], bool annotate, dappAppearance* appearance);
int dvfAssemblyAddPlaneFace(dvfFile* file, dvfAssembly* node, const double origin[3],
                            const double first[3], const double second[3]);

// ---- Holes

struct dvfHoleMarks {
  std::unordered_set<dglFace*> faces;  // that fill holes
  std::unordered_set<dglLoop*> loops;  // their rims in other faces
};

// Marks all that can be reached from a rim or a face through the hole: from face to face over outer
// loops, up to the rims of inner ones.
void dvfLoopWalkHole(dglLoop* rim, dvfHoleMarks* marks);
void dvfFaceWalkHole(dglFace* face, dvfHoleMarks* marks);
