// Bounding boxes of shapes in double precision, measured on exact faces, curves and datums
// (geometry/dgl/box.h). Meshes have theirs in the vertex tree.
//
// "Add" functions extend the box they are given and return 0 when something contributed, else -1.
#pragma once

#include <cmath>
#include <cstdint>

struct dvfBody;
struct dvfBodyLod;
struct dvfContainer;
struct dvfShape;

enum dvfBoxMode : uint32_t {
  DVF_BOX_ENDS = 0x1,    // curves at their ends, faces through their loops; until one contributed
  DVF_BOX_CONICS = 0x2,  // the same, and conics exactly
  DVF_BOX_QUARTERS = 0x8,
  DVF_BOX_EXACT = 0x10,
  DVF_BOX_NO_CURVES = 0x100,
  DVF_BOX_NO_DATUMS = 0x200,
  DVF_BOX_ANNOTATIONS = 0x400,
};

template <class T>
T dvfBoxDiagonal(const T box[6]) {
  const T x = box[3] - box[0], y = box[4] - box[1], z = box[5] - box[2];
  return std::sqrt(x * x + y * y + z * z);
}

int dvfShapeGetBox(const dvfShape* shape, uint32_t mode, double box[6]);  // of an empty box
int dvfShapeAddBox(const dvfShape* shape, uint32_t mode, double box[6]);
int dvfBodyAddBox(const dvfBody* body, uint32_t mode, double box[6]);
int dvfBodyLodAddBox(const dvfBodyLod* lod, uint32_t mode, double box[6]);
int dvfContainerAddBox(const dvfContainer* container, uint32_t mode, double box[6]);

// What the meshes can reach, moved with their bodies. Where all are moved alike, the whole vertex tree
// counts.
void dvfShapeGetMeshBox(const dvfShape* shape, float box[6]);
void dvfBodyExtendBox(const dvfBody* body, const float part[6], float box[6]);  // by a part of it
