/*
 * Allocates nodes from the pool and takes them out of lists again; removal goes through `drop`,
 * which unlinks first and frees only what the pool made.
 */
#include "geometry/dm/attribute.h"

#include "foundation/dpg/pool.h"

static_assert(sizeof(dmAttribute) == 24);

namespace {

void drop(dmAttribute* node) {
  dmAttributeUnlink(node);
  if (node->pooled) dpgPoolDelete(node);
}

}  // namespace

dmAttribute* dmAttributeAdd(dmAttribute** list, uint8_t tag, void* value) {
  dmAttribute* node = dpgPoolNew<dmAttribute>();
  node->pooled = 1;
  dmAttributeLink(list, node, tag, value);
  return node;
}

void dmAttributeRemove(dmAttribute** list, const void* value) {
  for (dmAttribute *node = *list, *next; node; node = next) {
    // `drop` clears node->next and may free the node, so the successor is read first.
    next = node->next;
    if (node->value == value) drop(node);
  }
}

void dmAttributeFree(dmAttribute** list) {
  while (*list) drop(*list);
}

dmAttribute* dmAttributeGet(dmAttribute* node, uint8_t tag) {
  while (node && node->tag != tag) node = node->next;
  return node;
}
