// Converts the datums of a feature: planes, points, axes, coordinate systems and curves that don't
// belong to a solid.
#pragma once

#include "host/interface/zem.h"

struct dtarnFile;

// Converts the datums of a feature, such as planes and axes, if the recipe asks for them. The
// caller must first pass the feature to dtarnFileSetLayerAttribute, so that the datums get its id
// and layers. Returns false after it has reported an error.
bool dtarnFileConvertDatums(dtarnFile* job, const ZemFeature* feature, int featureType);
