// Bounding boxes of shapes in double precision, measured on exact faces, curves and datums
// (geometry/dgl/box.h). The vertex tree has the boxes of meshes.
//
// Functions with "Add" in their name extend the given box. They return 0 if anything contributed to
// it, else -1.
#pragma once

#include <cmath>
#include <cstdint>

struct dvfBody;
struct dvfBodyLod;
struct dvfContainer;
struct dvfShape;

enum dvfBoxMode : uint32_t {
  // Measures curves at their ends and faces at their borders. Once the box contains anything, only
  // the middle of further curves is measured, since most of them are inside the box.
  DVF_BOX_ENDS = 0x1,
  // Measures circles and ellipses exactly and other curves at their ends. Once the box contains
  // anything, all further curves are only measured at their ends, since most of them are inside the
  // box.
  DVF_BOX_CONICS = 0x2,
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

// Computes the box of a shape: its minimum x, y and z, then its maximum x, y and z. The functions
// below it extend a given box instead. `mode` combines values of dvfBoxMode. The result is 0, or -1
// if there was nothing to measure. The first two functions measure the bodies at their places, the
// others in the body's own coordinates.
int dvfShapeGetBox(const dvfShape* shape, uint32_t mode, double box[6]);
int dvfShapeAddBox(const dvfShape* shape, uint32_t mode, double box[6]);
int dvfBodyAddBox(const dvfBody* body, uint32_t mode, double box[6]);
int dvfBodyLodAddBox(const dvfBodyLod* lod, uint32_t mode, double box[6]);
int dvfContainerAddBox(const dvfContainer* container, uint32_t mode, double box[6]);

// Computes the box of all triangles and lines in a shape, with the bodies at their places. If all
// bodies have the same transform, the box of all vertices is used, which is known already.
void dvfShapeGetMeshBox(const dvfShape* shape, float box[6]);
// Extends `box` by `part`, a box in the coordinates of the body. `part` is transformed to the place
// of the body first.
void dvfBodyExtendBox(const dvfBody* body, const float part[6], float box[6]);
