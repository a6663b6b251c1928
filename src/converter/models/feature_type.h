// Names of the host's feature types, such as "HOLE". Layers use these names.
#pragma once

#include <cstdint>

const char* dtarnFeatureTypeName(int32_t type);  // "FEATURE" if the type is unknown
