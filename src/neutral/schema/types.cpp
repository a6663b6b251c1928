#include "neutral/schema/types.h"

// The types of all schema files: one table for each file, then a null pointer. The generator writes
// it.
extern const std::span<const ndType>* const ndTables[];

std::vector<ndType> ndTypes() {
  std::vector<ndType> types;
  for (auto table = ndTables; *table; table++) {
    types.insert(types.end(), (*table)->begin(), (*table)->end());
  }
  return types;
}

// Registers all types when the library is loaded. Every program that links this library refers to
// this name; otherwise the linker would leave the types out.
extern "C" {
extern const bool ndTypesAreRegistered;
const bool ndTypesAreRegistered = [] {
  for (const ndType& type : ndTypes()) xrtti::Register(type.type(), type.maker);
  return true;
}();
}
