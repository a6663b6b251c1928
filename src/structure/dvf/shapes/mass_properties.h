// Inside the library: computes area, volume and centre of mass from the triangles of a shape.
//
// Triangles cut off a part of a smooth, convex surface. Where their corners have normals, this part
// is estimated and added.
#pragma once

#include <cstdint>
#include <vector>

struct dotLodSet;
struct dotTriangle;
struct dvfAssembly;
struct dvfFile;
struct dvfMassProperties;
struct dvfShape;

enum dvfMassMode : uint32_t {
  DVF_MASS_MODE_AREA = 0x1,
  DVF_MASS_MODE_VOLUME = 0x2,
  DVF_MASS_MODE_CENTRE = 0x4,
  DVF_MASS_MODE_NORMALS = 0x8,  // adds the part that triangles cut off
};

// Sums over all triangles that were added so far. Area, volume and centre of mass are computed from
// them.
struct dvfMassPropsAccum {
  uint32_t mode;     // DVF_MASS_MODE_...
  uint32_t normals;  // 1 if the current triangles have normals
  double flatArea;
  double areaCorrection;
  double flatVolume;
  double volumeCorrection;
  double centre[3];  // point from which the volume is measured
  double moment[3];  // four times the volume times the centre of mass, from `centre`
};

// Computes the mass properties that the node's shape doesn't have yet, such as area, volume and
// centre of mass, in the units of the file. Only solids count. If there is none, only the area of
// open surfaces is computed, since they have no volume. Returns 0.
int dvfAssemblyCalcMassProps(dvfFile* file, dvfAssembly* node);

// One of several shapes that become a single one.
struct dvfPlacedShape {
  const dvfShape* shape;
  const double* placement;  // 16 numbers
};

// Returns the mass properties of a shape that consists of all these: the sum of the masses with its
// centre, and the material and density if all have the same. If a value is unknown for one of them,
// it stays unknown. Area, volume and inertia are only taken over from a single shape that isn't
// moved. Otherwise dvfAssemblyCalcMassProps measures area and volume.
dvfMassProperties dvfMassPropertiesSumUp(const std::vector<dvfPlacedShape>& shapes);

// Adds all triangles of the level with full detail to the sums in `accum`, from which area, volume
// and centre of mass are computed. Returns 0.
int dvfMassPropsAddLodSet(dvfMassPropsAccum* accum, const dotLodSet* set);
void dvfMassPropsAddTriangle(dvfMassPropsAccum* accum, const dotTriangle* triangle);
