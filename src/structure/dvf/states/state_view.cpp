/*
 * Manages the view records of an entry, which are chained in its details. A view leaves its old
 * list before it is freed or joins another.
 */
#include "structure/dvf/states/state_view.h"

#include "foundation/dpg/memory.h"
#include "foundation/dpg/pool.h"
#include "structure/dvf/chain.h"
#include "structure/dvf/states/state_node.h"

dvfStateView* dvfStateViewCreate() { return dpgPoolNew<dvfStateView>(); }

void dvfStateViewDelete(dvfStateView* view) {
  if (!view) return;
  dvfStateViewDetach(view);
  free(view->id);
  free(view->name);
  dpgPoolDelete(view);
}

void dvfStateViewDetach(dvfStateView* view) { dvfChainLeave(view, &dvfStateNodeDetails::views); }

void dvfStateViewSetId(dvfStateView* view, const char* id) { dpgReplaceText(&view->id, id); }

void dvfStateViewSetName(dvfStateView* view, const char* name) {
  dpgReplaceText(&view->name, name);
}

void dvfStateNodeAddView(dvfStateNode* node, dvfStateView* view) {
  dvfStateViewDetach(view);
  // Makes the details if the entry has none yet, as the list head is stored there.
  dvfChainJoin(node, &dvfStateNodeDetailsMake(node)->views, view);
}
