/*
 * Builds a tree of nodes under the structure's top node, beside a dictionary of models that are
 * found by key. setTopModel asks hasModel first, so the model must be there before the node.
 * addNode reaches the node above the new one through findNodeByPath, which goes down one id at a
 * time with findChildByCompID.
 */
#include "neutral/model/asm_structure.h"

#include "neutral/model/elements.h"

bool hasModel(ND_AsmStructure_l05& structure, const xstring& key) {
  const auto models = structure.getAsmModelList();
  return !key.IsNull() && xisobject(models.get()) && models->get(key, nullptr);
}

bool isEmpty(ND_AsmStructure_l05& structure) {
  const auto models = structure.getAsmModelList();
  return !xisobject(structure.getTopAsm().get()) || !xisobject(models.get()) ||
         models->count() == 0;
}

void addModel(ND_AsmStructure_l05_i& structure, const xstring& key,
              const xrchandle<ND_AsmStructModel_L05>& model) {
  if (hasModel(structure, key)) return;
  using Structure = ND_AsmStructure_l05_i;
  ndFillable(structure, &Structure::getAsmModelList, &Structure::setAsmModelList)->put(key, model);
}

void setTopModel(ND_AsmStructure_l05_i& structure, const xstring& key) {
  if (xisobject(structure.getTopAsm().get()) || !hasModel(structure, key)) return;
  // The top node has no component id. A search starts at this node and compares only the ids of
  // children, so xintNil is not looked at.
  structure.setTopAsm(xnew<ND_AsmStructNode_L05_i>(xintNil, key, nullptr, nullptr));
}

void addNode(ND_AsmStructure_l05& structure, const xstring& key, std::span<const int> path,
             const xrchandle<ND_ParamSet_K01>& parameters) {
  // Without this return, path.size() - 1 would wrap round and path.back() would read from an empty
  // span.
  if (path.empty()) return;
  // For the path {4, 7} this finds node 4, and the new node gets the id 7. For {4} the shortened
  // path is empty and gives the top node.
  const auto above = findNodeByPath(structure, path.first(path.size() - 1));
  if (!xisobject(above.get())) return;
  using Node = ND_AsmStructNode_L05;
  ndFillable<Node>(*above, &Node::getComponentArray, &Node::setComponentArray)
      ->append(xnew<ND_AsmStructNode_L05_i>(path.back(), key, parameters, nullptr));
}

xrchandle<ND_AsmStructNode_L05> findNodeByPath(ND_AsmStructure_l05& structure,
                                               std::span<const int> path) {
  auto node = structure.getTopAsm();
  // An id that isn't found makes node null, and the remaining rounds keep it null.
  for (const int id : path) node = findChildByCompID(node, id);
  return xisobject(node.get()) ? node : nullptr;
}

xrchandle<ND_AsmStructNode_L05> findChildByCompID(const xrchandle<ND_AsmStructNode_L05>& node,
                                                  int componentId) {
  if (!xisobject(node.get())) return nullptr;
  for (const auto& child : ndElements(node->getComponentArray())) {
    if (child->getCompID() == componentId) return child;
  }
  return nullptr;
}
