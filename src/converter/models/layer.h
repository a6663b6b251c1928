// Reads the layers of a model, and the detail options that determine how its annotations look.
//
// The pass dtarnModelConvertLayers stores the layers in dtarnModel::layers. The functions in
// feature.h use them to decide whether an item is shown.
#pragma once

#include <cstdint>
#include <span>

struct dtarnFile;
struct dtarnModel;

// Returns the layers on which an item of the model lies, as indices in `dtarnModel::layers` in
// ascending order.
std::span<const uint32_t> dtarnLayersOf(const dtarnModel* model, int32_t type, int32_t id);
// Notes that an item lies on the last one of `dtarnModel::layers`.
void dtarnModelPutOnLayer(dtarnModel* model, int32_t type, int32_t id);

// Returns whether a component lies on a hidden layer of `assembly`. `featureId` is the component's
// id in this assembly.
bool dtarnComponentIsOnHiddenLayer(const dtarnModel* assembly, int32_t featureId);
void dtarnComponentSetLayers(dtarnFile* job, int32_t featureId);

// The layers of a component can change the structure file's list of hidden layers. Restores the
// list as it was before. Call it after the component has been converted.
void dtarnModelForgetLayers(dtarnFile* job, const dtarnModel* component);

void dtarnModelGetDetailOptions(dtarnFile* job);
