// The assembly walk visits the components of an assembly. Each component gets a node below the
// assembly's node. The component's model is converted into that node, or converted once as a
// definition that several nodes share, or left as a reference to its file.
//
// The pass dtarnAssemblyConvertComponents (passes.inc) starts the walk.
#pragma once

#include <cstdint>

#include "host/interface/zem.h"

struct dtarnFile;
struct dtarnModel;

// Asks the host a yes/no question about a component, such as dtarnComponentIs(ZemAsmcompIsEmbedded,
// feature). Returns false when the host can't answer.
inline bool dtarnComponentIs(int (*question)(const ZemFeature*, int*), const ZemFeature* feature) {
  int flag = 0;
  return question(feature, &flag) == 0 && flag == 1;
}

// Converts one component. The host calls this function for each component of an assembly, with the
// job as `data`. Returns 0, so that the host continues even if the component fails, and -1 only
// after an exception.
int dtarnFileConvertAssemblyComponent(const ZemModelitem* feature, int status, void* data);

// Fills `child` with what must be known of a component before it is converted: its names, its
// model, and whether it is of a special kind, such as a harness (a bundle of cables). Returns 0 on
// success, -1 after it has reported an error.
int dtarnModelGetComponentInfo(dtarnFile* job, dtarnModel* parent, const ZemModelitem* feature,
                               dtarnModel* child);

// Fills `child` with the names of a component whose model isn't loaded. Returns 0 on success, -1
// after it has reported an error.
int dtarnModelGetFilePathAndNames(dtarnFile* job, dtarnModel* parent, const ZemModelitem* feature,
                                  dtarnModel* child);

// Returns whether an assembly may have changed its components, for example with a cut. That is so if
// it has a feature of the types in the recipe's "assyFeatList", or if an assembly above has changed
// it.
bool dtarnAssemblyMayChangeComponents(dtarnFile* job, const dtarnModel* assembly);

// Loads the model of a component that the host hasn't loaded yet. This is done with a temporary
// simplified representation that leaves out all other components. Returns 0 on success, -1 after it
// has reported an error.
int dtarnComponentExcludeRetrieve(dtarnFile* job, dtarnModel* parent, const ZemModelitem* feature,
                                  dtarnModel* child);

// Sets the transform of the component's node relative to the node of its parent.
void dtarnComponentSetTransform(dtarnFile* job, dtarnModel* parent, dtarnModel* child,
                                int32_t featureId);
