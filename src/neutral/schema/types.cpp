#include "neutral/schema/types.h"

// One table for each schema file, then a null pointer.
extern const std::span<const ndType>* const ndTables[];

std::vector<ndType> ndTypes() {
  std::vector<ndType> types;
  for (auto table = ndTables; *table; table++) {
    types.insert(types.end(), (*table)->begin(), (*table)->end());
  }
  return types;
}

// Whatever links this library refers to this name; otherwise the linker would leave the types out.
extern "C" {
extern const bool ndTypesAreRegistered;
const bool ndTypesAreRegistered = [] {
  for (const ndType& type : ndTypes()) xrtti::Register(type.type(), type.maker);
  return true;
}();
}
