// The surfaces of a cable or a segment, which the host gives as triangles.
#pragma once

#include "host/interface/zem.h"

struct dappAppearance;
struct dtarnFile;

// Adds them to the current node, as one face. `appearance` is for surfaces without a colour of their
// own; null for none. False (reported) when the host fails.
bool dtarnFileConvertCableSurfaces(dtarnFile* job, const ZemFeature* cable,
                                   dappAppearance* appearance);
