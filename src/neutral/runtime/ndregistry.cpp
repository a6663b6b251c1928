/*
 * Matches instantiators and propagators by the text of their type names and wraps each match in a
 * buffer. The searches compare only the heads of the chains; once these fit, `connect` picks the
 * level that the buffer gets. Keys play no part in connecting, only masks and types do.
 */
#include "neutral/runtime/ndregistry.h"

#include <cstring>

namespace {

// A null type name fits nothing, not even another null. The filter is asked last, so it only sees
// types that both ends share.
bool fits(ndinstantiator* inst, ndpropagator* prop, ndtypefilter filter, void* context) {
  const char* made = inst->getNdType();
  const char* taken = prop->getNdType();
  return made && taken && !strcmp(made, taken) && (!filter || filter(context, taken));
}

// Creates a buffer, which passes objects from an instantiator to a propagator of the same type.
// Both may have a chain of newer versions. The buffer connects the newest version up to which the
// types in both chains agree.
std::unique_ptr<ndbuffer> connect(ndinstantiator* inst, ndpropagator* prop,
                                  ndtypefilter filter = nullptr, void* context = nullptr) {
  // The callers have already compared the heads. Both chains advance in step and stop at the first
  // pair that doesn't fit, even if later ones would: a, b, c against a, x, c connects the two a.
  while (inst->next() && prop->next() && fits(inst->next(), prop->next(), filter, context)) {
    inst = inst->next();
    prop = prop->next();
  }
  return std::make_unique<ndbuffer>(inst, prop);
}

}  // namespace

bool ndregistry::addInstantiator(uint32_t key, uint32_t mask,
                                 std::unique_ptr<ndinstantiator> inst) {
  // A null object is dropped without an entry, and the result is still true.
  instantiators_.add(key, mask, std::move(inst));
  return true;
}

bool ndregistry::addPropagator(uint32_t key, uint32_t mask, std::unique_ptr<ndpropagator> prop) {
  propagators_.add(key, mask, std::move(prop));
  return true;
}

bool ndregistry::findPropagators(uint32_t key, uint32_t mask, std::vector<ndpropagator*>& out) {
  propagators_.find(key, mask, out);
  return true;
}

bool ndregistry::findInstantiators(uint32_t key, uint32_t mask, std::vector<ndinstantiator*>& out) {
  instantiators_.find(key, mask, out);
  return true;
}

bool ndregistry::connectInstantiators(const std::vector<ndinstantiator*>& insts, uint32_t mask,
                                      Buffers& out) {
  // This destroys the buffers of an earlier call, which release their objects, so the
  // instantiators of those buffers must still exist.
  out.clear();
  for (ndinstantiator* inst : insts) {
    if (!inst) continue;
    const auto accepts = [&](ndpropagator* prop) { return fits(inst, prop, nullptr, nullptr); };
    if (ndpropagator* prop = propagators_.first(mask, accepts)) out.push_back(connect(inst, prop));
  }
  return true;
}

bool ndregistry::connectPropagators(const std::vector<ndpropagator*>& props, uint32_t mask,
                                    ndtypefilter filter, void* context, Buffers& out) {
  out.clear();
  for (ndpropagator* prop : props) {
    if (!prop) continue;
    const auto makes = [&](ndinstantiator* inst) { return fits(inst, prop, filter, context); };
    if (ndinstantiator* inst = instantiators_.first(mask, makes))
      out.push_back(connect(inst, prop, filter, context));
  }
  return true;
}

bool ndregistry::hasPropagatorFor(ndinstantiator* inst, uint32_t mask) {
  // Comparing the heads is enough, as `connect` always yields a buffer once they fit.
  return inst && propagators_.first(
                     mask, [&](ndpropagator* prop) { return fits(inst, prop, nullptr, nullptr); });
}

bool ndregistry::hasInstantiatorFor(ndpropagator* prop, uint32_t mask, ndtypefilter filter,
                                    void* context) {
  return prop && instantiators_.first(
                     mask, [&](ndinstantiator* inst) { return fits(inst, prop, filter, context); });
}
