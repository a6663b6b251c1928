// Units of measure: the length units of models, and the units of single values, such as "kg/mm^3".
#pragma once

#include <string>

#include "host/interface/zem.h"
#include "host/standin/geometry/matrix.h"

namespace host {

struct Model;

// Returns the unit with this name, which may be an expression such as "kg/mm^3". Any text is
// accepted, but only the units that models use for lengths, masses, forces and times can be
// converted.
ZemUnit unitCalled(const std::string& name);

// A unit of length: its name, such as "mm", and its size in metres.
struct LengthUnit {
  std::string name;
  double metres;
};
LengthUnit lengthUnitOf(Model* model);
void setLengthUnit(Model* model, const std::string& name);
// Returns how many length units of the model `outer` one length unit of `inner` is: 25.4 when
// `inner` uses inches and `outer` millimetres.
double unitIn(Model* outer, Model* inner);
// Returns the matrix that converts points of the model `inner` to those of `outer`, each in the
// units of its model. `placement` says where `inner` is placed in `outer`.
Matrix withUnits(const Matrix& placement, Model* inner, Model* outer);

}  // namespace host
