// Datums of a feature: planes, points, axes, coordinate systems and curves that are no part of a solid.
#pragma once

#include "host/interface/zem.h"

struct dtarnFile;

// Those that the recipe asks for, of a feature that is the running one. False when a visit fails, which
// is reported.
bool dtarnFileConvertDatums(dtarnFile* job, const ZemFeature* feature, int featureType);
