// Datums of a feature: planes, points, axes, coordinate systems and curves that are no part of a solid.
#pragma once

#include "host/interface/zem.h"

struct dtarnFile;

// Those that the recipe asks for, of a feature that is the running one. -1 when a visit fails, which is
// reported.
int dtarnFileConvertDatums(dtarnFile* job, const ZemFeature* feature, int featureType);
