#include "structure/dvf/output.h"

#include <string>
#include <unordered_map>
#include <unordered_set>
#include <vector>

#include "structure/dvf/assembly.h"
#include "structure/dvf/attribute_group.h"

namespace {

const char* firstValue(const dpgAttrList* list, const char* name) {
  const dpgAttrEntry* entry = dpgAttrListGetValue(list, name);
  return entry && entry->count > 0 ? entry->values[0] : nullptr;
}

const char* ownValue(const dvfAssembly* node, const char* name) {
  const char* value = firstValue(&node->attributes, name);
  for (const dvfAttributeGroup* group = node->attributeGroups; group && !value;
       group = group->next) {
    value = firstValue(&group->attributes, name);
  }
  return value;
}

const char* valueOf(const dvfAssembly* node, const char* name) {
  const char* value = ownValue(node, name);
  return value || !node->instanceOf ? value : ownValue(node->instanceOf, name);
}

void setIds(dvfAssembly* firstSibling, const char* name) {
  struct Wish {
    dvfAssembly* node;
    const char* value;
  };
  std::vector<Wish> wishes;
  std::unordered_set<std::string> taken;   // ids that no duplicate may get
  std::unordered_set<std::string> values;  // wished, and still to be given for the first time
  for (dvfAssembly* node = firstSibling; node; node = node->nextSibling) {
    if (const char* value = valueOf(node, name)) {
      wishes.push_back({node, value});
      values.insert(value);
    } else if (node->id) {
      taken.insert(node->id);
    }
  }
  for (const std::string& id : taken) values.erase(id);
  taken.insert(values.begin(), values.end());

  std::unordered_map<std::string, int> counters;
  for (const Wish& wish : wishes) {
    std::string id = wish.value;
    if (!values.erase(id)) {
      int& counter = counters[id];
      do { id = wish.value + ("_" + std::to_string(counter++)); } while (!taken.insert(id).second);
    }
    dvfAssemblySetId(wish.node, id.c_str());
  }
}

}  // namespace

void dvfFileUniquifyIds(dvfAssembly* firstSibling, const char* attributeName) {
  // Definitions are met once for each instance.
  std::unordered_set<const dvfAssembly*> seen;
  std::vector<dvfAssembly*> chains = {firstSibling};
  while (!chains.empty()) {
    dvfAssembly* first = chains.back();
    chains.pop_back();
    if (!first || !seen.insert(first).second) continue;
    setIds(first, attributeName);
    for (dvfAssembly* node = first; node; node = node->nextSibling) {
      if (!node->firstChild && !node->instanceOf) continue;
      chains.push_back(node->firstChild ? node->firstChild : node->instanceOf->firstChild);
    }
  }
}
