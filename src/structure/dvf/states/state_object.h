// Whether an author state (a saved presentation of the model) shows a single object of a component,
// such as a datum or a feature.
#pragma once

#include <cstdint>

struct dvfStateNode;

enum dvfStateObjectFlag : uint8_t { DVF_STATE_OBJECT_SET = 0x1, DVF_STATE_OBJECT_VISIBLE = 0x2 };

struct dvfStateObject {
  dvfStateObject* next;
  dvfStateObject* previous;
  dvfStateNode* owner;
  char* name;     // the object's id: "D12"
  char* value;    // the object's name
  uint8_t flags;  // DVF_STATE_OBJECT_...
};

dvfStateObject* dvfStateObjectCreate();
void dvfStateObjectDelete(dvfStateObject* object);
void dvfStateObjectUnlink(dvfStateObject* object);
void dvfStateObjectSetName(dvfStateObject* object, const char* name);
void dvfStateObjectSetValue(dvfStateObject* object, const char* value);
void dvfStateNodeAddObject(dvfStateNode* node, dvfStateObject* object);
