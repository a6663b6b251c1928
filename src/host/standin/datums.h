// Datums: planes, axes, points, coordinate systems and curves of a model that are no part of a
// solid.
//
// Each datum is entered as two items with the same id: one of its own type, such as ZEM_ITEM_AXIS,
// for the functions of the interface, and one of type ZEM_ITEM_DATUM, for references in model
// files. Layers use a third type, which layerTypeOf returns.
#pragma once

#include "host/standin/serve.h"

namespace host {

struct Datum {
  int type;  // ZEM_ITEM_SURFACE, _AXIS, _POINT, _CSYS or _CURVE
  int id;
  int feature;                     // id of the feature that made it
  Matrix placement = identity();   // x, y, z axis and origin of a coordinate system
  std::array<Point, 2> ends = {};  // of an axis; a point uses the first
  bool isBoxed = false;            // whether tolerances refer to it
  int dimension = 0;               // id of the dimension that it belongs to; 0 for none
  int tag = 0;                     // id of its datum tag; 0 for none
};

// Returns the datum with this id, such as a plane or an axis that is no part of a solid. Returns
// null when the model has none.
const Datum* findDatum(Model* model, int id);

// Returns the item type (ZEM_ITEM_...) under which layers list this datum.
int layerTypeOf(const Datum& datum);

}  // namespace host
