// Functions for attributes that are copied in a special way, from any version of their type.
#pragma once

#include "neutral/schema/dependency_kind.h"
#include "neutral/schema/j01.h"
#include "neutral/schema/records.h"

template <class Dependency>
xint ndCopiedFlags(Dependency& dependency) {
  return ndStateFlags(dependency);
}

// The definition of a parameter names the application (the program) to which it belongs. Returns a
// new object for the same application, so that no two definitions share one. Returns null when
// there is no application.
template <class Definition>
xrchandle<ND_Application_J03> ndCopiedDefinitOwner(Definition& definition) {
  const auto owner = definition.getDefinitOwner();
  return xisobject(owner.get()) ? xnew<ND_Application_J03_i>(owner->getName()) : nullptr;
}

// The relationship connects a generic (a model with variants) with an instance, one of its
// variants. Returns the name of the instance: that of its model or, when there is no model, the
// name that is stored for the instance.
xstring ndCopiedInstanceName(ND_GenericInstanceRelationship_J01& relationship);
