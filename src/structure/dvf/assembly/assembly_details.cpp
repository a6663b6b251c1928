/*
 * Gives access to the optional data of a product node: reading falls back to one shared empty
 * record, and the first write allocates the node's own.
 */
#include "structure/dvf/assembly/assembly_details.h"

#include "foundation/dpg/memory.h"
#include "structure/dvf/assembly/assembly.h"
#include "structure/dvf/assembly/layer_group.h"

const dvfAssemblyDetails& dvfAssemblyDetailsGet(const dvfAssembly* node) {
  static const dvfAssemblyDetails none = {};
  return node->details ? *node->details : none;
}

dvfAssemblyDetails* dvfAssemblyDetailsMake(dvfAssembly* node) {
  if (!node->details) node->details = new dvfAssemblyDetails();
  return node->details;
}

dvfAssembly* dvfAssemblyFirstComponent(const dvfAssembly* node) {
  return node->firstChild || !node->instanceOf ? node->firstChild : node->instanceOf->firstChild;
}

void dvfLayerGroupsFree(dvfLayerGroup* first) {
  while (first) {
    dvfLayerGroup* next = first->next;
    // Each layer is unhooked before it is freed, so the list head never points to freed memory.
    while (dvfLayerInfo* layer = first->layers) {
      first->layers = layer->next;
      free(layer->name);
      free(layer);
    }
    free(first->name);
    free(first);
    first = next;
  }
}
