/*
 * Optional operations of both ends answer with failure or null here, so a derived class overrides
 * just those that it supports. The hooks are plain global pointers.
 */
#include "neutral/runtime/ndpropagator.h"

#include "neutral/runtime/ndhooks.h"

// ---- Default operations

bool ndinstbase::writeData(void*, const char*) { return false; }
bool ndinstbase::writeDataSecondary(void*, const char*) { return false; }

xobject* ndpropbase::fetch(void*) { return nullptr; }
xobject* ndpropbase::fetchFromSource(void*) { return nullptr; }
// Enough for the default fetch functions, which give out no reference. A class that returns
// objects from them must override this too, or their references are never given back.
void ndpropbase::release(xobject**) {}
bool ndpropbase::writeData(xobject*, void*) { return false; }
bool ndpropbase::writeDataSecondary(xobject*, void*) { return false; }

// ---- Hooks

namespace {
// A setter leaves the previous object alone, so reset a hook before destroying its object.
ndstore* primaryStore;
ndstore* secondaryStore;
ndtracer* bufferTracer;
ndtracer* propTracer;
void* spareHook;
}  // namespace

ndstore* ndGetPrimaryStore() { return primaryStore; }
void ndSetPrimaryStore(ndstore* store) { primaryStore = store; }
ndstore* ndGetSecondaryStore() { return secondaryStore; }
void ndSetSecondaryStore(ndstore* store) { secondaryStore = store; }
ndtracer* ndGetTracer() { return bufferTracer; }
void ndSetTracer(ndtracer* tracer) { bufferTracer = tracer; }
ndtracer* ndGetPropTracer() { return propTracer; }
void ndSetPropTracer(ndtracer* tracer) { propTracer = tracer; }
void* ndGetSpareHook() { return spareHook; }
void ndSetSpareHook(void* hook) { spareHook = hook; }
