// Names of the host's feature types, as layers have them: "HOLE".
#pragma once

#include <cstdint>

const char* dtarnFeatureTypeName(int32_t type);  // "FEATURE" for one without a name
