// The feature tree of a structure node. It has an entry for each feature of the model, below the
// entry of the feature's group or of the leader of its pattern.
#pragma once

#include "host/interface/zem.h"

struct dtarnFile;
struct dtarnModel;
struct dvfFeature;

// Adds the running feature to the tree, under the name and id that dtarnFileSetLayerAttribute has
// set.
void dtarnFileAddFeature(dtarnFile* job, const ZemFeature* feature, int featureType);

// Finds an entry by its id string, such as "F12_F34". Returns null if there is none.
dvfFeature* dtarnModelFindFeature(dtarnModel* model, const char* id);
