#include "structure/dvf/states/layer.h"

#include "foundation/dpg/memory.h"
#include "foundation/dpg/pool.h"
#include "structure/dvf/chain.h"
#include "structure/dvf/states/state_node.h"

dvfLayer* dvfLayerCreate() { return dpgPoolNew<dvfLayer>(); }

void dvfLayerDelete(dvfLayer* layer) {
  if (!layer) return;
  dvfLayerDetach(layer);
  free(layer->name);
  dpgPoolDelete(layer);
}

void dvfLayerDetach(dvfLayer* layer) { dvfChainLeave(layer, &dvfStateNodeDetails::layers); }

void dvfLayerSetName(dvfLayer* layer, const char* name) { dpgReplaceText(&layer->name, name); }

void dvfAssemblyAddLayer(dvfStateNode* node, dvfLayer* layer) {
  dvfLayerDetach(layer);
  dvfChainJoin(node, &dvfStateNodeDetailsMake(node)->layers, layer);
}
