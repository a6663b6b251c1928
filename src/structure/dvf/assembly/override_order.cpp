#include "structure/dvf/output/output.h"

#include <cstdlib>
#include <map>
#include <unordered_map>
#include <unordered_set>
#include <vector>

#include "foundation/drcp/tree.h"
#include "structure/dvf/assembly/assembly.h"
#include "structure/dvf/assembly/assembly_details.h"
#include "structure/dvf/assembly/overrides.h"

namespace {

int32_t toId(const char* text) {
  return text ? static_cast<int32_t>(strtol(text, nullptr, 10)) : 0;
}

// Finds the children of a node by id. If several have the same id, the first one is found. This is
// fast even if a large assembly gives colours to all its components.
using Children = std::unordered_map<int32_t, dvfAssembly*>;

Children indexChildren(const dvfAssembly* node) {
  Children children;
  for (dvfAssembly* child = dvfAssemblyFirstComponent(node); child; child = child->nextSibling) {
    children.emplace(toId(child->id), child);
  }
  return children;
}

// Returns whether the components of this assembly are in another structure file.
bool isLinked(const dvfAssembly* node) {
  const dvfAssembly* definition = node->instanceOf;
  return definition && (definition->flags & DVF_ASSEMBLY_LIBRARY) && !definition->firstChild;
}

int rankOf(const dvfAssembly* target) {
  if (target->firstChild) return 0;
  if (!target->instanceOf) return 2;
  const dvfAssembly* child = target->instanceOf->firstChild;
  return child && child->componentType < 2 ? 0 : 1;
}

// Returns a number by which the appearances that `node` gives to components are sorted. Viewers
// apply them in this order and the last one wins, so assemblies get lower numbers than the parts in
// them. `path` leads from `node` to the component, such as "5:7:12", or is null for the node
// itself. Returns -1 if there is no such component.
int rankOf(const dvfAssembly* node, const Children& children, const char* path) {
  if (!path) return rankOf(node);
  std::vector<int32_t> ids;
  for (const char* text = path;; text++) {
    char* end;
    ids.push_back(static_cast<int32_t>(strtol(text, &end, 10)));
    text = end;
    if (*text != ':') break;
  }
  const auto first = children.find(ids[0]);
  if (first == children.end()) return -1;
  const auto length = static_cast<int32_t>(ids.size());
  for (int32_t count = length; count > 0; count--) {
    const dvfAssembly* found = drcpTreeFindIdPath(first->second, count, ids.data(), 1);
    if (found && count == length) return rankOf(found);
    if (found && isLinked(found)) return 2 + length - count;
  }
  return -1;
}

// Sorts the appearances that an assembly gives to its components. If `node` gives none itself,
// those of its definition are sorted. `done` holds the definitions that were already sorted for
// another instance.
void orderOverrides(dvfAssembly* node, std::unordered_set<const dvfAssembly*>* done) {
  dvfAssembly* owner = node;
  if (!dvfAssemblyDetailsGet(node).componentOverrides && node->instanceOf) owner = node->instanceOf;
  dvfComponentOverride* first = dvfAssemblyDetailsGet(owner).componentOverrides;
  if (!first || !first->next) return;
  if (owner != node && !node->firstChild && !done->insert(owner).second) return;

  const Children children = indexChildren(node);
  std::map<int, std::vector<dvfComponentOverride*>> ranks;
  while (first) {
    dvfComponentOverride* next = first->next;
    first->next = nullptr;
    const int rank = rankOf(node, children, first->path);
    if (rank >= 0) {
      ranks[rank].push_back(first);
    } else {
      dvfComponentOverridesFree(first);
    }
    first = next;
  }
  dvfComponentOverride** end = &dvfAssemblyDetailsMake(owner)->componentOverrides;
  *end = nullptr;
  for (const auto& [rank, overrides] : ranks) {
    for (dvfComponentOverride* override : overrides) {
      *end = override;
      end = &override->next;
    }
  }
  dvfComponentOverridesRelinked(owner);
}

}  // namespace

void dvfFileOrderSubstitutes(dvfAssembly* firstSibling) {
  // Several instances share a definition with its children, but each must be treated only once.
  // `seen` has the first children of assemblies that were visited, `ordered` the definitions whose
  // appearances were sorted.
  std::unordered_set<const dvfAssembly*> seen, ordered;
  std::vector<dvfAssembly*> chains = {firstSibling};
  while (!chains.empty()) {
    dvfAssembly* node = chains.back();
    chains.pop_back();
    if (!node || !seen.insert(node).second) continue;
    for (; node; node = node->nextSibling) {
      orderOverrides(node, &ordered);
      chains.push_back(dvfAssemblyFirstComponent(node));
    }
  }
}
