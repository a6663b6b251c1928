// Layers of a model, and the detail options that shape its annotations.
#pragma once

#include <cstdint>

struct dtarnFile;

// The key of an item in a layer's table.
inline uint64_t dtarnLayerKey(int32_t type, int32_t id) {
  return (static_cast<uint32_t>(type) << 24) ^ (static_cast<uint32_t>(id) & 0xFFFFFF);
}

void dtarnModelGetDetailOptions(dtarnFile* job);
