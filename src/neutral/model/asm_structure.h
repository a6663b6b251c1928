// Building the structure of an assembly, and finding its nodes.
//
// First the models, then the top node, then the components from the top down. A path holds component ids
// from the children of the top node on; without an id it means the top node.
#pragma once

#include <span>

#include "neutral/schema/assembly.h"
#include "neutral/schema/parameters.h"

bool hasModel(ND_AsmStructure_l05& structure, const xstring& key);
bool isEmpty(ND_AsmStructure_l05& structure);  // without a top node or models

// The first model of a key stays.
void addModel(ND_AsmStructure_l05_i& structure, const xstring& key,
              const xrchandle<ND_AsmStructModel_L05>& model);
// Once, with the key of a model that is there.
void setTopModel(ND_AsmStructure_l05_i& structure, const xstring& key);
// Adds nothing when the node above isn't there. The last id of the path is the new node's own.
void addNode(ND_AsmStructure_l05& structure, const xstring& key, std::span<const int> path,
             const xrchandle<ND_ParamSet_K01>& parameters);

// The first one; null when there is none.
xrchandle<ND_AsmStructNode_L05> findNodeByPath(ND_AsmStructure_l05& structure,
                                               std::span<const int> path);
xrchandle<ND_AsmStructNode_L05> findChildByCompID(const xrchandle<ND_AsmStructNode_L05>& node,
                                                  int componentId);
