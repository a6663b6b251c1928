// Materials, and what models weigh.
#pragma once

#include <optional>

#include "host/standin/parameters.h"

namespace host {

// "ZEM_MP_MASS" and the other parameters that every model has without showing them in a visit.
std::optional<Parameter> massParameter(Model* model, const std::string& name);

}  // namespace host
