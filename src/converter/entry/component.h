// Loads the model of a job if necessary, and passes it to the converter for its type.
#pragma once

#include <cstdint>

#include "host/interface/zem.h"

struct dtarnFile;
struct dtarnModel;
struct dvfAssembly;

// Converts the current model and loads it first if necessary. Called again for every component.
// Returns 1 on success, also if there was nothing left to convert, and 0 on failure.
int dtarnFileConvertComponent(dtarnFile* job);

// Examines the features of the current assembly. Stores the result in `dtarnModel::featureFlags`
// and returns it.
uint32_t dtarnAssemblyTestForFeature(dtarnFile* job);

// Visit action that loads the design model of a process assembly's component; `data` is the job.
// Returns 0 if the visit is to go on.
int dtarnProcessComponentLoad(const ZemModelitem* feature, int status, void* data);

// Looks for the model in the host's session and stores it in the record if it is there. Always
// returns 0.
int dtarnComponentFindModel(dtarnModel* model);

// Adds a node below `parent` that is an instance of the model's structure node.
void dtarnAssemblyChildAdd(dtarnFile* job, dtarnModel* model, dvfAssembly* parent);
