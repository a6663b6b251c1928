// Names of the layers that a node has in structure files that were read or merged, and whether they
// are hidden.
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
