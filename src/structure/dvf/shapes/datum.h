// Datum records of a shape: points, axes and coordinate systems.
//
// Whoever makes one fills its attributes and adds it to a node (shape_add.h), which owns it then.
#pragma once

#include <cstdint>

#include "foundation/dpg/attributes.h"

struct dappAppearance;
struct dglEdgeLineStyle;
struct dvfContainer;

enum dvfDatumFlag : uint32_t {
  DVF_DATUM_HAS_LENGTH = 0x1,        // the vectors are as long as it is, not just directions
  DVF_DATUM_CONVERTED = 0x10000000,  // in units and axes of the file already
};

struct dvfPoint {
  dvfPoint* next;
  dvfPoint* previous;
  dvfContainer* owner;
  double point[3];
  dpgAttrList attributes;
  dappAppearance* appearance;
  uint32_t flags;  // DVF_DATUM_...
};

struct dvfDatumAxis {
  dvfDatumAxis* next;
  dvfDatumAxis* previous;
  dvfContainer* owner;
  double point[3];
  double axis[3];
  dpgAttrList attributes;
  dappAppearance* appearance;
  dglEdgeLineStyle* lineStyle;
  uint32_t flags;
};

struct dvfDatumCsys {
  dvfDatumCsys* next;
  dvfDatumCsys* previous;
  dvfContainer* owner;
  double point[3];
  double axisX[3];
  double axisZ[3];
  dpgAttrList attributes;
  dappAppearance* appearance;
  uint32_t flags;
};

dvfPoint* dvfPointCreate(const double point[3]);

// With `hasLength` the axis ends where `direction` leads to.
dvfDatumAxis* dvfDatumAxisCreate(const double point[3], const double direction[3], bool hasLength);

// `axisZ` may be null when `axisY` is given: their normal then, as long as `axisX`.
dvfDatumCsys* dvfDatumCsysCreate(const double origin[3], const double axisX[3],
                                 const double axisY[3], const double axisZ[3], bool hasLength);

// Copies have neither appearance nor line style. `transform` may be null.
dvfPoint* dvfPointCopy(const dvfPoint* point, const double transform[16]);
dvfDatumAxis* dvfDatumAxisCopy(const dvfDatumAxis* axis, const double transform[16]);
dvfDatumCsys* dvfDatumCsysCopy(const dvfDatumCsys* csys, const double transform[16]);

void dvfPointDetach(dvfPoint* point);
void dvfDatumAxisDetach(dvfDatumAxis* axis);
void dvfDatumCsysDetach(dvfDatumCsys* csys);

void dvfPointDelete(dvfPoint* point);
void dvfDatumAxisDelete(dvfDatumAxis* axis);
void dvfDatumCsysDelete(dvfDatumCsys* csys);

dglEdgeLineStyle* dvfDatumAxisGetStyle(const dvfDatumAxis* axis);
void dvfDatumAxisSetStyle(dvfDatumAxis* axis, dglEdgeLineStyle* style);  // null changes nothing
