// Datums: what the files say of planes, axes, points, coordinate systems and curves that are no part
// of a solid.
//
// Each is an item of its own type, as the host's functions know it, and of type ZEM_ITEM_DATUM, as
// the files refer to it. On layers the types are different again.
#pragma once

#include "host/standin/serve.h"

namespace host {

struct Datum {
  int type;  // ZEM_ITEM_SURFACE, _AXIS, _POINT, _CSYS or _CURVE
  int id;
  int feature;                     // id
  Matrix placement = identity();   // x, y, z axis and origin of a coordinate system
  std::array<Point, 2> ends = {};  // of an axis; the first one is a point
  bool isBoxed = false;            // tolerances refer to it
  int dimension = 0;               // that it belongs to; 0 none
  int tag = 0;                     // that is on it
};

// Null when there is none.
const Datum* findDatum(Model* model, int id);

// The type by which layers know it.
int layerTypeOf(const Datum& datum);

}  // namespace host
