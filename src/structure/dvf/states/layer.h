// Which layers a component shows in an author state (a saved presentation of the model).
#pragma once

#include <cstdint>

struct dvfStateNode;

enum dvfLayerSetting : uint8_t {
  DVF_LAYER_UNSET = 0,
  DVF_LAYER_OFF = 1,
  DVF_LAYER_ON = 2,
};

struct dvfLayer {
  dvfLayer* next;
  dvfLayer* previous;
  dvfStateNode* owner;
  char* name;
  uint8_t self;  // each of these four is a DVF_LAYER_...
  uint8_t selfForce;
  uint8_t child;
  uint8_t childForce;
};

dvfLayer* dvfLayerCreate();
void dvfLayerDelete(dvfLayer* layer);
void dvfLayerDetach(dvfLayer* layer);
void dvfLayerSetName(dvfLayer* layer, const char* name);
void dvfAssemblyAddLayer(dvfStateNode* node, dvfLayer* layer);
