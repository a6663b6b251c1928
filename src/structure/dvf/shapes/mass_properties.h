// Inside the library: computes area, volume and centre of mass from the triangles of a shape.
//
// Triangles cut off a part of a smooth, convex surface. Where their corners have normals, this part
// is estimated and added.
#pragma once

#include <cstdint>

struct dotLodSet;
struct dotTriangle;
struct dvfAssembly;
struct dvfFile;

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

// Adds all triangles of the level with full detail to the sums in `accum`, from which area, volume
// and centre of mass are computed. Returns 0.
int dvfMassPropsAddLodSet(dvfMassPropsAccum* accum, const dotLodSet* set);
void dvfMassPropsAddTriangle(dvfMassPropsAccum* accum, const dotTriangle* triangle);
