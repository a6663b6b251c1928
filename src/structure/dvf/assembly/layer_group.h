// Layers of a node, as structure files that were read or merged bring them along.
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
