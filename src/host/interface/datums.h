// Datums are reference geometry, which isn't part of a solid. This header has datum axes, points
// and coordinate systems. Datum planes are surfaces (surfaces.h), datum curves are curves
// (curves.h).
#ifndef ZEM_DATUMS_H
#define ZEM_DATUMS_H

#include "host/interface/common.h"
#include "host/interface/surfaces.h"

using ZemAxis = struct ZemAxisObject*;
using ZemCsys = struct ZemCsysObject*;
using ZemPoint = struct ZemPointObject*;

struct ZemCsysdata {
  ZemPoint3d xAxis, yAxis, zAxis, origin;
};

#endif
#ifdef ZEM_FUNCTION

ZEM_FUNCTION(ZemAxisInit, (ZemMdl, model), (int, id), (ZemAxis*, axis))
// Gives the position of a datum axis, as a line between its two ends.
ZEM_FUNCTION(ZemAxisDataGet, (ZemAxis, axis), (ZemGeomitemdata**, data))
ZEM_FUNCTION(ZemCsysInit, (ZemMdl, model), (int, id), (ZemCsys*, csys))
ZEM_FUNCTION(ZemCsysDataGet, (ZemCsys, csys), (ZemCsysdata*, data))
ZEM_FUNCTION(ZemPointInit, (ZemMdl, model), (int, id), (ZemPoint*, point))
ZEM_FUNCTION(ZemPointCoordGet, (ZemPoint, point), (double*, coordinates))
// A datum is a plane, an axis or the like that is no part of a solid. Tells whether geometric
// tolerances are measured from it, and which dimension it belongs to, if any.
ZEM_FUNCTION(ZemGeomitemIsGtolref, (const ZemModelitem*, datum), (int*, isReference),
             (int*, hasDimension), (ZemModelitem*, dimension))
ZEM_FUNCTION(ZemGeomitemSetdatumtagGet, (const ZemModelitem*, datum), (ZemModelitem*, tag))

#endif
