// Objects that a program may put into the runtime: to trace what travels, and to store objects.
// None is there at the start, and the runtime owns none of them.
#pragma once

#include "objects/xobject.h"

class ndtracer {
 public:
  virtual ~ndtracer() = default;
  [[gnu::format(printf, 3, 4)]] virtual void trace(int level, const char* format, ...) = 0;
  virtual void dumpObject(int level, xobject* object) = 0;
};

enum { ND_TRACE_LINE = 2, ND_TRACE_OBJECT = 3 };  // levels

class ndstore {
 public:
  struct Found {
    xobject* object;
    bool owned;  // a reference comes with it
  };
  virtual ~ndstore() = default;
  virtual Found get(void* key) = 0;
  virtual bool put(void* sink, xobject* object) = 0;
};

ndstore* ndGetPrimaryStore();
void ndSetPrimaryStore(ndstore* store);
ndstore* ndGetSecondaryStore();
void ndSetSecondaryStore(ndstore* store);
ndtracer* ndGetTracer();  // of buffers
void ndSetTracer(ndtracer* tracer);
ndtracer* ndGetPropTracer();  // of receivers
void ndSetPropTracer(ndtracer* tracer);
void* ndGetSpareHook();  // read by nobody
void ndSetSpareHook(void* hook);

// A name for a line of the trace.
inline const char* ndTraceName(const char* name) { return name ? name : "<null>"; }
