// The feature tree of a node: an entry for each feature of its model, below the group or the leader
// of the pattern that it belongs to.
#pragma once

#include "host/interface/zem.h"

struct dtarnFile;
struct dtarnModel;
struct dvfFeature;

// Files the running feature, which has its name and id string from dtarnFileSetLayerAttribute.
void dtarnFileAddFeature(dtarnFile* job, const ZemFeature* feature, int featureType);

// By its id string, "F12_F34"; null when it isn't there.
dvfFeature* dtarnModelFindFeature(dtarnModel* model, const char* id);
