// Author states of a component, each in a file of its own that the structure file names.
#include "structure/dvf/assembly_details.h"
#include "structure/dvf/file.h"
#include "structure/dvf/module.h"
#include "writers/kss/context.h"

namespace kss {

bool hasStates(const Context& context, const dvfAssembly* node) {
  return (context.file->outputFlags & DVF_OUTPUT_AUTHOR_STATE) &&
         dvfAssemblyDetailsGet(node).stateItems;
}

bool writeStates(Context* context, const dvfAssembly* node) {
  return !hasStates(*context, node) || dvfNotBuilt("Structure files with author states");
}

}  // namespace kss
