// Functions for attributes that are copied in a special way, from any version of their type.
#pragma once

#include "neutral/schema/dependency_kind.h"
#include "neutral/schema/j01.h"
#include "neutral/schema/records.h"

template <class Dependency>
xint ndCopiedFlags(Dependency& dependency) {
  return ndStateFlags(dependency);
}

// Returns a new owner, which no other definition shares.
template <class Definition>
xrchandle<ND_Application_J03> ndCopiedDefinitOwner(Definition& definition) {
  const auto owner = definition.getDefinitOwner();
  return xisobject(owner.get()) ? xnew<ND_Application_J03_i>(owner->getName()) : nullptr;
}

// Returns the name of the instance's model, if there is one, else the name that is stored.
xstring ndCopiedInstanceName(ND_GenericInstanceRelationship_J01& relationship);
