// What the type of a dependency and its flags say about it.
#pragma once

#include "objects/xbasic.h"

// The type and the flags of a dependency. Any dependency can be converted, as in
// ndIsGeneric(*dependency).
struct ndDependencyCode {
  template <class Dependency>
  ndDependencyCode(Dependency& dependency) : type(dependency.getDepType()) {
    if constexpr (requires { dependency.getFlags(); }) {
      flags = dependency.getFlags();
    } else {
      isJ01 = true;
    }
  }
  explicit ndDependencyCode(xint type) : type(type) {}

  xint type;
  xint flags = 0;
  bool isJ01 = false;  // the first version has no flags and fewer types
};

// Whether the depending model can't be loaded without this dependency.
xbool ndIsRequiredDependency(const ndDependencyCode& code);
xbool ndIsDummyDependency(const ndDependencyCode& code);
xbool ndIsInstDummyDependency(const ndDependencyCode& code);
xbool ndIsMemberDependency(const ndDependencyCode& code);     // a component of the assembly
xbool ndIsBOMMemberDependency(const ndDependencyCode& code);  // counted in the bill of material
xbool ndIsSuppressed(const ndDependencyCode& code);
xbool ndIsUnplaced(const ndDependencyCode& code);
xbool ndIsGeneric(const ndDependencyCode& code);
xbool ndIsInterchange(const ndDependencyCode& code);

// Returns the flags of a new dependency: the given ones, and those that its type implies.
xint ndStateFlags(const ndDependencyCode& code);
