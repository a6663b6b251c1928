// Reads the layers of a model, and the detail options that determine how its annotations look.
//
// The pass dtarnModelConvertLayers stores the layers in dtarnModel::layers. The functions in
// feature.h use them to decide whether an item is shown.
#pragma once

#include <cstdint>

struct dtarnFile;
struct dtarnModel;

// Each layer has a hash table of the items that lie on it. Returns the key of an item in this
// table.
inline uint64_t dtarnLayerKey(int32_t type, int32_t id) {
  return (static_cast<uint32_t>(type) << 24) ^ (static_cast<uint32_t>(id) & 0xFFFFFF);
}

// Returns whether a component lies on a hidden layer of `assembly`. `featureId` is the component's
// id in this assembly.
bool dtarnComponentIsOnHiddenLayer(const dtarnModel* assembly, int32_t featureId);
void dtarnComponentSetLayers(dtarnFile* job, int32_t featureId);

// The layers of a component can change the structure file's list of hidden layers. Restores the
// list as it was before. Call it after the component has been converted.
void dtarnModelForgetLayers(dtarnFile* job, const dtarnModel* component);

void dtarnModelGetDetailOptions(dtarnFile* job);
