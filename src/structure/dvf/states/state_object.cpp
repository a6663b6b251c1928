/*
 * Manages the records for single objects of a component, which are chained in the details of their
 * owner entry. Deleting or adding a record unlinks it first, so it is in one list at most.
 */
#include "structure/dvf/states/state_object.h"

#include "foundation/dpg/memory.h"
#include "foundation/dpg/pool.h"
#include "structure/dvf/chain.h"
#include "structure/dvf/states/state_node.h"

dvfStateObject* dvfStateObjectCreate() { return dpgPoolNew<dvfStateObject>(); }

void dvfStateObjectDelete(dvfStateObject* object) {
  if (!object) return;
  dvfStateObjectUnlink(object);
  free(object->name);
  free(object->value);
  dpgPoolDelete(object);
}

void dvfStateObjectUnlink(dvfStateObject* object) {
  dvfChainLeave(object, &dvfStateNodeDetails::objects);
}

void dvfStateObjectSetName(dvfStateObject* object, const char* name) {
  dpgReplaceText(&object->name, name);
}

void dvfStateObjectSetValue(dvfStateObject* object, const char* value) {
  dpgReplaceText(&object->value, value);
}

void dvfStateNodeAddObject(dvfStateNode* node, dvfStateObject* object) {
  // Must come before the join, which gives the record new links; the old list would otherwise
  // still lead to it.
  dvfStateObjectUnlink(object);
  dvfChainJoin(node, &dvfStateNodeDetailsMake(node)->objects, object);
}
