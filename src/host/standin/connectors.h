// Parameters of connectors and cables, some of which are tables.
#pragma once

#include <memory>
#include <vector>

#include "host/interface/zem.h"
#include "host/standin/json.h"

namespace host {

using ConnectorParameters = std::shared_ptr<const std::vector<ZemConnectorParameter>>;

// The members of an object: another object is a table, a list several tables of one name.
ConnectorParameters readConnectorParameters(JsonObject json);

}  // namespace host
