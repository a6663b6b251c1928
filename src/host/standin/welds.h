// Welds with a solid of their own.
#pragma once

#include "host/standin/model.h"

namespace host {

// Null for a weld without one, and for any other feature.
Model* weldSolidOf(Model* model, int feature);

}  // namespace host
