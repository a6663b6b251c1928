// Paths of ids through the assembly tree: one id for each level, as a recipe names components.
//
// The nodes are reached through hooks.h. A node without children of its own has those of the node
// that it is an instance of.
#pragma once

#include <cstdint>

struct dvfAssembly;
struct dvfStateItem;

// The node that the ids of the levels `firstLevel` to `count` lead to, from one of `siblings`
// downwards; null when there is none. ids[0] belongs to `firstLevel`.
dvfAssembly* drcpTreeFindIdPath(dvfAssembly* siblings, int32_t count, const int32_t* ids,
                                int32_t firstLevel);

constexpr int32_t kIdPathLevels = 100;

struct drcpIdPath {
  drcpIdPath* next;
  int32_t count;
  int32_t ids[kIdPathLevels];
};

// Pushes the path of every substitute below the top level to the front of `list`. `ids`
// holds the current path, by depth, and has room for kIdPathLevels + 1. Deeper nodes are left out.
// Returns 1. The records are freed with free().
int drcpTreeCollectIdPaths(dvfAssembly* siblings, int32_t* ids, int32_t depth, drcpIdPath** list);

struct drcpIdPathText {
  drcpIdPathText* next;
  const char* path;  // "5:7:12"
};

// The records in a new order: those that lead to nodes with children, to instances, to the rest.
// Records that lead nowhere are left out; they stay the caller's.
drcpIdPathText* drcpTreeOrderByIdPath(drcpIdPathText* records, dvfAssembly* root);

// The first component of this name, in any case, at any depth below one of `siblings`; null without
// one. Unless `isSearch`, it gets `item`, a document with states.
dvfAssembly* drcpTreeVisitNamedItems(dvfAssembly* siblings, const char* name, bool isSearch,
                                     dvfStateItem* item);
