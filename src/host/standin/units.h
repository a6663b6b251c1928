// Units that values have besides those of the model itself.
#pragma once

#include <string>

#include "host/interface/zem.h"
#include "host/standin/geometry/matrix.h"

namespace host {

struct Model;

// "mm" or an expression such as "kg/mm^3", which has no name of its own. Any text is a unit, but
// only those of the models can be converted.
ZemUnit unitCalled(const std::string& name);

// Of a model's lengths: "mm", and the metres in it.
struct LengthUnit {
  std::string name;
  double metres;
};
LengthUnit lengthUnitOf(Model* model);
void setLengthUnit(Model* model, const std::string& name);
// How many units of `outer` one of `inner` has.
double unitIn(Model* outer, Model* inner);
// Where `inner` stands in `outer`, for points in the units of each.
Matrix withUnits(const Matrix& placement, Model* inner, Model* outer);

}  // namespace host
