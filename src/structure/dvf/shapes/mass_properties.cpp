#include "structure/dvf/shapes/mass_properties.h"

#include <algorithm>
#include <cmath>
#include <iterator>
#include <string_view>

#include "foundation/dpg/memory.h"
#include "foundation/dpg/monitor.h"
#include "foundation/dpg/text.h"
#include "foundation/drcp/recipe.h"
#include "geometry/dmd/matrix.h"
#include "geometry/dmd/vector.h"
#include "mesh/dot/group.h"
#include "mesh/dot/lod.h"
#include "mesh/dot/octree.h"
#include "mesh/dot/triangle.h"
#include "mesh/dot/vertex.h"
#include "structure/dvf/assembly/assembly.h"
#include "structure/dvf/file.h"
#include "structure/dvf/module.h"
#include "structure/dvf/shapes/shape_walk.h"

namespace {

dmdVector vectorOf(const float v[3]) { return {v[0], v[1], v[2]}; }
dmdVector normalOf(const dotVertex* vertex) { return vectorOf(vertex->normal); }

// An edge of a triangle is a straight line between two points of a smooth surface. This is the arc
// on the surface between the same points.
struct Arc {
  Arc(const dotVertex* a, const dotVertex* b) {
    const dmdVector d = vectorOf(b->coord->pos) - vectorOf(a->coord->pos);
    length = ::length(d);
    const dmdVector direction = 1 / length * d;
    const auto angle = [&](const dotVertex* end) {
      const double cosine = dot(normalOf(end), direction);
      return cosine > -1 && cosine < 1 ? std::acos(cosine) : 0;
    };
    turn = angle(a) - angle(b);
  }
  double length;
  double turn;  // angle between the normals at the ends; positive if the surface bulges outwards
};

// An arc is longer than the straight line (chord) between its ends. Returns the area between both,
// divided by the square of half the chord. `angle` is half the angle of the arc.
double segment(double angle) {
  const double sine = std::sin(angle);
  return (angle - sine * std::cos(angle)) / (sine * sine);
}

// The smooth surface bulges out above its triangles. Returns the volume between the triangle and
// the arcs above its sides, and adds the area by which the surface is larger to `accum`. `area` is
// the triangle's own area.
double addSides(dvfMassPropsAccum* accum, const dotTriangle* triangle, double area) {
  double volume = 0;
  for (int i = 0; i < 3; i++) {
    const dotVertex *a = triangle->corners[(i + 2) % 3], *b = triangle->corners[i];
    const float* n = a->normal;
    if (!(n[0] * b->normal[0] + n[1] * b->normal[1] + n[2] * b->normal[2] < 1)) continue;
    const Arc arc(a, b);
    if (arc.turn == 0) continue;
    const double half = arc.turn / 2;
    if (accum->mode & DVF_MASS_MODE_AREA) {
      accum->areaCorrection += (half / std::sin(half) - 1) * area;
    }
    // Adds the volume between the smooth surface and the triangle at this side. The area between
    // the side and the arc above it is segment(half) * (length / 2)^2. The height of the triangle
    // above the side is 2 * area / length. The volume is a quarter of the product of this area and
    // this height, which is exact for quadratic surfaces.
    volume += segment(half) * area * arc.length / 8;
  }
  return volume;
}

// Returns the triangle at the other side of an edge (0 to 2). Returns null if there is none or more
// than one.
const dotNeighbour* onlyNeighbour(const dotTriangle* triangle, int edge) {
  const dotNeighbour* found = nullptr;
  for (const dotNeighbour* n = triangle->neighbours; n; n = n->next) {
    if (n->edge != edge) continue;
    if (found) return nullptr;
    found = n;
  }
  return found;
}

// Where two triangles meet at an angle, the smooth surface has an additional strip along their
// common side. Adds the area of these strips for all sides of the triangle to `accum`.
void addStrips(dvfMassPropsAccum* accum, const dotTriangle* triangle, const dmdVector& normal) {
  for (int edge = 2; edge >= 0; edge--) {
    const dotNeighbour* link = onlyNeighbour(triangle, edge);
    if (!link) continue;
    const dotTriangle* neighbour = link->neighbour;
    const dmdVector otherNormal = vectorOf(dotTriangleNormal(neighbour));
    const double cosine = dot(otherNormal, normal);
    double weight = 1 - cosine * cosine;
    if (weight <= 1e-6) continue;  // parallel triangles: rounded normals give 1e-7

    const dotCoord* start = triangle->corners[edge]->coord;
    const int at = dotTriangleCornerAt(neighbour, start);
    const bool isReversed = link->flags & DOT_NEIGHBOUR_REVERSED;
    if (isReversed) weight = -weight;
    const Arc arc(neighbour->corners[at], neighbour->corners[(at + (isReversed ? 1 : 2)) % 3]);
    if (arc.turn == 0) continue;
    const dotCoord* before = triangle->corners[(edge + 2) % 3]->coord;
    const bool isConvex = dot(vectorOf(start->pos) - vectorOf(before->pos), otherNormal) > 0;
    accum->areaCorrection +=
        segment((isConvex ? 0.5 : -0.5) * arc.turn) * arc.length * arc.length / 4 * weight;
  }
}

// The triangles of a body were added in the body's own coordinates. Transforms their part of the
// sums by `matrix`, which places the body. `before` holds the sums without this body.
void place(dvfMassPropsAccum* accum, const dvfMassPropsAccum& before, const float matrix[16]) {
  const auto turned = [=](const double v[3], int axis) {
    return v[0] * matrix[axis] + v[1] * matrix[4 + axis] + v[2] * matrix[8 + axis];
  };
  const double volume =
      accum->flatVolume + accum->volumeCorrection - before.flatVolume - before.volumeCorrection;
  double added[3];
  for (int i = 0; i < 3; i++) added[i] = accum->moment[i] - before.moment[i];
  for (int i = 0; i < 3; i++) {
    const double shift = turned(accum->centre, i) + matrix[12 + i] - accum->centre[i];
    accum->moment[i] = before.moment[i] + turned(added, i) + 4 * volume * shift;
  }
}

void addBodies(dvfMassPropsAccum* accum, const dvfShape* shape, dvfBodyKind kind) {
  for (const dvfBody* body = shape->bodies; body; body = body->next) {
    if (body->kind != kind) continue;
    const dvfMassPropsAccum before = *accum;
    if (body->lodSet) dvfMassPropsAddLodSet(accum, body->lodSet);
    dvfForEachContainer(body, [=](const dvfContainer* container) {
      for (const dglFace* face = container->faces; face; face = face->next) {
        if (face->tessellation) dvfMassPropsAddLodSet(accum, face->tessellation);
      }
    });
    place(accum, before, body->transform);
  }
}

bool hasMass(const dvfShape* shape) {
  if (dvfShapeHasMassProperties(shape)) return true;
  const dvfBody* body = shape->bodies;
  while (body && body->kind != DVF_BODY_SOLID) body = body->next;
  return body;
}

}  // namespace

dvfMassProperties dvfMassPropertiesSumUp(const std::vector<dvfPlacedShape>& shapes) {
  // Densities are equal if they differ by less than this fraction. The host program computes them
  // as mass / volume, so they aren't exact.
  constexpr double kSame = 1e-6;
  std::vector<dvfPlacedShape> heavy;
  std::copy_if(shapes.begin(), shapes.end(), std::back_inserter(heavy),
               [](const dvfPlacedShape& placed) { return hasMass(placed.shape); });
  if (heavy.empty()) return {};
  const dvfMassProperties& first = heavy[0].shape->massProperties;
  const std::string_view material = dpgEmptyIfNull(first.materialName);
  dvfMassProperties whole = first;
  const bool isAsItWas = heavy.size() == 1 && dmdMatrixIsIdentity(heavy[0].placement);
  if (!isAsItWas) whole.valid &= DVF_MASS_MASS | DVF_MASS_DENSITY | DVF_MASS_CENTRE;
  whole.mass = 0;
  dmdVector moment = {0, 0, 0};  // mass times centre
  bool isOneMaterial = !material.empty();
  for (const auto& [shape, placement] : heavy) {
    const dvfMassProperties& mass = shape->massProperties;
    whole.valid &= mass.valid;
    whole.mass += mass.mass;
    double centre[3];
    dmdMatrixTransformPoint(centre, mass.centre, placement);
    moment = moment + mass.mass * dmdVector(centre);
    if (std::fabs(mass.density - first.density) > kSame * first.density) {
      whole.valid &= ~DVF_MASS_DENSITY;
    }
    isOneMaterial &= material == dpgEmptyIfNull(mass.materialName);
  }
  if (!isAsItWas && !(whole.valid & DVF_MASS_MASS && whole.mass > 0)) {
    whole.valid &= ~DVF_MASS_CENTRE;
  }
  if (!isAsItWas && whole.valid & DVF_MASS_CENTRE) (1 / whole.mass * moment).store(whole.centre);
  whole.materialName = isOneMaterial ? dpgStrdup(first.materialName) : nullptr;
  return whole;
}

void dvfMassPropsAddTriangle(dvfMassPropsAccum* accum, const dotTriangle* triangle) {
  const dmdVector centre = accum->centre;
  dmdVector p[3];
  for (int i = 0; i < 3; i++) p[i] = vectorOf(triangle->corners[i]->coord->pos) - centre;
  const dmdVector cornerNormal = cross(p[1] - p[0], p[2] - p[0]);
  const double size = length(cornerNormal);
  // The triangle has practically no area, so it contributes nothing. Either its sides are only
  // about 1e-12 m long, or its corners lie on a straight line.
  if (size < 1e-24) return;
  const double area = size / 2;
  const double volume = dot(p[0], cornerNormal) / 6;

  if (accum->mode & DVF_MASS_MODE_AREA) accum->flatArea += area;
  if (accum->mode & (DVF_MASS_MODE_VOLUME | DVF_MASS_MODE_CENTRE)) accum->flatVolume += volume;
  double beyond = 0;
  if (accum->mode & DVF_MASS_MODE_NORMALS && accum->normals) {
    beyond = addSides(accum, triangle, area);
    if (accum->mode & (DVF_MASS_MODE_VOLUME | DVF_MASS_MODE_CENTRE)) {
      accum->volumeCorrection += beyond;
    }
    if (accum->mode & DVF_MASS_MODE_AREA) addStrips(accum, triangle, 1 / size * cornerNormal);
  }
  if (!(accum->mode & DVF_MASS_MODE_CENTRE)) return;
  // The triangle adds two parts to the volume of the body. One is the tetrahedron between the
  // triangle and the point accum->centre, whose centre of mass is the mean of its four corners. The
  // other is the space between the triangle and the smooth surface, whose centre lies on the
  // triangle.
  const dmdVector sum = p[0] + p[1] + p[2];
  const dmdVector moment = (volume + beyond * 4 / 3) * sum;
  accum->moment[0] += moment.x;
  accum->moment[1] += moment.y;
  accum->moment[2] += moment.z;
}

int dvfMassPropsAddLodSet(dvfMassPropsAccum* accum, const dotLodSet* set) {
  if (set->octree) dotOctreeLinkNeighbours(set->octree);
  for (const dotLod* lod = set->lods; lod; lod = lod->next) {
    if (lod->nearDist != 0) continue;
    for (const dotGroup* group = lod->groups; group; group = group->next) {
      // Vertices with colours have no normals: the colours are stored in their place.
      accum->normals = (group->kind & (DOT_VERTEX_NORMAL | DOT_VERTEX_COLOUR)) == DOT_VERTEX_NORMAL;
      for (const dotTriangle* t = group->triangles; t; t = t->next) {
        dvfMassPropsAddTriangle(accum, t);
      }
    }
  }
  return 0;
}

int dvfAssemblyCalcMassProps(dvfFile* file, dvfAssembly* node) {
  const dvfShape* shape = node->shape;
  dvfMassProperties* mass = &node->shape->massProperties;
  if (dvfGetSwitch(file->recipe, "massPropCalcForce")) {
    mass->valid &= ~(DVF_MASS_AREA | DVF_MASS_VOLUME | DVF_MASS_CENTRE);
  }
  dvfMassPropsAccum accum = {};
  if (!(mass->valid & DVF_MASS_AREA)) accum.mode |= DVF_MASS_MODE_AREA;
  if (!(mass->valid & DVF_MASS_VOLUME)) accum.mode |= DVF_MASS_MODE_VOLUME;
  if (!(mass->valid & DVF_MASS_CENTRE)) accum.mode |= DVF_MASS_MODE_CENTRE;
  if (!accum.mode) return 0;
  if (dvfGetSwitch(file->recipe, "massPropCalcUseNormals", 1)) accum.mode |= DVF_MASS_MODE_NORMALS;

  const float* box = shape->octree->bbox;
  for (int i = 0; i < 3 && box[0] <= box[3]; i++) {
    accum.centre[i] = 0.5 * (static_cast<double>(box[i]) + box[i + 3]);
  }
  dpgMonitor(dvfModule, DVF_MONITOR_MASS, "Calc MassProps: %x, center: %g %g %g\n", accum.mode,
             accum.centre[0], accum.centre[1], accum.centre[2]);
  addBodies(&accum, shape, DVF_BODY_SOLID);
  if (accum.mode & DVF_MASS_MODE_AREA && !(accum.flatArea > 0)) {
    accum.mode &= ~(DVF_MASS_MODE_VOLUME | DVF_MASS_MODE_CENTRE);
    addBodies(&accum, shape, DVF_BODY_OTHER);
  }

  const double area = accum.flatArea + accum.areaCorrection;
  const double volume = accum.flatVolume + accum.volumeCorrection;
  dpgMonitor(dvfModule, DVF_MONITOR_MASS, "SurfArea = %.8g + %.8g = %.8g\n", accum.flatArea,
             accum.areaCorrection, area);
  dpgMonitor(dvfModule, DVF_MONITOR_MASS, "Volume   = %.8g + %.8g = %.8g\n", accum.flatVolume,
             accum.volumeCorrection, volume);
  if (accum.mode & DVF_MASS_MODE_AREA && accum.flatArea > 0) {
    mass->area = area;
    mass->valid |= DVF_MASS_AREA;
  }
  if (accum.mode & DVF_MASS_MODE_VOLUME && volume > 0) {
    mass->volume = volume;
    mass->valid |= DVF_MASS_VOLUME;
  }
  if (accum.mode & DVF_MASS_MODE_CENTRE && volume > 0) {
    for (int i = 0; i < 3; i++) {
      mass->centre[i] = accum.centre[i] + accum.moment[i] / (4 * volume);
    }
    mass->valid |= DVF_MASS_CENTRE;
    dpgMonitor(dvfModule, DVF_MONITOR_MASS, "C of M   = %g %g %g\n", mass->centre[0],
               mass->centre[1], mass->centre[2]);
  }
  return 0;
}
