/*
 * Combines a node with the definition of which it is an instance. Children add up along the whole
 * chain of definitions, whereas the matrix comes from one place, the node or its direct
 * definition.
 */
#include "writers/shared/tree.h"

#include "foundation/dpg/error.h"
#include "geometry/dmd/matrix.h"
#include "structure/dvf/assembly/assembly.h"

namespace writers {

std::vector<std::vector<dvfAssembly*>> childListsOf(const dvfAssembly* node,
                                                    const dvfAssembly* definition) {
  std::vector<std::vector<dvfAssembly*>> lists;
  const auto add = [&](const dvfAssembly* owner) {
    if (owner->secondFlags & DVF_ASSEMBLY_CHILDREN_MERGED) return;
    std::vector<dvfAssembly*> children;
    for (dvfAssembly* child = owner->firstChild; child; child = child->nextSibling) {
      constexpr uint32_t kGone = DVF_ASSEMBLY_EXCLUDED | DVF_ASSEMBLY_ABSORBED;
      if (!(child->secondFlags & kGone)) children.push_back(child);
    }
    if (!children.empty()) lists.push_back(std::move(children));
  };
  // If a node has the child c, its definition D the child b and D's own definition the child a,
  // the lists are {b}, {a}, {c}, and a warning is printed about D.
  for (; definition; definition = definition->instanceOf) {
    if (definition->firstChild && definition->instanceOf) {
      dpgWarning(1, "Template of a template found with children\n");
    }
    add(definition);
  }
  add(node);
  return lists;
}

const double* placementOf(const dvfAssembly* node, const dvfAssembly* definition) {
  // An identity matrix counts as none.
  if (!dmdMatrixIsIdentity(node->transform)) return node->transform;
  return definition && !dmdMatrixIsIdentity(definition->transform) ? definition->transform
                                                                   : nullptr;
}

}  // namespace writers
