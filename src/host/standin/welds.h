// Welds whose shape is a solid, which is stored in a model file of its own.
#pragma once

#include "host/standin/model.h"

namespace host {

// Returns the model that has the shape of a weld, a seam that joins parts. `feature` is the id of
// the weld. Returns null for a weld without a shape and for any other feature.
Model* weldSolidOf(Model* model, int feature);

}  // namespace host
