// What the type of a dependency and its flags say about it.
#pragma once

#include "objects/xbasic.h"

// A dependency is a reference from a model to another one, such as a component. This is its type
// and its flags, for the functions below. A dependency is converted to this type automatically, as
// in ndIsGeneric(*dependency).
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

// A dependency is a reference from a model to another one, such as a component. The functions below
// say what it means. ndIsRequiredDependency returns true when the model that has the dependency
// can't be loaded without the other one.
xbool ndIsRequiredDependency(const ndDependencyCode& code);
xbool ndIsDummyDependency(const ndDependencyCode& code);
xbool ndIsInstDummyDependency(const ndDependencyCode& code);
xbool ndIsMemberDependency(const ndDependencyCode& code);     // a component of the assembly
xbool ndIsBOMMemberDependency(const ndDependencyCode& code);  // counted in the bill of material
xbool ndIsSuppressed(const ndDependencyCode& code);
xbool ndIsUnplaced(const ndDependencyCode& code);
xbool ndIsGeneric(const ndDependencyCode& code);
xbool ndIsInterchange(const ndDependencyCode& code);

// A dependency is a reference from a model to another one, such as a component. `code` has its type
// and its flags. Returns the flags for a new dependency: `code.flags` and, if the type says that
// the component is suppressed or unplaced, the flag that says the same.
xint ndStateFlags(const ndDependencyCode& code);
