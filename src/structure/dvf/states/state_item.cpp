#include "structure/dvf/states/state_item.h"

#include "foundation/dpg/memory.h"
#include "foundation/dpg/pool.h"
#include "structure/dvf/assembly/assembly.h"
#include "structure/dvf/assembly/assembly_details.h"
#include "structure/dvf/chain.h"
#include "structure/dvf/states/state.h"

dvfStateItem* dvfStateItemCreate() { return dpgPoolNew<dvfStateItem>(); }

void dvfStateItemDelete(dvfStateItem* item) {
  if (!item) return;
  dvfStateItemDetach(item);
  dvfStateGroupDelete(item->group);
  free(item->fileName);
  free(item->name);
  free(item->label);
  dpgPoolDelete(item);
}

void dvfStateItemDetach(dvfStateItem* item) {
  dvfChainLeave(item, &dvfAssemblyDetails::stateItems);
}

void dvfStateItemSetName(dvfStateItem* item, const char* name) {
  dpgReplaceText(&item->name, name);
}

void dvfStateItemSetLabel(dvfStateItem* item, const char* label) {
  dpgReplaceText(&item->label, label);
}

void dvfStateItemSetFileName(dvfStateItem* item, const char* fileName) {
  dpgReplaceText(&item->fileName, fileName);
}

void dvfStateAddItem(dvfAssembly* node, dvfStateItem* item) {
  dvfStateItemDetach(item);
  dvfChainJoin(node, &dvfAssemblyDetailsMake(node)->stateItems, item);
}

dvfStateGroup* dvfStateGroupCreate() { return dpgPoolNew<dvfStateGroup>(); }

void dvfStateGroupDelete(dvfStateGroup* group) {
  if (!group) return;
  while (group->states) dvfStateDelete(group->states);
  free(group->name);
  dpgPoolDelete(group);
}

void dvfStateGroupSetName(dvfStateGroup* group, const char* name) {
  dpgReplaceText(&group->name, name);
}

void dvfStateListAppend(dvfStateGroup* group, dvfState* state) {
  dvfStateDetach(state);
  dvfChainAppend(&group->states, state);
  state->group = group;
}
