// Texture projections: texture coordinates computed from positions.
//
//   dotTexProjection* projection = dotTexProjectionCreate();
//   projection->type = DOT_TEX_CYLINDER;
//   dotTexProjectionRotateX(projection, angle);  // place the mapping
//   dotTexProjectionFit(octree, projection);     // fit it to the mesh, once
//   dotGroupProjectTexCoords(octree, group, projection);
//   free(projection);
//
// u and v count repeats of the texture. The formulas are in tex_mapping.cpp.
#pragma once

#include <cstdint>

struct dotGroup;
struct dotOctree;
struct dotTriangle;
struct dotVertex;

enum dotTexMapping : int32_t {
  DOT_TEX_POLAR = 1,     // by the angle from a pole, like a map of the arctic
  DOT_TEX_CUBE = 2,      // onto a cube, seen from its centre
  DOT_TEX_CYLINDER = 3,  // around axis V
  DOT_TEX_PLANE = 4,
  DOT_TEX_SPHERE = 5,  // with the poles on axis V
  DOT_TEX_BOX = 6,     // onto the side of a box that each triangle faces
};

struct dotTexProjection {
  dotTexMapping type;
  int32_t origin;        // 0: in the centre of the mesh's box; else the mapping's own
  int32_t unitMode;      // 1: units are given and wraps follow from them; 0: the reverse
  float unitU, unitV;    // length, or angle in radians, of one repeat
  int32_t axisU, axisV;  // 0 x, 1 y, 2 z
  int32_t mirrorU;       // set by the fit: u is negated, as the axes would show it mirrored
  float matrix[16];      // from the mapping into the mesh; after the fit from the mesh into it
  bool prepared;         // the fit was made
  float wrapU, wrapV;    // repeats over the whole range
  float size[3];         // of the mesh along the axes of the mapping
  bool seamRepair;       // cylinder, sphere: triangles across the seam get a continuous u
  bool autoFrame;        // turn the mapping to the principal directions of the mesh
  bool autoAxes;         // choose the axes by the extent of the mesh, also done for wrong ones
  bool faceMirror;       // cube, box: negate u on the sides that face down their axis
  float uvScale[2];      // last steps: scale, turn about (0.5, 0.5), shift, negate
  float uvAngle;         // degrees
  float uvOffset[2];
  int32_t uvNegate[2];
};

dotTexProjection* dotTexProjectionCreate();  // a plane over x and z; free() it

// Steps that place the mapping in the mesh, each after the ones before. Angles are radians.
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

// Steps of the above. The first one sets units or wraps from two sizes of the mesh; the second one
// chooses the axes and returns the one that decided.
void dotTexSizeUnits(dotTexProjection* projection, int32_t i, int32_t j);
int32_t dotTexChooseAxes(dotTexProjection* projection, const float extent[3]);
void dotTexProjectionScaledVector(float out[3], const float vector[3],
                                  const dotTexProjection* projection);
void dotTexPlanarUv(const dotTexProjection* projection, const dotVertex* vertex, float uv[2]);
void dotTexUvTransform(const dotTexProjection* projection, float uv[2]);
void dotTexUvRotate(const dotTexProjection* projection, float uv[2]);
int32_t dotIndexOfSmallest(const float values[3]);
