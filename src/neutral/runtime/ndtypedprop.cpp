/*
 * Connects propagators with a program's stores and passes arriving objects on to the typed
 * receiver. The stores are looked up anew at each call, and a fetched object carries a reference
 * that the caller gives back with release.
 */
#include "neutral/runtime/ndtypedprop.h"

#include "neutral/runtime/ndhooks.h"

namespace {

xobject* fetchFrom(ndstore* store, void* key) {
  if (!store) return nullptr;
  const ndstore::Found found = store->get(key);
  // A lent object needs a reference of its own, or release would drop one that isn't the caller's.
  if (!found.owned) xrcattach(found.object);  // else the store's reference becomes the caller's
  return found.object;
}

bool writeTo(ndstore* store, xobject* object, void* sink) {
  return object && store && store->put(sink, object);
}

}  // namespace

xobject* ndxtypedprop::fetch(void* key) { return fetchFrom(ndGetPrimaryStore(), key); }
xobject* ndxtypedprop::fetchFromSource(void* source) {
  return fetchFrom(ndGetSecondaryStore(), source);
}

void ndxtypedprop::release(xobject** object) {
  // The caller's pointer is null before the reference is dropped, so nothing that runs meanwhile
  // finds the object through it.
  if (object) xrcrelease(std::exchange(*object, nullptr));
}

bool ndxtypedprop::writeData(xobject* object, void* sink) {
  return writeTo(ndGetPrimaryStore(), object, sink);
}
bool ndxtypedprop::writeDataSecondary(xobject* object, void* sink) {
  return writeTo(ndGetSecondaryStore(), object, sink);
}

const char* ndxtypedprop::getNdType() { return *ndtype_.c_str() ? ndtype_.c_str() : type_.name(); }

bool ndxtypedprop::propagate(xobject* object, const char* name) {
  ndtracer* tracer = ndGetPropTracer();
  if (tracer) {
    tracer->trace(ND_TRACE_LINE, "ndtype = %s, objname = %s", getNdType(), ndTraceName(name));
    tracer->dumpObject(ND_TRACE_OBJECT, object);
  }
  // False means either a refused object or a receiver that returned false; the trace doesn't tell
  // them apart.
  const bool done = xisobject(object) && propagateTyped(object, name);
  if (tracer) tracer->trace(ND_TRACE_LINE, "status = %d", done);
  return done;
}
