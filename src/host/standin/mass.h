// Materials, and what models weigh.
#pragma once

#include <optional>

#include "host/standin/parameters.h"

namespace host {

// Returns a parameter that gives a mass property, such as "ZEM_MP_MASS". Every model has these
// parameters, but the plug-in doesn't get them when it asks for all parameters of the model.
std::optional<Parameter> massParameter(Model* model, const std::string& name);

}  // namespace host
