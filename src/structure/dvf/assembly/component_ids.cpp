#include "structure/dvf/output/output.h"

#include <algorithm>
#include <string>
#include <unordered_map>
#include <unordered_set>
#include <utility>
#include <vector>

#include "foundation/dpg/error.h"
#include "foundation/dpg/string_table.h"
#include "structure/dvf/assembly/assembly.h"
#include "structure/dvf/assembly/assembly_details.h"
#include "structure/dvf/assembly/overrides.h"
#include "structure/dvf/shapes/attribute_group.h"
#include "structure/dvf/shapes/shape_walk.h"
#include "structure/dvf/states/state.h"
#include "structure/dvf/states/state_item.h"

namespace {

// Returns null for an empty value, which would make a useless id.
const char* firstValue(const dpgAttrList* list, const char* name) {
  const dpgAttrEntry* entry = dpgAttrListGetValue(list, name);
  const char* value = entry && entry->count > 0 ? entry->values[0] : nullptr;
  return value && *value ? value : nullptr;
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

// Returns the id for an attribute's value. Paths to components separate ids by ':' or '/', so an id
// has '_' in place of these.
std::string idFrom(std::string value) {
  std::replace_if(
      value.begin(), value.end(), [](char c) { return c == ':' || c == '/'; }, '_');
  return value;
}

// Gives siblings the values of the attribute `name` as ids. Returns false if none has a value.
bool setIds(dvfAssembly* firstSibling, const char* name) {
  struct Wish {
    dvfAssembly* node;
    std::string value;
  };
  std::vector<Wish> wishes;
  std::unordered_set<std::string> taken;   // ids that a numbered duplicate must not get
  std::unordered_set<std::string> values;  // wanted ids that no node has got yet
  for (dvfAssembly* node = firstSibling; node; node = node->nextSibling) {
    if (const char* value = valueOf(node, name)) {
      wishes.push_back({node, idFrom(value)});
      values.insert(wishes.back().value);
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
  return !wishes.empty();
}

// Finds everything that refers to components by their ids, and updates it after the ids have
// changed. These are the paths of colours that assemblies give to components, such as "5:7:12",
// those of items at which annotations point, such as "/5/7", and the author states (saved
// presentations of the model).
class Names {
 public:
  void collect(dvfAssembly* owner) {
    if (!owner || !owners_.insert(owner).second) return;
    dvfComponentOverride* o = dvfAssemblyDetailsGet(owner).componentOverrides;
    for (; o; o = o->next) {
      Nodes nodes;
      if (o->path && follow(owner, o->path, ':', &nodes)) overrides_.push_back({owner, o, nodes});
    }
    if (owner->shape) collectAnnotations(owner);
    const dvfStateItem* item = dvfAssemblyDetailsGet(owner).stateItems;
    for (; item; item = item->next) {
      dvfState* state = item->group ? item->group->states : nullptr;
      for (; state; state = dvfStateNext(state)) {
        for (dvfStateNode* root = state->nodes.first; root; root = root->next) {
          collectEntry(root, owner, owner);
        }
      }
    }
  }

  void rewrite() const {
    for (const Override& override : overrides_) {
      override.record->path = dpgStringShare(pathOf(override.nodes).c_str());
      dvfComponentOverridesRelinked(override.owner);
    }
    for (const Annotation& annotation : annotations_) {
      dvfMarkupRenamePaths(annotation.markup, [&annotation](const char* path) {
        const auto found = annotation.nodes.find(path);
        if (found == annotation.nodes.end()) return path;
        return dpgStringShare(("/" + pathOf(found->second, '/')).c_str());
      });
    }
  }

  void rewriteStates() const {
    for (const auto& [entry, node] : entries_) dvfStateNodeSetName(entry, node->id);
    for (const auto& [entry, nodes] : substitutes_) {
      dvfStateNodeSetSubstitutePath(entry, pathOf(nodes).c_str());
    }
  }

  // Returns whether a state names a component by an id that it doesn't have any more.
  bool leaveStatesBehind() const {
    return std::any_of(entries_.begin(), entries_.end(), [](const auto& entry) {
      char buffer[DVF_STATE_ID_SIZE];
      return idOf(entry.second) != dvfStateNodeGetName(entry.first, buffer);
    });
  }

 private:
  using Nodes = std::vector<const dvfAssembly*>;
  using Siblings = std::unordered_map<std::string, const dvfAssembly*>;
  struct Override {
    dvfAssembly* owner;
    dvfComponentOverride* record;
    Nodes nodes;
  };
  struct Annotation {
    dvfMarkup* markup;
    std::unordered_map<std::string, Nodes> nodes;  // key: the path that leads to them
  };

  void collectAnnotations(const dvfAssembly* owner) {
    dvfShapeVisitAnnotations(owner->shape, [&](dvfMarkup* markup) {
      Annotation annotation = {markup, {}};
      dvfMarkupRenamePaths(markup, [&](const char* path) {
        Nodes nodes;
        if (*path == '/' && follow(owner, path + 1, '/', &nodes)) annotation.nodes[path] = nodes;
        return path;  // renamed by rewrite(), when the components have their new ids
      });
      if (!annotation.nodes.empty()) annotations_.push_back(std::move(annotation));
      return false;
    });
  }

  // Collects what an author state (a saved presentation of the model) says about the components
  // below `node`. `entry` is the state's entry for `node`, and `owner` the node to which the state
  // belongs. If the state shows another component in place of `node`, the path of that component is
  // collected too.
  void collectEntry(dvfStateNode* entry, const dvfAssembly* node, const dvfAssembly* owner) {
    Nodes nodes;
    const char* substitute = dvfStateNodeDetailsGet(entry).substitutePath;
    if (substitute && follow(owner, substitute, ':', &nodes))
      substitutes_.push_back({entry, nodes});
    const Siblings& components = siblings(dvfAssemblyFirstComponent(node));
    for (dvfStateNode* child = entry->children.first; child; child = child->next) {
      char buffer[DVF_STATE_ID_SIZE];
      const char* name = dvfStateNodeGetName(child, buffer);
      const auto found = components.find(name ? name : "");
      if (found == components.end()) continue;
      entries_.push_back({child, found->second});
      collectEntry(child, found->second, owner);
    }
  }

  static std::string pathOf(const Nodes& nodes, char separator = ':') {
    std::string text;
    for (const dvfAssembly* node : nodes) {
      if (!text.empty()) text += separator;
      text += idOf(node);
    }
    return text;
  }

  static std::string idOf(const dvfAssembly* node) { return node->id ? node->id : ""; }

  const Siblings& siblings(const dvfAssembly* first) {
    Siblings& known = siblings_[first];
    if (!known.empty()) return known;
    for (const dvfAssembly* node = first; node; node = node->nextSibling) {
      known.emplace(idOf(node), node);
    }
    return known;
  }

  // Adds the components along a path such as "5:7:12" to `nodes`, beginning with a child of
  // `owner`. Returns false if one of the ids doesn't exist.
  bool follow(const dvfAssembly* owner, const std::string& path, char separator, Nodes* nodes) {
    const dvfAssembly* node = owner;
    for (size_t begin = 0, end; begin <= path.size(); begin = end + 1) {
      end = std::min(path.find(separator, begin), path.size());
      const Siblings& children = siblings(dvfAssemblyFirstComponent(node));
      const auto found = children.find(path.substr(begin, end - begin));
      if (found == children.end()) return false;
      nodes->push_back(node = found->second);
    }
    return true;
  }

  std::unordered_set<const dvfAssembly*> owners_;
  std::unordered_map<const dvfAssembly*, Siblings> siblings_;  // key: the first sibling
  std::vector<Override> overrides_;
  std::vector<Annotation> annotations_;
  std::vector<std::pair<dvfStateNode*, const dvfAssembly*>> entries_;
  std::vector<std::pair<dvfStateNode*, Nodes>> substitutes_;
};

}  // namespace

bool dvfFileUniquifyIds(dvfAssembly* firstSibling, const char* attributeName, bool inStates) {
  // The first children of all assemblies that were visited. Several instances share the children of
  // their definition, so this set prevents that they are visited twice.
  std::unordered_set<const dvfAssembly*> seen;
  std::vector<dvfAssembly*> chains = {firstSibling};
  Names names;
  for (size_t i = 0; i < chains.size(); i++) {
    for (dvfAssembly* node = chains[i]; node; node = node->nextSibling) {
      names.collect(node);
      names.collect(node->instanceOf);
      dvfAssembly* children = dvfAssemblyFirstComponent(node);
      if (children && seen.insert(children).second) chains.push_back(children);
    }
  }
  bool isFound = false;
  for (dvfAssembly* first : chains) isFound |= setIds(first, attributeName);
  if (!isFound && chains.size() > 1) {
    dpgWarning(1,
               "compIdParam has no effect: no component has the attribute %s, and parameters are "
               "attributes only with attrFlag/Parameter=1\n",
               attributeName);
  }
  names.rewrite();
  if (inStates) names.rewriteStates();
  return inStates || !names.leaveStatesBehind();
}
