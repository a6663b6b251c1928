// Layers of a node that came with structure files that were read or merged.
#pragma once

#include <cstdint>

struct dvfLayerInfo {
  dvfLayerInfo* next;
  char* name;
  uint8_t hidden;
};

struct dvfLayerGroup {
  dvfLayerGroup* next;
  char* name;
  dvfLayerInfo* layers;
};

void dvfLayerGroupsFree(dvfLayerGroup* first);
