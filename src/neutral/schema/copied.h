// Attributes that are copied in a way of their own, from any version of their type.
#pragma once

#include "neutral/schema/dependency_kind.h"
#include "neutral/schema/j01.h"
#include "neutral/schema/records.h"

template <class Dependency>
xint ndCopiedFlags(Dependency& dependency) {
  return ndStateFlags(dependency);
}

// An owner of its own, which another definition doesn't share.
template <class Definition>
xrchandle<ND_Application_J03> ndCopiedDefinitOwner(Definition& definition) {
  const auto owner = definition.getDefinitOwner();
  return xisobject(owner.get()) ? xnew<ND_Application_J03_i>(owner->getName()) : nullptr;
}

// That of the instance's model, when it is there.
xstring ndCopiedInstanceName(ND_GenericInstanceRelationship_J01& relationship);
