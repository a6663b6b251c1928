// Inside this room: how the entry of a component is found among its siblings.
//
// Few siblings are looked through one by one. From kIndexedSiblings on, the first search that comes
// so far makes an index of them, which whoever changes the siblings keeps right.
#pragma once

#include "structure/dvf/states/state_node.h"

constexpr int kIndexedSiblings = 16;

// A component's id, or that of no component.
struct dvfStateNodeKey {
  dvfStateIdKind kind = DVF_STATE_ID_NONE;
  int32_t number = 0;
  const char* text = nullptr;  // lives as long as the name or node that it was made from

  dvfStateNodeKey() = default;
  explicit dvfStateNodeKey(int32_t id) : kind(DVF_STATE_ID_NUMBER), number(id) {}
  explicit dvfStateNodeKey(const char* name);
  explicit dvfStateNodeKey(const dvfStateNode* node);
  bool operator==(const dvfStateNodeKey& other) const;
};

dvfStateNode* dvfStateNodeListFind(dvfStateNodeList* list, const dvfStateNodeKey& key);

// After the node joined the siblings or its id or label changed, and before either happens or it
// leaves them.
void dvfStateNodeListEnter(const dvfStateNodeList* list, dvfStateNode* node);
void dvfStateNodeListForget(const dvfStateNodeList* list, dvfStateNode* node);

void dvfStateNodeListDropIndex(dvfStateNodeList* list);
