#include "structure/dvf/output/output.h"

#include <cstdlib>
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

// The first child of each id: a large assembly may paint all of its components.
using Children = std::unordered_map<int32_t, dvfAssembly*>;

Children indexChildren(const dvfAssembly* node) {
  Children children;
  for (dvfAssembly* child = dvfAssemblyFirstComponent(node); child; child = child->nextSibling) {
    children.emplace(toId(child->id), child);
  }
  return children;
}

// "5:7:12" below `node`. An override of the node itself has no path.
const dvfAssembly* resolve(const dvfAssembly* node, const Children& children, const char* path) {
  if (!path) return node;
  std::vector<int32_t> ids;
  for (const char* text = path;; text++) {
    char* end;
    ids.push_back(static_cast<int32_t>(strtol(text, &end, 10)));
    text = end;
    if (*text != ':') break;
  }
  const auto first = children.find(ids[0]);
  if (first == children.end()) return nullptr;
  return drcpTreeFindIdPath(first->second, static_cast<int32_t>(ids.size()), ids.data(), 1);
}

int rankOf(const dvfAssembly* target) {
  if (target->firstChild) return 0;
  if (!target->instanceOf) return 2;
  const dvfAssembly* child = target->instanceOf->firstChild;
  return child && child->componentType < 2 ? 0 : 1;
}

// `done` holds the definitions whose overrides another instance has put in order.
void orderOverrides(dvfAssembly* node, std::unordered_set<const dvfAssembly*>* done) {
  dvfAssembly* owner = node;
  if (!dvfAssemblyDetailsGet(node).componentOverrides && node->instanceOf) owner = node->instanceOf;
  dvfComponentOverride* first = dvfAssemblyDetailsGet(owner).componentOverrides;
  if (!first || !first->next) return;
  if (owner != node && !node->firstChild && !done->insert(owner).second) return;

  const Children children = indexChildren(node);
  std::vector<dvfComponentOverride*> ranks[3];
  while (first) {
    dvfComponentOverride* next = first->next;
    first->next = nullptr;
    if (const dvfAssembly* target = resolve(node, children, first->path)) {
      ranks[rankOf(target)].push_back(first);
    } else {
      dvfComponentOverridesFree(first);
    }
    first = next;
  }
  dvfComponentOverride** end = &dvfAssemblyDetailsMake(owner)->componentOverrides;
  *end = nullptr;
  for (const auto& rank : ranks) {
    for (dvfComponentOverride* override : rank) {
      *end = override;
      end = &override->next;
    }
  }
  dvfComponentOverridesRelinked(owner);
}

}  // namespace

void dvfFileOrderSubstitutes(dvfAssembly* firstSibling) {
  // Definitions are met once for each instance.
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
