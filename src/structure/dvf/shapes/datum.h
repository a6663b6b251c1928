// The datums of a shape: points, axes and coordinate systems that serve as references in the
// construction of the model.
//
// Fill the attributes of a new record and add it to a node (shape_add.h), which then owns it.
#pragma once

#include <cstdint>

#include "foundation/dpg/attributes.h"

struct dappAppearance;
struct dglEdgeLineStyle;
struct dvfContainer;

enum dvfDatumFlag : uint32_t {
  // The vectors of the datum are as long as the datum shall be drawn. Without this flag they are
  // only directions.
  DVF_DATUM_HAS_LENGTH = 0x1,
  DVF_DATUM_CONVERTED = 0x10000000,  // already in the units and axes of the file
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

// Creates a datum axis through `point`. If `hasLength` is true, it ends at `point` + `direction`,
// else `direction` says only where it points.
dvfDatumAxis* dvfDatumAxisCreate(const double point[3], const double direction[3], bool hasLength);

// Creates a datum coordinate system. If `axisZ` is null, it becomes the normal of `axisX` and
// `axisY`, with the length of `axisX`. If `hasLength` is false, the axes are only directions.
dvfDatumCsys* dvfDatumCsysCreate(const double origin[3], const double axisX[3],
                                 const double axisY[3], const double axisZ[3], bool hasLength);

// These functions return a copy that has neither an appearance nor a line style. `transform` places
// the copy and may be null.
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
