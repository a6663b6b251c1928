// Inside this folder: finds the entry of a component among its siblings.
//
// Few siblings are searched one by one. The first search that passes kIndexedSiblings of them makes
// an index. Code that changes the siblings afterwards must update it.
#pragma once

#include "structure/dvf/states/state_node.h"

constexpr int kIndexedSiblings = 16;

// Key by which an entry of an author state (a saved presentation of the model) is found: the id of
// its component, a number or a text. The state's root entry has no id (DVF_STATE_ID_NONE).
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

// These functions update the index by which the entries of an author state (a saved presentation of
// the model) are found. Call dvfStateNodeListForget before an entry is removed or gets another id
// or label. Call dvfStateNodeListEnter after it was added or has its new id or label.
void dvfStateNodeListEnter(const dvfStateNodeList* list, dvfStateNode* node);
void dvfStateNodeListForget(const dvfStateNodeList* list, dvfStateNode* node);

void dvfStateNodeListDropIndex(dvfStateNodeList* list);
