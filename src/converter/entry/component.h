// Loads the model of a job if necessary, and passes it to the converter for its type.
#pragma once

#include <cstdint>
#include <string>
#include <vector>

#include "host/interface/zem.h"

struct dtarnFile;
struct dtarnModel;
struct dvfAssembly;

// Returns whether a feature of this type (ZEM_FEAT_...) is a component of an assembly.
inline bool dtarnFeatureIsComponent(int type) {
  return type == ZEM_FEAT_COMPONENT || type == ZEM_FEAT_COMPONENT_2;
}
bool dtarnIsComponent(const ZemModelitem* feature);  // false if the host can't tell the type

// Returns the active components of an assembly. `isBare` tells that it was loaded without them
// (dtarnAssemblyRetrieveBare), so the host calls them suppressed.
std::vector<ZemFeature> dtarnComponentsOf(ZemMdl assembly, bool isBare);

// Returns the name of the model that a component shows, such as "BOLT.PRT", even if the host hasn't
// loaded that model. Returns "" if the host can't tell.
std::string dtarnComponentModelNameGet(const ZemFeature& component);

// Converts the job's current model, and loads it before if necessary. It is called for the job's
// own model and then for each component. Returns 1 on success, also if there was nothing left to
// convert, and 0 on failure.
int dtarnFileConvertComponent(dtarnFile* job);

// Looks for special features in the current assembly, such as harnesses (bundles of cables). Stores
// their flags (DTARN_FEATURE_...) in `dtarnModel::featureFlags` and returns them.
uint32_t dtarnAssemblyTestForFeature(dtarnFile* job);

// Loads the model of a component in a process assembly, which describes the steps in which a
// product is put together, and the components that a sub-assembly lacks. The host calls this for
// each feature of the assembly, with the job as `data`. Returns 0, so that the host continues.
int dtarnProcessComponentLoad(const ZemModelitem* feature, int status, void* data);

// If the host has already loaded the model, stores it in `model->model`. Always returns 0.
int dtarnComponentFindModel(dtarnModel* model);

// Adds a structure node below `parent` that shows the same model as the node of `model`.
void dtarnAssemblyChildAdd(dtarnFile* job, dtarnModel* model, dvfAssembly* parent);
