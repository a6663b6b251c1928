#include "neutral/schema/copied.h"

#include "neutral/schema/overlays.h"

xstring ndCopiedInstanceName(ND_GenericInstanceRelationship_J01& relationship) {
  const auto instance = relationship.getInstance();
  const auto descriptor = xisobject(instance.get()) ? instance->getDescriptor() : nullptr;
  return xisobject(descriptor.get()) ? descriptor->getName() : relationship.getInstanceName();
}

// ---- Getters of overlays and copies

// This function returns parameters in the form of version J03. Dependencies of version L03 have
// none of these; their parameters have a newer form and are in Parameters_K01.
xrchandle<ND_ParamSet_J03> ND_Dependency_L03_m::getParameters() { return nullptr; }
xrchandle<ND_ParamSet_J03> ND_Dependency_L03_mi::getParameters() { return nullptr; }

// Returns the tolerance for comparing the value with others. This object shows another one and
// copies it when it is changed. Unlike other getters, this one makes that copy, too, when there is
// none yet.
xreal ND_Value_K01_m::getDoubleEpsilon() {
  const auto copy = getModified();
  return copy.isNull() ? xrealNil : copy->getDoubleEpsilon();
}
