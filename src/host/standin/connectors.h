// Parameters of connectors and cables, some of which are tables.
#pragma once

#include <memory>
#include <vector>

#include "host/interface/zem.h"
#include "host/standin/json.h"

namespace host {

using ConnectorParameters = std::shared_ptr<const std::vector<ZemConnectorParameter>>;

// Makes a parameter of each member of an object. A member that is an object becomes a table; a list
// becomes several tables of the same name.
ConnectorParameters readConnectorParameters(JsonObject json);

}  // namespace host
