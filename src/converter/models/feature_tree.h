// The feature tree of a structure node. It has an entry for each feature of the model. If the
// feature belongs to a group or to a pattern (a repeated feature), its entry lies below that of the
// group or of the pattern's first feature.
#pragma once

#include "host/interface/zem.h"

struct dtarnFile;
struct dtarnModel;
struct dvfFeature;

// Adds a feature to the tree. dtarnFileSetLayerAttribute must have been called for this feature
// before, because it sets the name and the id that are used here.
void dtarnFileAddFeature(dtarnFile* job, const ZemFeature* feature, int featureType);

// Finds a feature in the model's feature tree by its id in the output, such as "F12_F34". Returns
// null if there is none.
dvfFeature* dtarnModelFindFeature(dtarnModel* model, const char* id);
