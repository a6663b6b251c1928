#include "neutral/schema/dependency_kind.h"

#include <algorithm>
#include <initializer_list>

namespace {

// A dependency is a reference from a model to another one, such as a component. These are the bits
// in its type. They count only for types above 0; each negative type has a meaning of its own.
enum : xint {
  kGeneric = 0x20,
  kSuppressed = 0x8000,
  kInterchange = 0x200000,
  kUnplaced = 0x20000,
  kUnplacedTypes = 0x20A0000,
  kRequiredTypes = 0x12FA2CF6,
  kMemberTypes = 0x124A8002,
  kBOMMemberTypes = 0x20A8002,
};
enum : xint { kFlagSuppressed = 4, kFlagUnplaced = 8 };

bool hasBit(const ndDependencyCode& code, xint mask) { return code.type > 0 && code.type & mask; }

bool isOneOf(const ndDependencyCode& code, std::initializer_list<xint> types) {
  return std::find(types.begin(), types.end(), code.type) != types.end();
}

}  // namespace

xbool ndIsRequiredDependency(const ndDependencyCode& code) {
  // These types only say that a component is suppressed or unplaced. The assembly can be loaded
  // without such a component, unless its type has further bits.
  if (isOneOf(code, {0x28000, 0x10008000, 0x10028000, 0x808000})) return false;
  return hasBit(code, kRequiredTypes) || isOneOf(code, {-4, -3}) ||
         (!code.isJ01 && isOneOf(code, {-13, -9}));
}

xbool ndIsDummyDependency(const ndDependencyCode& code) { return code.type == -1; }
xbool ndIsInstDummyDependency(const ndDependencyCode& code) { return code.type == -2; }

xbool ndIsMemberDependency(const ndDependencyCode& code) {
  return hasBit(code, kMemberTypes) || code.type == -3 ||
         (!code.isJ01 && isOneOf(code, {-14, -13, -9}));
}

xbool ndIsBOMMemberDependency(const ndDependencyCode& code) {
  return hasBit(code, kBOMMemberTypes) || code.type == -3 || (!code.isJ01 && code.type == -9);
}

xbool ndIsSuppressed(const ndDependencyCode& code) {
  return hasBit(code, kSuppressed) || code.flags & kFlagSuppressed;
}

xbool ndIsUnplaced(const ndDependencyCode& code) {
  return hasBit(code, kUnplacedTypes) || code.flags & kFlagUnplaced;
}

xbool ndIsGeneric(const ndDependencyCode& code) { return hasBit(code, kGeneric); }
xbool ndIsInterchange(const ndDependencyCode& code) { return hasBit(code, kInterchange); }

xint ndStateFlags(const ndDependencyCode& code) {
  return code.flags | (hasBit(code, kSuppressed) ? kFlagSuppressed : 0) |
         (hasBit(code, kUnplaced) ? kFlagUnplaced : 0);
}
