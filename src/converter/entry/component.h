// From a loaded model to the converter that understands it.
#pragma once

#include <cstdint>

#include "host/interface/zem.h"

struct dtarnFile;
struct dtarnModel;
struct dvfAssembly;

// Converts the current model, loading it first when the job has none yet. Called again for every
// sub-model. 1 on success, also when there was nothing left to convert; else 0.
int dtarnFileConvertComponent(dtarnFile* job);

// Tests and stores the feature flags of the current assembly.
uint32_t dtarnAssemblyTestForFeature(dtarnFile* job);

// Loads the design model of a process assembly's component; `data` is the job. 0 to go on.
int dtarnProcessComponentLoad(const ZemModelitem* feature, int status, void* data);

// Looks for the source's model among those in session; 0 also when it isn't there.
int dtarnComponentFindModel(dtarnModel* model);

// Adds a node below `parent` that is an instance of the source's structure node.
void dtarnAssemblyChildAdd(dtarnFile* job, dtarnModel* model, dvfAssembly* parent);
