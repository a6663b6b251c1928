#include "structure/dvf/state_object.h"

#include "foundation/dpg/memory.h"
#include "foundation/dpg/pool.h"
#include "structure/dvf/list.h"
#include "structure/dvf/state_node.h"

dvfStateObject* dvfStateObjectCreate() { return dpgPoolNew<dvfStateObject>(); }

void dvfStateObjectSetName(dvfStateObject* object, const char* name) {
  char* copy = dpgStrdup(name);
  free(object->name);
  object->name = copy;
}

void dvfStateObjectSetValue(dvfStateObject* object, const char* value) {
  char* copy = dpgStrdup(value);
  free(object->value);
  object->value = copy;
}

void dvfStateObjectUnlink(dvfStateObject* object) {
  if (object->owner) dvfListRemove(&object->owner->objects, object);
  object->owner = nullptr;
}

void dvfStateObjectDelete(dvfStateObject* object) {
  if (!object) return;
  dvfStateObjectUnlink(object);
  free(object->name);
  free(object->value);
  dpgPoolDelete(object);
}
