#include "neutral/schema/copied.h"

#include "neutral/schema/overlays.h"

xstring ndCopiedInstanceName(ND_GenericInstanceRelationship_J01& relationship) {
  const auto instance = relationship.getInstance();
  const auto descriptor = xisobject(instance.get()) ? instance->getDescriptor() : nullptr;
  return xisobject(descriptor.get()) ? descriptor->getName() : relationship.getInstanceName();
}

// ---- Getters of overlays and copies

// In this version, the parameters are in Parameters_K01.
xrchandle<ND_ParamSet_J03> ND_Dependency_L03_m::getParameters() { return nullptr; }
xrchandle<ND_ParamSet_J03> ND_Dependency_L03_mi::getParameters() { return nullptr; }

// This getter is special: it creates the overlay's copy when there is none yet.
xreal ND_Value_K01_m::getDoubleEpsilon() {
  const auto copy = getModified();
  return copy.isNull() ? xrealNil : copy->getDoubleEpsilon();
}
