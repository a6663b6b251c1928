// Objects that a program may set in the runtime: tracers that show what is transferred, and stores
// for objects. None is set at the start, and the runtime owns none of them.
#pragma once

#include "objects/xobject.h"

class ndtracer {
 public:
  virtual ~ndtracer() = default;
  [[gnu::format(printf, 3, 4)]] virtual void trace(int level, const char* format, ...) = 0;
  virtual void dumpObject(int level, xobject* object) = 0;
};

enum { ND_TRACE_LINE = 2, ND_TRACE_OBJECT = 3 };  // trace levels

class ndstore {
 public:
  struct Found {
    xobject* object;
    bool owned;  // the caller gets a reference
  };
  virtual ~ndstore() = default;
  virtual Found get(void* key) = 0;
  virtual bool put(void* sink, xobject* object) = 0;
};

ndstore* ndGetPrimaryStore();
void ndSetPrimaryStore(ndstore* store);
ndstore* ndGetSecondaryStore();
void ndSetSecondaryStore(ndstore* store);
ndtracer* ndGetTracer();  // for buffers
void ndSetTracer(ndtracer* tracer);
ndtracer* ndGetPropTracer();  // for receivers
void ndSetPropTracer(ndtracer* tracer);
void* ndGetSpareHook();  // the runtime doesn't use it
void ndSetSpareHook(void* hook);

// Returns `name`, or "<null>" when it is null, so that it can be printed.
inline const char* ndTraceName(const char* name) { return name ? name : "<null>"; }
