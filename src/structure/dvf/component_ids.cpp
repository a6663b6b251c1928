#include "structure/dvf/output.h"

#include <algorithm>
#include <string>
#include <unordered_map>
#include <unordered_set>
#include <vector>

#include "foundation/dpg/string_table.h"
#include "structure/dvf/assembly.h"
#include "structure/dvf/assembly_details.h"
#include "structure/dvf/attribute_group.h"
#include "structure/dvf/overrides.h"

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

dvfAssembly* childrenOf(const dvfAssembly* node) {
  return node->firstChild || !node->instanceOf ? node->firstChild : node->instanceOf->firstChild;
}

// The paths of overrides name components by their ids, "5:7:12", and have to follow them.
class OverridePaths {
 public:
  void collect(dvfAssembly* owner) {
    if (!owner || !owners_.insert(owner).second) return;
    dvfComponentOverride* o = dvfAssemblyDetailsGet(owner).componentOverrides;
    for (; o; o = o->next) {
      std::vector<const dvfAssembly*> nodes;
      if (o->path && follow(owner, o->path, &nodes)) paths_.push_back({owner, o, nodes});
    }
  }

  void rewrite() const {
    for (const Path& path : paths_) {
      std::string text;
      for (const dvfAssembly* node : path.nodes) text += (text.empty() ? "" : ":") + idOf(node);
      path.override->path = dpgStringShare(text.c_str());
      dvfComponentOverridesRelinked(path.owner);
    }
  }

 private:
  using Siblings = std::unordered_map<std::string, const dvfAssembly*>;
  struct Path {
    dvfAssembly* owner;
    dvfComponentOverride* override;
    std::vector<const dvfAssembly*> nodes;
  };

  static std::string idOf(const dvfAssembly* node) { return node->id ? node->id : ""; }

  const Siblings& siblings(const dvfAssembly* first) {
    Siblings& known = siblings_[first];
    if (!known.empty()) return known;
    for (const dvfAssembly* node = first; node; node = node->nextSibling) {
      known.emplace(idOf(node), node);
    }
    return known;
  }

  // False when the path leads nowhere.
  bool follow(const dvfAssembly* owner, const std::string& path,
              std::vector<const dvfAssembly*>* nodes) {
    const dvfAssembly* node = owner;
    for (size_t begin = 0, end; begin <= path.size(); begin = end + 1) {
      end = std::min(path.find(':', begin), path.size());
      const Siblings& children = siblings(childrenOf(node));
      const auto found = children.find(path.substr(begin, end - begin));
      if (found == children.end()) return false;
      nodes->push_back(node = found->second);
    }
    return true;
  }

  std::unordered_set<const dvfAssembly*> owners_;
  std::unordered_map<const dvfAssembly*, Siblings> siblings_;  // by the first of them
  std::vector<Path> paths_;
};

}  // namespace

void dvfFileUniquifyIds(dvfAssembly* firstSibling, const char* attributeName) {
  // Definitions are met once for each instance.
  std::unordered_set<const dvfAssembly*> seen;
  std::vector<dvfAssembly*> chains = {firstSibling};
  OverridePaths paths;
  for (size_t i = 0; i < chains.size(); i++) {
    for (dvfAssembly* node = chains[i]; node; node = node->nextSibling) {
      paths.collect(node);
      paths.collect(node->instanceOf);
      dvfAssembly* children = childrenOf(node);
      if (children && seen.insert(children).second) chains.push_back(children);
    }
  }
  for (dvfAssembly* first : chains) setIds(first, attributeName);
  paths.rewrite();
}
