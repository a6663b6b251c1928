/*
 * Builds a texture projection and fits it to a mesh, so that the mapping formulas find matrix,
 * axes and units ready in one shared dotTexProjection. The placement functions change the matrix
 * while it still leads from mapping to mesh. Fitting then chooses the axes, inverts the matrix,
 * measures the mesh along the axes of the mapping, may move the origin to the centre, and relates
 * the length of a repeat to the number of repeats. Placement therefore has to come before fitting,
 * while the uv setters write fields that fitting doesn't read and only have to precede the
 * computation of coordinates.
 */
#include "mesh/dot/textures/tex_projection.h"

#include <algorithm>
#include <cmath>
#include <numbers>

#include "foundation/dpg/memory.h"
#include "geometry/dm/matrix.h"
#include "geometry/dm/vector.h"
#include "mesh/dot/extent.h"
#include "mesh/dot/visit.h"

namespace {

constexpr float kIdentity[16] = {1, 0, 0, 0, 0, 1, 0, 0, 0, 0, 1, 0, 0, 0, 0, 1};

// Computes one of two related values from the other: the number of repeats (`wrap`) from the length
// of one repeat (`unit`) if `unitMode` is set, otherwise the length from the number. `range` is
// what all repeats cover together.
void relate(int32_t unitMode, float range, float* unit, float* wrap) {
  // For a range of 6, two repeats give a length of 3; with `unitMode` set, a length of 1.5 gives
  // four repeats.
  float* result = unitMode ? wrap : unit;
  *result = range / (unitMode ? *unit : *wrap);
  // The negated comparison also catches NaN, as from 0 / 0. A flat mesh has range 0, and a length
  // of 0 would become a divisor in the mapping formulas. Negative results are kept.
  if (!(std::fabs(*result) > 0)) *result = 1;
}

}  // namespace

dotTexProjection* dotTexProjectionCreate() {
  // The memory is zeroed, so axisU is 0 (x), origin is 0 (centre of the mesh) and unitMode is 0
  // (repeats are given). Only fields that need another value are set below.
  auto* projection = static_cast<dotTexProjection*>(dpgCalloc(1, sizeof(dotTexProjection)));
  projection->type = DOT_TEX_PLANE;
  projection->axisV = 2;
  projection->unitU = projection->unitV = projection->wrapU = projection->wrapV = 1;
  projection->uvScale[0] = projection->uvScale[1] = 1;
  projection->seamRepair = projection->faceMirror = true;
  std::copy_n(kIdentity, 16, projection->matrix);
  return projection;
}

void dotTexProjectionScale(dotTexProjection* projection, const float scale[3]) {
  dmMatrixScale(projection->matrix, scale);
}

void dotTexProjectionRotateX(dotTexProjection* projection, float angle) {
  dmMatrixRotateX(projection->matrix, angle);
}

void dotTexProjectionRotateY(dotTexProjection* projection, float angle) {
  dmMatrixRotateY(projection->matrix, angle);
}

void dotTexProjectionRotateZ(dotTexProjection* projection, float angle) {
  dmMatrixRotateZ(projection->matrix, angle);
}

void dotTexProjectionTranslate(dotTexProjection* projection, const float translation[3]) {
  dmMatrixTranslate(projection->matrix, translation);
}

void dotTexProjectionSetMatrix(dotTexProjection* projection, const float matrix[16]) {
  std::copy_n(matrix, 16, projection->matrix);
  // The new matrix leads from mapping to mesh again, so the next fit has to invert it.
  projection->prepared = false;
}

void dotTexProjectionSetUvScale(dotTexProjection* projection, const float scale[2]) {
  std::copy_n(scale, 2, projection->uvScale);
}

void dotTexProjectionSetUvAngle(dotTexProjection* projection, float degrees) {
  projection->uvAngle = degrees;
}

void dotTexProjectionSetUvOffset(dotTexProjection* projection, const float offset[2]) {
  std::copy_n(offset, 2, projection->uvOffset);
}

void dotTexProjectionSetUvNegate(dotTexProjection* projection, const int32_t negate[2]) {
  std::copy_n(negate, 2, projection->uvNegate);
}

// Among equal values the first index wins.
int32_t dotIndexOfSmallest(const float values[3]) {
  return static_cast<int32_t>(std::min_element(values, values + 3) - values);
}

int32_t dotTexChooseAxes(dotTexProjection* projection, const float extent[3]) {
  struct Axes {
    int32_t u, v;
  };
  // For a cylinder or sphere, v runs along the longest axis. For a plane, the shortest axis is
  // left out: the extent {5, 0.1, 2} has its smallest value at index 1, which gives u along x and
  // v along z.
  constexpr Axes kAround[] = {{1, 0}, {0, 1}, {0, 2}};  // indexed by the longest axis
  constexpr Axes kAcross[] = {{1, 2}, {0, 2}, {0, 1}};  // indexed by the shortest axis
  const bool isPlane = projection->type == DOT_TEX_PLANE;
  const int32_t axis = isPlane ? dotIndexOfSmallest(extent) : dmMaxIndex3(extent);
  const Axes axes = isPlane ? kAcross[axis] : kAround[axis];
  projection->axisU = axes.u;
  projection->axisV = axes.v;
  return axis;
}

// For a cube or box the mapping calls this for each triangle, on a copy of the projection, because
// the sizes i and j depend on the side.
void dotTexSizeUnits(dotTexProjection* projection, int32_t i, int32_t j) {
  const float* size = projection->size;
  relate(projection->unitMode, size[i], &projection->unitU, &projection->wrapU);
  relate(projection->unitMode, size[j], &projection->unitV, &projection->wrapV);
}

namespace {

// A box holds the three lower bounds, then the three upper ones.
void setSize(dotTexProjection* projection, const float box[6]) {
  for (int i = 0; i < 3; i++) projection->size[i] = box[3 + i] - box[i];
}

// The projection's matrix leads from the coordinates of the texture mapping to those of the mesh.
// Replaces it by its inverse, which leads from the mesh to the mapping. `frame` is a transform that
// is applied to the mesh before.
void prepare(dotTexProjection* projection, const float frame[16]) {
  float* matrix = projection->matrix;
  dmMatrixInvert(matrix, matrix);
  // A matrix without a usable inverse can yield infinities or NaN, which would spread to all
  // coordinates; the identity replaces it.
  const bool isSound = std::all_of(matrix, matrix + 16, [](float x) { return std::isfinite(x); });
  if (!isSound) std::copy_n(kIdentity, 16, matrix);
  dmMatrixMultiply(matrix, frame, matrix);
  // This flag keeps a repeated fit from inverting the matrix back, and dotTriangleProjectTexCoords
  // asserts it.
  projection->prepared = true;
}

// Stores the directions of the projection's axes in `frame`, as unit vectors, and the extent of the
// mesh along these directions in `box`.
void measureInMapping(const dotOctree* octree, const dotTexProjection* projection, float frame[16],
                      float box[6]) {
  std::copy_n(projection->matrix, 16, frame);
  for (int k = 0; k < 3; k++) {
    // Column k holds the weights of x, y and z for mapping axis k. Dividing by its length removes
    // the scale, so the box is measured in mesh lengths. The translation in the last row is left
    // alone, since directions ignore it.
    const float length = std::hypot(frame[k], frame[4 + k], frame[8 + k]);
    for (int row = 0; row < 12; row += 4) frame[row + k] /= length;
  }
  dotBoxClear(box);
  dotForEachCoord(octree->root, [&](const dotCoord* coord) {
    float turned[3];
    dmMatrixTransformDirection(turned, coord->pos, frame);
    dotBoxExtend(box, turned);
  });
}

// Appends a translation to the matrix that brings the centre of the box to the origin of the
// mapping. The centre is first led back from `frame` to mesh coordinates. This takes a true
// inverse, since the axes need not be perpendicular after uneven scaling.
void moveToCentre(dotTexProjection* projection, const float frame[16], const float box[6]) {
  float centre[3], back[16];
  for (int i = 0; i < 3; i++) centre[i] = (box[i] + box[3 + i]) / 2;
  dmMatrixInvert(back, frame);
  dmMatrixTransformDirection(centre, centre, back);
  dmMatrixTransformPoint(centre, centre, projection->matrix);
  for (float& x : centre) x = -x;
  dmMatrixTranslate(projection->matrix, centre);
}

}  // namespace

void dotTexProjectionFit(const dotOctree* octree, dotTexProjection* projection) {
  // An empty mesh leaves the projection untouched and not prepared.
  if (octree->coordCount == 0) return;
  float frame[16], box[6];  // box along the axes of `frame`
  std::copy_n(kIdentity, 16, frame);
  if (projection->autoFrame) {
    dotOctreePrincipalBox(octree, frame, box);
  } else {
    dotOctreeCheckBox(octree, box);
  }
  // This first size is measured along the axes of `frame` and serves to choose the axes; it is
  // replaced below by the size along the axes of the mapping.
  setSize(projection, box);
  const auto isAxis = [](int32_t axis) { return axis >= 0 && axis < 3; };
  const bool hasAxes = isAxis(projection->axisU) && isAxis(projection->axisV) &&
                       projection->axisU != projection->axisV;
  if (projection->autoAxes || !hasAxes) dotTexChooseAxes(projection, projection->size);
  // True for the pairs (0, 1), (1, 2) and (2, 0), but not for the default pair (0, 2).
  projection->mirrorU = projection->axisV == (projection->axisU + 1) % 3;
  if (!projection->prepared) prepare(projection, frame);

  // Overwrites `frame` and `box`, so `prepare` must have used the old frame by now.
  measureInMapping(octree, projection, frame, box);
  setSize(projection, box);
  if (projection->origin == 0) moveToCentre(projection, frame, box);

  // These values serve as divisors in `relate`. Cube and box need this too, as their units are
  // computed later from the same fields.
  for (float* value :
       {&projection->wrapU, &projection->wrapV, &projection->unitU, &projection->unitV}) {
    if (*value == 0) *value = 1;
  }
  const bool hasSides = projection->type == DOT_TEX_CUBE || projection->type == DOT_TEX_BOX;
  if (hasSides) return;  // units are computed for each side separately
  constexpr float kHalf = std::numbers::pi_v<float>, kWhole = 2 * kHalf;
  const float *size = projection->size, along = size[projection->axisV];
  // Around an axis the range is an angle: four repeats round a cylinder give unitU = pi / 2, so a
  // point half way round gets u = 2.
  const float rangeU = projection->type == DOT_TEX_PLANE ? size[projection->axisU] : kWhole;
  const float rangeV = projection->type == DOT_TEX_POLAR    ? kWhole
                       : projection->type == DOT_TEX_SPHERE ? kHalf
                                                            : along;
  relate(projection->unitMode, rangeU, &projection->unitU, &projection->wrapU);
  relate(projection->unitMode, rangeV, &projection->unitV, &projection->wrapV);
  // The lengths now count as given, so a later fit keeps them and computes the number of repeats
  // anew.
  projection->unitMode = 1;
}
