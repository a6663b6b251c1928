// Welds with a solid of their own.
#pragma once

#include "host/standin/model.h"

namespace host {

// Returns the solid of a weld. Returns null for a weld without a solid and for any other feature.
Model* weldSolidOf(Model* model, int feature);

}  // namespace host
