// Builds the structure of an assembly and finds its nodes. Only programs outside the repository use
// this header.
//
// Add the models first, then the top node, then the components from the top down. A path consists
// of component ids, beginning with that of a child of the top node. An empty path means the top
// node.
#pragma once

#include <span>

#include "neutral/schema/assembly.h"
#include "neutral/schema/parameters.h"

bool hasModel(ND_AsmStructure_l05& structure, const xstring& key);
bool isEmpty(ND_AsmStructure_l05& structure);  // without a top node or models

// Adds a model to the structure of an assembly, under a key such as "BOLT.PRT". Does nothing when
// the structure already has a model with this key.
void addModel(ND_AsmStructure_l05_i& structure, const xstring& key,
              const xrchandle<ND_AsmStructModel_L05>& model);
// Creates the top node of the assembly, unless there is one already. `key` must be that of a model
// in the structure.
void setTopModel(ND_AsmStructure_l05_i& structure, const xstring& key);
// Adds a component to the assembly. `key` is that of its model. `path` leads to the new component:
// its last id is the component's own, and the ids before lead to the node below which the component
// is added. Does nothing when that node doesn't exist.
void addNode(ND_AsmStructure_l05& structure, const xstring& key, std::span<const int> path,
             const xrchandle<ND_ParamSet_K01>& parameters);

// Returns the node to which a path of component ids leads, or null. If there are several, returns
// the first one.
xrchandle<ND_AsmStructNode_L05> findNodeByPath(ND_AsmStructure_l05& structure,
                                               std::span<const int> path);
xrchandle<ND_AsmStructNode_L05> findChildByCompID(const xrchandle<ND_AsmStructNode_L05>& node,
                                                  int componentId);
