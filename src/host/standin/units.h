// Units that values have besides those of the model itself.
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
// Returns the size of a length unit of `inner` in length units of `outer`.
double unitIn(Model* outer, Model* inner);
// Returns the matrix from points in `inner`, in its units, to points in `outer`, in the units of
// that.
Matrix withUnits(const Matrix& placement, Model* inner, Model* outer);

}  // namespace host
