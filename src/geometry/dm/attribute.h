// Tagged lists: the back references of mesh records. Every vertex lists the primitives that use it.
//
// A list is the address of its first link (null when empty) and runs newest first. Visit one kind:
//
//   for (dmAttribute* r = dmAttributeListGet(&vertex->refs, DOT_REF_TRIANGLE); r;
//        r = dmAttributeListGet(&r->next, DOT_REF_TRIANGLE)) { ... r->value ... }
//
// When the loop's body deletes or re-points the record that a node names, the node leaves the list:
// take the next one before, or start again at the head.
#pragma once

#include <cassert>
#include <cstdint>

// 24 bytes, as millions of them exist. `link` is the address of the pointer that leads to this
// node (user addresses have at most 47 bits): a node that is at hand leaves a list of any length
// at once. So never relink nodes by hand.
struct dmAttribute {
  dmAttribute* next;
  void* value;
  uint64_t tag : 8;
  uint64_t pooled : 1;  // made by dmAttributeAdd; otherwise part of the record in `value`
  uint64_t mark : 1;    // at the disposal of that record
  uint64_t link : 54;
};

// A new node at the front.
dmAttribute* dmAttributeAdd(dmAttribute** list, uint8_t tag, void* value);

// Removes every node with this value, whatever its tag.
void dmAttributeRemove(dmAttribute** list, const void* value);

// Frees the whole list.
void dmAttributeFree(dmAttribute** list);

// The first node with the tag, from the given one on; null when there is none.
dmAttribute* dmAttributeGet(dmAttribute* node, uint8_t tag);

// The first node with the tag behind the link.
inline dmAttribute* dmAttributeListGet(dmAttribute* const* link, uint8_t tag) {
  return dmAttributeGet(*link, tag);
}

// For nodes that are part of the record they name: enter at the front, leave. A node is in one list
// at a time; leaving an unlinked one does nothing.
inline void dmAttributeLink(dmAttribute** list, dmAttribute* node, uint8_t tag, void* value) {
  assert(!node->link);
  node->next = *list;
  node->value = value;
  node->tag = tag;
  node->link = reinterpret_cast<uint64_t>(list);
  if (*list) (*list)->link = reinterpret_cast<uint64_t>(&node->next);
  *list = node;
}

inline void dmAttributeUnlink(dmAttribute* node) {
  if (!node->link) return;
  auto* link = reinterpret_cast<dmAttribute**>(static_cast<uint64_t>(node->link));
  assert(*link == node);  // else somebody has relinked it by hand
  *link = node->next;
  if (node->next) node->next->link = node->link;
  node->next = nullptr;
  node->link = 0;
}
