// Parameters of connectors and cables, some of which are tables.
#pragma once

#include <memory>
#include <vector>

#include "host/interface/zem.h"
#include "host/standin/json.h"

namespace host {

using ConnectorParameters = std::shared_ptr<const std::vector<ZemConnectorParameter>>;

// Reads the parameters of a connector or a cable from an object of the model file. Each member of
// the object becomes a parameter with the member's name. A member that is an object itself becomes
// a table, and a list becomes several tables of the same name.
ConnectorParameters readConnectorParameters(JsonObject json);

}  // namespace host
