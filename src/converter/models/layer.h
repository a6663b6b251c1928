// Layers of a model, and the detail options that shape its annotations.
//
// What lies on the current model's layers: dtarnModel::layers, filled by the pass
// dtarnModelConvertLayers. Whether an item is shown: feature.h.
#pragma once

#include <cstdint>

struct dtarnFile;
struct dtarnModel;

// The key of an item in a layer's table.
inline uint64_t dtarnLayerKey(int32_t type, int32_t id) {
  return (static_cast<uint32_t>(type) << 24) ^ (static_cast<uint32_t>(id) & 0xFFFFFF);
}

// Whether a component lies on a hidden layer of the assembly that shows it. The second function also
// makes its layers the current "Layer" attribute.
bool dtarnComponentIsOnHiddenLayer(const dtarnModel* assembly, int32_t featureId);
void dtarnComponentSetLayers(dtarnFile* job, int32_t featureId);

// The structure file knows which layers are hidden. A component's own are forgotten with it.
void dtarnModelForgetLayers(dtarnFile* job, const dtarnModel* component);

void dtarnModelGetDetailOptions(dtarnFile* job);
