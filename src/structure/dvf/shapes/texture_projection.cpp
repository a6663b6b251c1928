/*
 * Turns the settings in a recipe node into a projection object, then uses it to give a group of
 * triangles its texture coordinates. The type is checked first, so an unsupported one costs no
 * allocation and leaves the group alone. Axes, placement and repeat settings are then stored in
 * the projection, which is fitted to the octree before the coordinates are computed. A setting
 * that the node lacks gets the default passed with its key.
 */
#include "structure/dvf/shapes/texture_projection.h"

#include "foundation/dpg/memory.h"
#include "foundation/dpg/text.h"
#include "foundation/drcp/recipe.h"
#include "mesh/dot/textures/tex_projection.h"

namespace {

float readNumber(const dregNode* node, const drcpKey& key, double defaultValue) {
  return static_cast<float>(drcpFileGetDouble(node, key, defaultValue));
}

void readVector(const dregNode* node, const drcpKey (&keys)[3], double defaultValue,
                float vector[3]) {
  for (int i = 0; i < 3; i++) vector[i] = readNumber(node, keys[i], defaultValue);
}

void readAxes(const dregNode* node, dotTexProjection* projection) {
  // The letters at positions 0 and 2 count, with any one character between them: "X,Z" gives axisU
  // 0 and axisV 2. "Auto" fails at its first letter. The checks run left to right and stop at the
  // terminator, so a short string isn't read past its end.
  const char* axes = drcpFileGetString(node, "axes", "Auto");
  const auto isAxis = [](char letter) { return letter >= 'X' && letter <= 'Z'; };
  projection->autoAxes = !(isAxis(axes[0]) && axes[1] && isAxis(axes[2]));
  if (projection->autoAxes) return;
  projection->axisU = axes[0] - 'X';
  projection->axisV = axes[2] - 'X';
}

// The order is scale, rotations about z, x and y, then translation. Changing it would generally
// place the texture differently.
void place(const dregNode* node, dotTexProjection* projection) {
  constexpr drcpKey kScale[] = {"scalex", "scaley", "scalez"};
  constexpr drcpKey kTranslation[] = {"transx", "transy", "transz"};
  float vector[3];
  readVector(node, kScale, 1, vector);
  if (vector[0] != 1 || vector[1] != 1 || vector[2] != 1) dotTexProjectionScale(projection, vector);

  constexpr struct {
    drcpKey key;
    void (*rotate)(dotTexProjection*, float);
  } kRotations[] = {{"rotz", dotTexProjectionRotateZ},
                    {"rotx", dotTexProjectionRotateX},
                    {"roty", dotTexProjectionRotateY}};
  for (const auto& rotation : kRotations) {
    constexpr float kRadiansPerDegree = 0.017453292f;
    const float degrees = readNumber(node, rotation.key, 0);
    if (degrees != 0) rotation.rotate(projection, degrees * kRadiansPerDegree);
  }

  readVector(node, kTranslation, 0, vector);
  if (vector[0] != 0 || vector[1] != 0 || vector[2] != 0) {
    dotTexProjectionTranslate(projection, vector);
  }
}

}  // namespace

void dvfTextureProjectionRead(const dregNode* node, dotOctree* octree, dotGroup* group) {
  const int type = drcpFileGetInteger(node, "type", 0);
  if (type < DOT_TEX_POLAR || type > DOT_TEX_BOX) return;
  const dpgOwned<dotTexProjection> projection(dotTexProjectionCreate());
  projection->type = static_cast<dotTexMapping>(type);
  projection->origin = drcpFileGetInteger(node, "origin", 0);
  projection->autoFrame = drcpFileGetInteger(node, "auto", 0) != 0;
  readAxes(node, projection.get());
  place(node, projection.get());

  enum { kWraps = 1, kUnits = 2 };
  // With any other size, the projection keeps the repeat values it was created with.
  const int size = drcpFileGetInteger(node, "size", 0);
  if (size == kWraps) {
    projection->wrapU = readNumber(node, "wrapu", 1);
    projection->wrapV = readNumber(node, "wrapv", 1);
  } else if (size == kUnits) {
    projection->unitMode = 1;
    projection->unitU = readNumber(node, "unitu", 1);
    projection->unitV = readNumber(node, "unitv", 1);
  }
  dotTexProjectionFit(octree, projection.get());
  dotGroupProjectTexCoords(octree, group, projection.get());
}
