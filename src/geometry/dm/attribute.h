// Tagged lists of back references. Every vertex of a mesh lists the primitives that use it.
//
// A list is a pointer to its first node, or null when it is empty, and functions take the address
// of this pointer. The newest node comes first. Visit the nodes with one tag:
//
//   for (dmAttribute* r = dmAttributeListGet(&vertex->refs, DOT_REF_TRIANGLE); r;
//        r = dmAttributeListGet(&r->next, DOT_REF_TRIANGLE)) { ... r->value ... }
//
// When the loop's body deletes the record that a node refers to, or makes it refer to another
// vertex, the node leaves the list. So get the next node before that, or start again at the head.
#pragma once

#include <cassert>
#include <cstdint>

// A node of a list. It has only 24 bytes, as millions of them exist. `link` is the address of the
// pointer that leads to this node, so a node can leave a list of any length at once. User addresses
// have at most 47 bits, so they fit into `link`. Never relink nodes by hand, since `link` would
// then be wrong.
struct dmAttribute {
  dmAttribute* next;
  void* value;
  uint64_t tag : 8;
  uint64_t pooled : 1;  // made by dmAttributeAdd; otherwise part of the record in `value`
  uint64_t mark : 1;    // for use by the record in `value`
  uint64_t link : 54;
};

// Adds a new node at the front of the list. `value` is the address of the record to which the node
// refers, and `tag` is a number by which the caller tells its kinds of nodes apart.
dmAttribute* dmAttributeAdd(dmAttribute** list, uint8_t tag, void* value);

// Removes every node that refers to the record `value`, whatever tag the node has.
void dmAttributeRemove(dmAttribute** list, const void* value);

void dmAttributeFree(dmAttribute** list);

// Returns the first node with this tag, a number by which the caller tells its kinds of nodes
// apart. The search begins with `node` itself and follows the list. Returns null when there is
// none.
dmAttribute* dmAttributeGet(dmAttribute* node, uint8_t tag);

// Returns the first node with the tag in the list that begins at `*link`, or null when there is
// none.
inline dmAttribute* dmAttributeListGet(dmAttribute* const* link, uint8_t tag) {
  return dmAttributeGet(*link, tag);
}

// Put a node into a list and take it out again without allocating memory: the node is a member of
// the record to which `value` points. dmAttributeLink puts it at the front. A node can be in one
// list at a time; dmAttributeUnlink ignores a node that is in none.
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
  assert(*link == node);  // fails if nodes were relinked by hand
  *link = node->next;
  if (node->next) node->next->link = node->link;
  node->next = nullptr;
  node->link = 0;
}
