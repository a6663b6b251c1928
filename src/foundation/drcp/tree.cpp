/*
 * Walks the assembly tree through drcpHooks to find nodes by ids or by name, to collect the id
 * paths of substitutes and to sort lists of paths. The walks take what lies below a node from
 * childrenOf: its own children, or else those of its definition. The tree holds ids as text, which
 * is turned into numbers before comparing.
 */
#include "foundation/drcp/tree.h"

#include <charconv>
#include <cstring>
#include <vector>

#include "foundation/dpg/memory.h"
#include "foundation/dpg/text.h"
#include "foundation/drcp/hooks.h"

namespace {

// Text that doesn't start with a number, or whose number is too big for int32_t, gives 0; "12x"
// gives 12.
int32_t toId(const char* begin, const char* end) {
  int32_t id = 0;
  std::from_chars(begin, end, id);
  return id;
}

int32_t id(const dvfAssembly* node) {
  const char* text = drcpHooks.assemblyId(node);
  return text ? toId(text, text + strlen(text)) : 0;
}

dvfAssembly* childrenOf(const dvfAssembly* node) {
  if (dvfAssembly* child = drcpHooks.assemblyFirstChild(node)) return child;
  const dvfAssembly* definition = drcpHooks.assemblyInstanceOf(node);
  return definition ? drcpHooks.assemblyFirstChild(definition) : nullptr;
}

// "5:7:12" gives 5, 7 and 12. An empty part counts as id 0, but a ':' at the end adds nothing.
std::vector<int32_t> toIds(const char* path) {
  std::vector<int32_t> ids;
  while (path && *path) {
    const char* end = strchrnul(path, ':');
    ids.push_back(toId(path, end));
    path = *end ? end + 1 : end;
  }
  return ids;
}

// Returns the position of an assembly node in the sorting order of drcpTreeOrderByIdPath. A node
// can have children of its own or be an instance of a definition, whose children it then shows. 0:
// it has children of its own, or those of a definition that no other node uses. 1: any other
// instance. 2: all other nodes.
int group(const dvfAssembly* node) {
  if (drcpHooks.assemblyFirstChild(node)) return 0;
  const dvfAssembly* definition = drcpHooks.assemblyInstanceOf(node);
  if (!definition) return 2;
  const dvfAssembly* child = drcpHooks.assemblyFirstChild(definition);
  return child && drcpHooks.assemblyRefCount(child) < 2 ? 0 : 1;
}

}  // namespace

dvfAssembly* drcpTreeFindIdPath(dvfAssembly* siblings, int32_t count, const int32_t* ids,
                                int32_t firstLevel) {
  // With firstLevel 1 this also catches an empty path, which has no ids[0] to read.
  if (count < firstLevel) return nullptr;
  int32_t left = count - firstLevel;  // levels below the current one
  for (dvfAssembly* node = siblings; node;) {
    dvfAssembly* children = nullptr;
    if (id(node) == *ids) {
      if (left == 0) return node;
      // Once the walk goes down from a matching node, it doesn't come back: later siblings with
      // the same id aren't tried.
      children = childrenOf(node);
    }
    if (children) {
      node = children;
      ids++;
      left--;
    } else {
      node = drcpHooks.assemblyNext(node);
    }
  }
  return nullptr;
}

int drcpTreeCollectIdPaths(dvfAssembly* siblings, int32_t* ids, int32_t depth, drcpIdPath** list) {
  // At depth 100 the id goes into the last of the 101 elements of ids. An entry leaves out ids[0],
  // so its 100 places are just enough.
  if (depth > kIdPathLevels) return 1;
  for (dvfAssembly* node = siblings; node; node = drcpHooks.assemblyNext(node)) {
    ids[depth] = id(node);
    if (depth >= 1 && drcpHooks.assemblyIsSubstitute(node)) {
      drcpIdPath* path = static_cast<drcpIdPath*>(dpgCalloc(1, sizeof(drcpIdPath)));
      path->count = depth;
      memcpy(path->ids, ids + 1, depth * sizeof *ids);
      path->next = *list;
      *list = path;
    }
    drcpTreeCollectIdPaths(childrenOf(node), ids, depth + 1, list);
  }
  return 1;
}

drcpIdPathText* drcpTreeOrderByIdPath(drcpIdPathText* records, dvfAssembly* root) {
  drcpIdPathText* heads[3] = {};
  // Each end points to the link that takes the group's next record, at first the head itself.
  // Joining from the back therefore also works when group 1 is empty: heads[1] becomes heads[2]
  // before it is appended to group 0.
  drcpIdPathText** ends[3] = {&heads[0], &heads[1], &heads[2]};
  while (records) {
    drcpIdPathText* record = records;
    records = record->next;
    record->next = nullptr;
    std::vector<int32_t> ids = toIds(record->path);
    const dvfAssembly* node = drcpTreeFindIdPath(childrenOf(root), ids.size(), ids.data(), 1);
    if (!node) continue;
    drcpIdPathText**& end = ends[group(node)];
    *end = record;
    end = &record->next;
  }
  *ends[1] = heads[2];
  *ends[0] = heads[1];
  return heads[0];
}

dvfAssembly* drcpTreeVisitNamedItems(dvfAssembly* siblings, const char* name, bool isSearch,
                                     dvfStateItem* item) {
  for (dvfAssembly* node = siblings; node; node = drcpHooks.assemblyNext(node)) {
    dvfAssembly* const children = childrenOf(node);
    // All children are compared before the walk goes deeper, so a child is preferred to a
    // grandchild of the same name.
    for (dvfAssembly* child = children; child; child = drcpHooks.assemblyNext(child)) {
      if (dpgStricmp(dpgEmptyIfNull(drcpHooks.assemblyName(child)), name) != 0) continue;
      if (!isSearch) drcpHooks.assemblyAddState(child, item);
      return child;
    }
    if (dvfAssembly* found = drcpTreeVisitNamedItems(children, name, isSearch, item)) return found;
  }
  return nullptr;
}
