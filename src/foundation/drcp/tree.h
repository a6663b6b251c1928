// Finding components in the assembly tree by a path of ids, one id for each level. Recipes name
// components in this way.
//
// Nodes are accessed through hooks.h. A node without children of its own has the children of the
// node of which it is an instance.
#pragma once

#include <cstdint>

struct dvfAssembly;
struct dvfStateItem;

// Returns the node to which a path of ids leads, or null. `siblings` are the nodes at the level
// `firstLevel`; ids[0] is the id of one of them, ids[1] that of one of its children, and so on down
// to the level `count`.
dvfAssembly* drcpTreeFindIdPath(dvfAssembly* siblings, int32_t count, const int32_t* ids,
                                int32_t firstLevel);

constexpr int32_t kIdPathLevels = 100;

struct drcpIdPath {
  drcpIdPath* next;
  int32_t count;
  int32_t ids[kIdPathLevels];
};

// Finds all substitutes (components that only stand in for others) below the top level, and adds
// their paths to the front of `list`. `ids` is working memory for kIdPathLevels + 1 ids, one for
// each level from `depth` on; deeper nodes are left out. Always returns 1. The caller frees each
// entry of the list with free().
int drcpTreeCollectIdPaths(dvfAssembly* siblings, int32_t* ids, int32_t depth, drcpIdPath** list);

struct drcpIdPathText {
  drcpIdPathText* next;
  const char* path;  // "5:7:12"
};

// Sorts a list of paths to nodes of the assembly tree: first those to a node with children of its
// own, then those to a node that shows the children of another one, then the rest. Paths that lead
// nowhere are taken out of the list. All entries still belong to the caller.
drcpIdPathText* drcpTreeOrderByIdPath(drcpIdPathText* records, dvfAssembly* root);

// Returns the first component with this name below `siblings`, at any depth, or null. Case doesn't
// matter. Unless `isSearch` is set, also adds `item` to the component: saved presentations of the
// model, such as sections.
dvfAssembly* drcpTreeVisitNamedItems(dvfAssembly* siblings, const char* name, bool isSearch,
                                     dvfStateItem* item);
