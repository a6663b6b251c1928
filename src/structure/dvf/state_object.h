// Visibility of a single object (name and value) in an entry of an author state.
#pragma once

#include <cstdint>

struct dvfStateNode;

struct dvfStateObject {
  dvfStateObject* next;
  dvfStateNode* owner;
  char* name;
  char* value;
  uint8_t flags;
};

dvfStateObject* dvfStateObjectCreate();
void dvfStateObjectSetName(dvfStateObject* object, const char* name);
void dvfStateObjectSetValue(dvfStateObject* object, const char* value);
void dvfStateObjectUnlink(dvfStateObject* object);
void dvfStateObjectDelete(dvfStateObject* object);
