// The formulas of the texture projections for a single triangle.
#include <algorithm>
#include <cassert>
#include <cmath>
#include <numbers>

#include "geometry/dm/matrix.h"
#include "geometry/dm/vector.h"
#include "mesh/dot/stages/stage.h"
#include "mesh/dot/textures/tex_coords.h"
#include "mesh/dot/textures/tex_projection.h"

namespace {

// A corner of a triangle: its position in the coordinate system of the mapping, and its texture
// coordinates u and v.
struct Place {
  double at[3];
  double u = 0;
  double v = 0;
};

// A side of a cube or box: the axis perpendicular to it, and the axes that give u and v there.
struct Side {
  int axis, u, v;
  bool isLower = false;  // the side at the negative end of the axis
};

// Points that are nearer to the axis count as lying on it. Such distances are rounding errors when
// coordinates are about 100.
constexpr double kOnAxis = 0.00001;

int thirdAxis(const dotTexProjection& p) {
  int axis = 0;
  while (axis == p.axisU || axis == p.axisV) axis++;
  return axis;
}

Place placeOf(const dotTexProjection& p, const dotVertex* vertex) {
  float at[3];
  dmMatrixTransformPoint(at, vertex->coord->pos, p.matrix);
  return {{at[0], at[1], at[2]}};
}

void mapPlane(const dotTexProjection& p, Place* place) {
  place->u = place->at[p.axisU] / p.unitU - (p.origin == 0 ? p.wrapU / 2 : 0);
  place->v = place->at[p.axisV] / p.unitV - (p.origin == 0 ? p.wrapV / 2 : 0);
}

// Returns the texture coordinate u of a point on a cylinder or sphere. It is computed from the
// point's angle around the axis `axisV`, counted from the negative direction of the axis that is
// neither `axisU` nor `axisV`.
double aroundAxis(const dotTexProjection& p, const Place& place) {
  const double angle = std::atan2(place.at[p.axisU], -place.at[thirdAxis(p)]);
  const double u = (angle < 0 ? angle + 2 * std::numbers::pi : angle) / p.unitU;
  return p.mirrorU ? -u : u;
}

double fromAxis(const dotTexProjection& p, const Place& place) {
  return std::hypot(place.at[p.axisU], place.at[thirdAxis(p)]);
}

void mapCylinder(const dotTexProjection& p, Place* place) {
  place->u = aroundAxis(p, *place);
  place->v = place->at[p.axisV] / p.unitV + p.wrapV / 2;
}

void mapSphere(const dotTexProjection& p, Place* place) {
  place->u = aroundAxis(p, *place);
  place->v = p.wrapV - std::atan2(fromAxis(p, *place), place->at[p.axisV]) / p.unitV;
}

// Maps the surface around a pole, like a map of the Arctic. The pole is at the centre of the
// texture; a point's distance from the centre is its angle from the pole. Unlike the other
// mappings, this one has x and y exchanged.
void mapPolar(const dotTexProjection& p, Place* place) {
  const double at[3] = {place->at[1], place->at[0], place->at[2]};
  const double alongU = at[p.axisV], alongV = at[p.axisU];
  const double side = std::hypot(alongU, alongV);
  const double angle = std::atan2(side, at[thirdAxis(p)]);
  const double perSide = side > 0 ? angle / side : 0;
  place->u = p.wrapU / 2 + alongU * perSide / p.unitU;
  place->v = p.wrapV / 2 + alongV * perSide / p.unitV;
  if (p.mirrorU) place->u = -place->u;
}

void mapCube(const dotTexProjection& p, const Side& side, Place* place) {
  const double depth = std::fabs(place->at[side.axis]);
  if (depth <= kOnAxis) return;
  place->u = place->at[side.u] / depth * p.size[side.u] / 2 / p.unitU + p.wrapU / 2;
  place->v = place->at[side.v] / depth * p.size[side.v] / 2 / p.unitV + p.wrapV / 2;
  if (p.faceMirror && place->at[side.axis] < 0) place->u = -place->u;
}

void mapBox(const dotTexProjection& p, const Side& side, Place* place) {
  place->u = p.wrapU - place->at[side.u] / p.unitU - (p.origin == 0 ? p.wrapU / 2 : 0);
  place->v = place->at[side.v] / p.unitV - (p.origin == 0 ? p.wrapV / 2 : 0);
  if (p.mirrorU || (p.faceMirror && side.isLower)) place->u = -place->u;
}

// Repairs u where a triangle crosses the seam and so has corners at both ends of the range: the
// smaller values are increased by one whole range. A corner on the axis has no angle and gets the
// mean of the others.
void repairSeam(const dotTexProjection& p, Place places[3]) {
  Place* beside[3];
  int count = 0;
  for (int i = 0; i < 3; i++) {
    if (fromAxis(p, places[i]) > kOnAxis) beside[count++] = &places[i];
  }
  if (count == 0) return;
  const auto lower = [](const Place* a, const Place* b) { return a->u < b->u; };
  const auto [least, greatest] = std::minmax_element(beside, beside + count, lower);
  const double low = (*least)->u, high = (*greatest)->u;
  double sum = 0;
  for (int i = 0; i < count; i++) {
    if (high - low > p.wrapU / 2 && beside[i]->u < (low + high) / 2) beside[i]->u += p.wrapU;
    sum += beside[i]->u;
  }
  for (int i = 0; i < 3; i++) {
    if (std::find(beside, beside + count, &places[i]) == beside + count) places[i].u = sum / count;
  }
}

// Chooses the side of a cube or box to which a triangle is mapped.
Side sideOf(const dotTexProjection& p, const dotTriangle* triangle) {
  float towards[3];
  if (p.type == DOT_TEX_BOX) {
    dotTexProjectionScaledVector(towards, dotTriangleNormal(triangle), &p);
  } else {
    float centre[3] = {};
    for (const dotVertex* corner : triangle->corners) {
      for (int k = 0; k < 3; k++) centre[k] += corner->coord->pos[k] / 3;
    }
    dmMatrixTransformPoint(towards, centre, p.matrix);
  }
  const float sizes[3] = {std::fabs(towards[0]), std::fabs(towards[1]), std::fabs(towards[2])};
  const int axis = dmMaxIndex3(sizes);
  constexpr Side kSides[] = {{0, 2, 1}, {1, 0, 2}, {2, 0, 1}};
  Side side = kSides[axis];
  side.isLower = towards[axis] < 0;
  return side;
}

void map(const dotTexProjection& projection, const dotTriangle* triangle, Place places[3]) {
  dotTexProjection p = projection;
  Side side = {};
  if (p.type == DOT_TEX_CUBE || p.type == DOT_TEX_BOX) {
    side = sideOf(p, triangle);
    dotTexSizeUnits(&p, side.u, side.v);
  }
  for (int i = 0; i < 3; i++) {
    Place* place = &places[i];
    *place = placeOf(p, triangle->corners[i]);
    switch (p.type) {
      case DOT_TEX_POLAR:
        mapPolar(p, place);
        break;
      case DOT_TEX_CUBE:
        mapCube(p, side, place);
        break;
      case DOT_TEX_CYLINDER:
        mapCylinder(p, place);
        break;
      case DOT_TEX_PLANE:
        mapPlane(p, place);
        break;
      case DOT_TEX_SPHERE:
        mapSphere(p, place);
        break;
      case DOT_TEX_BOX:
        mapBox(p, side, place);
        break;
    }
  }
  const bool hasSeam = p.type == DOT_TEX_CYLINDER || p.type == DOT_TEX_SPHERE;
  if (hasSeam && p.seamRepair) repairSeam(p, places);
}

}  // namespace

void dotTexProjectionScaledVector(float out[3], const float vector[3],
                                  const dotTexProjection* projection) {
  dmMatrixTransformDirection(out, vector, projection->matrix);
}

void dotTexPlanarUv(const dotTexProjection* projection, const dotVertex* vertex, float uv[2]) {
  Place place = placeOf(*projection, vertex);
  mapPlane(*projection, &place);
  uv[0] = static_cast<float>(place.u);
  uv[1] = static_cast<float>(place.v);
}

void dotTexUvRotate(const dotTexProjection* projection, float uv[2]) {
  const double angle = projection->uvAngle * std::numbers::pi / 180;
  const double c = std::cos(angle), s = std::sin(angle);
  const double u = uv[0] - 0.5, v = uv[1] - 0.5;
  uv[0] = static_cast<float>(0.5 + u * c + v * s);
  uv[1] = static_cast<float>(0.5 + v * c - u * s);
}

void dotTexUvTransform(const dotTexProjection* projection, float uv[2]) {
  for (int i = 0; i < 2; i++) uv[i] *= projection->uvScale[i];
  dotTexUvRotate(projection, uv);
  for (int i = 0; i < 2; i++) {
    uv[i] += projection->uvOffset[i];
    if (projection->uvNegate[i]) uv[i] = -uv[i];
  }
}

void dotTriangleProjectTexCoords(dotOctree* octree, dotTriangle* triangle,
                                 dotTexProjection* projection) {
  assert(projection->prepared);
  Place places[3];
  map(*projection, triangle, places);
  float uv[3][2];
  for (int i = 0; i < 3; i++) {
    uv[i][0] = static_cast<float>(places[i].u);
    uv[i][1] = static_cast<float>(places[i].v);
    dotTexUvTransform(projection, uv[i]);
  }
  dotTriangleSetTexCoords(octree, triangle, uv);
}

void dotGroupProjectTexCoords(dotOctree* octree, dotGroup* group, dotTexProjection* projection) {
  for (dotTriangle* triangle = group->triangles; triangle; triangle = triangle->next) {
    dotTriangleProjectTexCoords(octree, triangle, projection);
  }
}

void dotOctreeProjectTexCoords(dotOctree* octree, float distance, dotTexProjection* projection) {
  dotForEachGroup(octree, distance,
                  [=](dotGroup* group) { dotGroupProjectTexCoords(octree, group, projection); });
}
