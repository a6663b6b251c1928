// A buffer connects an instantiator, which creates an object of neutral data, with the propagator
// that receives it. The object is created once, at the first call, and released with the buffer; a
// failed attempt isn't repeated.
//
// A buffer owns neither end, so it must not outlive the registry that contains them. The host calls
// the virtual functions by their position in the table, so their order must not change.
#pragma once

#include "neutral/runtime/ndpropagator.h"

class ndbuffer {
 public:
  ndbuffer(ndinstantiator* instantiator, ndpropagator* propagator)
      : instantiator_(instantiator), propagator_(propagator) {}
  ndbuffer(const ndbuffer&) = delete;
  ndbuffer& operator=(const ndbuffer&) = delete;

  virtual bool instantiate(const char* name);  // true when there is an object
  virtual bool propagate(const char* name);  // what the propagator answers, false without an object
  virtual ~ndbuffer();

  xobject* object() const { return object_; }
  ndinstantiator* instantiator() const { return instantiator_; }
  ndpropagator* propagator() const { return propagator_; }

 private:
  bool instantiated_ = false;
  xobject* object_ = nullptr;
  ndinstantiator* instantiator_;
  ndpropagator* propagator_;
};
