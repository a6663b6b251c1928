// Layers, which are named sets of items that can be shown or hidden together.
#ifndef ZEM_LAYERS_H
#define ZEM_LAYERS_H

#include "host/interface/common.h"

using ZemLayer = ZemModelitem;

enum ZemLayerStatus : int {
  ZEM_LAYER_SHOWN = 1,
  ZEM_LAYER_ISOLATED = 2,  // shown; items that are on no isolated layer are hidden
  ZEM_LAYER_HIDDEN = 3,    // any higher status means hidden, too
};

struct ZemLayerItem {
  int32_t type;
  int32_t id;
  int32_t hasPath;  // 1: the union holds `path`; 0: `owner`
  union {
    ZemMdl owner;
    ZemAsmcomppath path;
  };
};

static_assert(sizeof(ZemLayerItem) == 128 && offsetof(ZemLayerItem, owner) == 16);

#endif
#ifdef ZEM_FUNCTION

ZEM_FUNCTION(ZemMdlLayerVisit, (ZemMdl, model), (ZemItemAction, action), (ZemItemFilter, filter),
             (void*, data))
ZEM_FUNCTION(ZemLayerItemsPopulate, (const ZemLayer*, layer), (ZemLayerItem**, items),
             (int*, count))
ZEM_FUNCTION(ZemLayeritemarrayFree, (ZemLayerItem**, items))
ZEM_FUNCTION(ZemLayerDisplaystatusGet, (const ZemLayer*, layer), (int*, status))
ZEM_FUNCTION(ZemLayerItemInit, (int, type), (int, id), (ZemMdl, owner), (ZemLayerItem*, item))
ZEM_FUNCTION(ZemLayeritemStatusGet, (const ZemLayerItem*, item), (const void*, unused),
             (int*, status))

#endif
