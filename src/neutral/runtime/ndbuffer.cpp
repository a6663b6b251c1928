#include "neutral/runtime/ndbuffer.h"

#include <cstring>

#include "neutral/runtime/ndhooks.h"

namespace {

// An instantiator, which creates an object, and a propagator, which receives it. Both may have an
// alternate that does their work for objects with certain names. For such an object, these are the
// two alternates.
struct Parts {
  ndinstbase* instantiator;
  ndpropbase* propagator;
};

Parts choose(ndinstantiator* instantiator, ndpropagator* propagator, const char* name) {
  const bool angle = name && strchr(name, '<');
  const Parts alternates = {angle ? instantiator->angleAlt() : instantiator->plainAlt(),
                            angle ? propagator->angleAlt() : propagator->plainAlt()};
  if (alternates.instantiator && alternates.propagator) return alternates;
  return {instantiator, propagator};
}

}  // namespace

ndbuffer::~ndbuffer() {
  if (object_) instantiator_->release(&object_);
}

bool ndbuffer::instantiate(const char* name) {
  ndtracer* tracer = ndGetTracer();
  if (tracer)
    tracer->trace(ND_TRACE_LINE, "instantiate %s {", ndTraceName(instantiator_->getNdType()));
  if (!instantiated_) {
    object_ = choose(instantiator_, propagator_, name).instantiator->instantiate(name);
    instantiated_ = true;
  }
  if (tracer) tracer->trace(ND_TRACE_LINE, "status = %d }", object_ != nullptr);
  return object_;
}

bool ndbuffer::propagate(const char* name) {
  ndtracer* tracer = ndGetTracer();
  if (tracer)
    tracer->trace(ND_TRACE_LINE, "propagate %s to %s {", ndTraceName(propagator_->getNdType()),
                  ndTraceName(name));
  const bool done = instantiate(name) &&
                    choose(instantiator_, propagator_, name).propagator->propagate(object_, name);
  if (tracer) tracer->trace(ND_TRACE_LINE, "status = %d }", done);
  return done;
}
