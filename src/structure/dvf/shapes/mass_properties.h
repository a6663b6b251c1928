// Inside the library: area, volume and centre of mass from the triangles of a shape.
//
// The triangles are chords of a smooth surface. Where their corners have normals, what the chords
// cut off is added.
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
  DVF_MASS_MODE_NORMALS = 0x8,  // add what the chords cut off
};

// The sums while triangles are added.
struct dvfMassPropsAccum {
  uint32_t mode;     // DVF_MASS_MODE_...
  uint32_t normals;  // 1 while the triangles at hand have them
  double flatArea;
  double areaCorrection;
  double flatVolume;
  double volumeCorrection;
  double centre[3];  // where the volume is measured from
  double moment[3];  // four times the volume times the centre of mass, from `centre`
};

// Fills in what the node's shape doesn't have yet, in the units of the file. Solids count, and for
// the area open surfaces where there is no solid. An open mesh has no volume. 0.
int dvfAssemblyCalcMassProps(dvfFile* file, dvfAssembly* node);

int dvfMassPropsAddLodSet(dvfMassPropsAccum* accum, const dotLodSet* set);  // full detail; 0
void dvfMassPropsAddTriangle(dvfMassPropsAccum* accum, const dotTriangle* triangle);
