// Drawings, documents, pictures and other files that are attached to a component.
#include "structure/dvf/assembly_details.h"
#include "structure/dvf/module.h"
#include "writers/kss/context.h"

namespace kss {

bool hasViewables(const dvfAssembly* node) { return dvfAssemblyDetailsGet(node).viewables; }

bool writeViewables(Context*, const dvfAssembly* node) {
  return !hasViewables(node) || dvfNotBuilt("Structure files with drawings or documents");
}

}  // namespace kss
