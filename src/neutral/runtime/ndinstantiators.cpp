/*
 * Both write functions make sure that the buffer has its object and then hand it to the
 * propagator's own write function. Without an object the propagator isn't asked.
 */
#include "neutral/runtime/ndinstantiators.h"

#include "neutral/runtime/ndhooks.h"

bool ndinstantiator_buff::writeData(void* sink, const char* objname) {
  const bool done =
      buffer_->instantiate(objname) && buffer_->propagator()->writeData(buffer_->object(), sink);
  if (ndtracer* tracer = ndGetTracer()) {
    tracer->trace(ND_TRACE_LINE, "writeData: ndtype = %s, objname = %s", ndTraceName(getNdType()),
                  ndTraceName(objname));
    // `done` implies that there is an object, so the dump never gets a null pointer.
    if (done) tracer->dumpObject(ND_TRACE_OBJECT, buffer_->object());
    tracer->trace(ND_TRACE_LINE, done ? "writeData: success" : "writeData: failure");
  }
  return done;
}

bool ndinstantiator_buff::writeDataSecondary(void* sink, const char* objname) {
  return buffer_->instantiate(objname) &&
         buffer_->propagator()->writeDataSecondary(buffer_->object(), sink);
}

ndinstantiator_stream::ndinstantiator_stream(const Propagators& propagators, const char* name,
                                             void* source)
    : source_(source) {
  // A null name can't be looked up in a map of strings. It ends like an unknown one: `propagator_`
  // stays null.
  if (!name) return;
  const auto found = propagators.find(name);
  if (found != propagators.end()) propagator_ = found->second;
}
