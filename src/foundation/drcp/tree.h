// Finding components in the assembly tree by a path of ids, one id for each level. Recipes name
// components in this way.
//
// Nodes are accessed through hooks.h. A node without children of its own has the children of the
// node of which it is an instance.
#pragma once

#include <cstdint>

struct dvfAssembly;
struct dvfStateItem;

// Returns the node to which a path of ids leads, or null. The path begins with one of
// `siblings`, which are at the level `firstLevel`, and ends at the level `count`; ids[0]
// belongs to `firstLevel`. Of several siblings with the same id, only the first one that has
// children is searched.
dvfAssembly* drcpTreeFindIdPath(dvfAssembly* siblings, int32_t count, const int32_t* ids,
                                int32_t firstLevel);

constexpr int32_t kIdPathLevels = 100;

struct drcpIdPath {
  drcpIdPath* next;
  int32_t count;
  int32_t ids[kIdPathLevels];
};

// Adds the path of each substitute below the top level to the front of `list`. `ids` holds the
// current path, one id for each depth, and has room for kIdPathLevels + 1 ids; deeper nodes are
// left out. Returns 1. The caller frees the records with free().
int drcpTreeCollectIdPaths(dvfAssembly* siblings, int32_t* ids, int32_t depth, drcpIdPath** list);

struct drcpIdPathText {
  drcpIdPathText* next;
  const char* path;  // "5:7:12"
};

// Sorts the records: first those whose path leads to a node with children, then those of instances,
// then the rest. Records whose path leads nowhere are taken out of the list. All records still
// belong to the caller.
drcpIdPathText* drcpTreeOrderByIdPath(drcpIdPathText* records, dvfAssembly* root);

// Returns the first component with this name below `siblings`, at any depth, or null. Case doesn't
// matter. Unless `isSearch` is set, the component gets the state document `item`.
dvfAssembly* drcpTreeVisitNamedItems(dvfAssembly* siblings, const char* name, bool isSearch,
                                     dvfStateItem* item);
