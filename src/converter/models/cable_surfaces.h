// Converts the surfaces of a cable or cable segment. The host supplies them as triangles.
#pragma once

#include "host/interface/zem.h"

struct dappAppearance;
struct dtarnFile;

// Adds the surfaces of a cable to the current structure node, as one face. Surfaces without a
// colour of their own get `appearance`, which may be null. A colour that an assembly gives to the
// whole component takes precedence. Returns false after it has reported an error.
bool dtarnFileConvertCableSurfaces(dtarnFile* job, const ZemFeature* cable,
                                   dappAppearance* appearance);
