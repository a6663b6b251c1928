// Texture projections: texture coordinates computed from positions.
//
//   dotTexProjection* projection = dotTexProjectionCreate();
//   projection->type = DOT_TEX_CYLINDER;
//   dotTexProjectionRotateX(projection, angle);  // places the mapping
//   dotTexProjectionFit(octree, projection);     // fits it to the mesh; call this once
//   dotGroupProjectTexCoords(octree, group, projection);
//   free(projection);
//
// u and v are measured in repeats of the texture. The formulas are in tex_mapping.cpp.
#pragma once

#include <cstdint>

struct dotGroup;
struct dotOctree;
struct dotTriangle;
struct dotVertex;

enum dotTexMapping : int32_t {
  DOT_TEX_POLAR = 1,     // u and v from the angle to a pole, like a map of the arctic
  DOT_TEX_CUBE = 2,      // onto the sides of a cube, as seen from its centre
  DOT_TEX_CYLINDER = 3,  // around axis V
  DOT_TEX_PLANE = 4,
  DOT_TEX_SPHERE = 5,  // around the centre, with the poles on axis V
  DOT_TEX_BOX = 6,     // onto that side of a box which the triangle faces
};

struct dotTexProjection {
  dotTexMapping type;
  int32_t origin;  // 0: centre of the mesh's bounding box; otherwise the mapping's own origin
  // Which values are given: 1 means that the number of repeats is computed from the length of one
  // (unitU, unitV), 0 that the length is computed from the number (wrapU, wrapV).
  int32_t unitMode;
  float unitU, unitV;    // length of one repeat, or its angle in radians
  int32_t axisU, axisV;  // index of the axis: 0 x, 1 y, 2 z
  int32_t mirrorU;  // set by dotTexProjectionFit: negate u, since the axes would mirror the texture
  float matrix[16];    // from mapping to mesh coordinates; dotTexProjectionFit inverts it
  bool prepared;       // dotTexProjectionFit was called
  float wrapU, wrapV;  // number of repeats over the whole range
  float size[3];       // size of the mesh along the axes of the mapping
  bool seamRepair;     // cylinder, sphere: make u continuous in triangles that cross the seam
  bool autoFrame;      // align the mapping with the principal directions of the mesh
  bool autoAxes;  // choose the axes by the size of the mesh; also done if axisU or axisV is invalid
  bool faceMirror;   // cube, box: negate u on sides at the negative end of their axis
  float uvScale[2];  // applied last: scale, rotate around (0.5, 0.5), shift, negate
  float uvAngle;     // degrees
  float uvOffset[2];
  int32_t uvNegate[2];
};

// Returns a new projection onto the plane of x and z. Release it with free().
dotTexProjection* dotTexProjectionCreate();

// These functions place the projection in the mesh: each adds a transform that is applied after the
// earlier ones. Angles are in radians.
void dotTexProjectionScale(dotTexProjection* projection, const float scale[3]);
void dotTexProjectionRotateX(dotTexProjection* projection, float angle);
void dotTexProjectionRotateY(dotTexProjection* projection, float angle);
void dotTexProjectionRotateZ(dotTexProjection* projection, float angle);
void dotTexProjectionTranslate(dotTexProjection* projection, const float translation[3]);
void dotTexProjectionSetMatrix(dotTexProjection* projection, const float matrix[16]);

void dotTexProjectionSetUvScale(dotTexProjection* projection, const float scale[2]);
void dotTexProjectionSetUvAngle(dotTexProjection* projection, float degrees);
void dotTexProjectionSetUvOffset(dotTexProjection* projection, const float offset[2]);
void dotTexProjectionSetUvNegate(dotTexProjection* projection, const int32_t negate[2]);

void dotTexProjectionFit(const dotOctree* octree, dotTexProjection* projection);

void dotGroupProjectTexCoords(dotOctree* octree, dotGroup* group, dotTexProjection* projection);
void dotOctreeProjectTexCoords(dotOctree* octree, float distance, dotTexProjection* projection);
void dotTriangleProjectTexCoords(dotOctree* octree, dotTriangle* triangle,
                                 dotTexProjection* projection);

// Steps of fitting a projection to the mesh and of computing texture coordinates. dotTexSizeUnits
// computes the length of one repeat of the texture from the number of repeats, or the number from
// the length, for the sizes of the mesh along the axes i and j. dotTexChooseAxes chooses the axes
// of the projection and returns the index of the one along which the mesh is longest or, for a
// plane, shortest.
void dotTexSizeUnits(dotTexProjection* projection, int32_t i, int32_t j);
int32_t dotTexChooseAxes(dotTexProjection* projection, const float extent[3]);
void dotTexProjectionScaledVector(float out[3], const float vector[3],
                                  const dotTexProjection* projection);
void dotTexPlanarUv(const dotTexProjection* projection, const dotVertex* vertex, float uv[2]);
void dotTexUvTransform(const dotTexProjection* projection, float uv[2]);
void dotTexUvRotate(const dotTexProjection* projection, float uv[2]);
int32_t dotIndexOfSmallest(const float values[3]);
