// Inside this folder: finds the entry of a component among its siblings.
//
// Few siblings are searched one by one. The first search that passes kIndexedSiblings of them makes
// an index. Code that changes the siblings afterwards must update it.
#pragma once

#include "structure/dvf/states/state_node.h"

constexpr int kIndexedSiblings = 16;

// The id of a component, or that of the root entry, which has none.
struct dvfStateNodeKey {
  dvfStateIdKind kind = DVF_STATE_ID_NONE;
  int32_t number = 0;
  const char* text = nullptr;  // valid as long as the name or node that it was made from

  dvfStateNodeKey() = default;
  explicit dvfStateNodeKey(int32_t id) : kind(DVF_STATE_ID_NUMBER), number(id) {}
  explicit dvfStateNodeKey(const char* name);
  explicit dvfStateNodeKey(const dvfStateNode* node);
  bool operator==(const dvfStateNodeKey& other) const;
};

dvfStateNode* dvfStateNodeListFind(dvfStateNodeList* list, const dvfStateNodeKey& key);

// Call dvfStateNodeListEnter after a node has joined its siblings or got a new id or label. Call
// dvfStateNodeListForget before such a change, and before the node leaves.
void dvfStateNodeListEnter(const dvfStateNodeList* list, dvfStateNode* node);
void dvfStateNodeListForget(const dvfStateNodeList* list, dvfStateNode* node);

void dvfStateNodeListDropIndex(dvfStateNodeList* list);
