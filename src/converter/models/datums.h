// Converts the datums of a feature: planes, points, axes, coordinate systems and curves that don't
// belong to a solid.
#pragma once

#include "host/interface/zem.h"

struct dtarnFile;

// Converts those datums of a feature that the recipe asks for. The feature must be the running one
// (dtarnFileSetLayerAttribute). Returns false after it has reported an error.
bool dtarnFileConvertDatums(dtarnFile* job, const ZemFeature* feature, int featureType);
