// The assembly walk: each component becomes a node below the assembly's, converted in place, made
// an instance of a definition that is converted once, or left as a reference to its file.
//
// The walk itself is the pass dtarnAssemblyConvertComponents (passes.inc).
#pragma once

#include <cstdint>

#include "host/interface/zem.h"

struct dtarnFile;
struct dtarnModel;

// A question that the host answers with a flag: dtarnComponentIs(ZemAsmcompIsEmbedded, feature). No
// when it can't say.
inline bool dtarnComponentIs(int (*question)(const ZemFeature*, int*), const ZemFeature* feature) {
  int flag = 0;
  return question(feature, &flag) == 0 && flag == 1;
}

// One component; `data` is the job. Always 0, so that the walk goes on.
int dtarnFileConvertAssemblyComponent(const ZemModelitem* feature, int status, void* data);

// Fills the record of a component: names, model, classification. 0 or -1 (reported).
int dtarnModelGetComponentInfo(dtarnFile* job, dtarnModel* parent, const ZemModelitem* feature,
                               dtarnModel* child);

// The names alone, of a component whose model isn't loaded. Likewise.
int dtarnModelGetFilePathAndNames(dtarnFile* job, dtarnModel* parent, const ZemModelitem* feature,
                                  dtarnModel* child);

// Loads a component alone, through a representation that leaves out all others. 0 or -1 (reported).
int dtarnComponentExcludeRetrieve(dtarnFile* job, dtarnModel* parent, const ZemModelitem* feature,
                                  dtarnModel* child);

// Places the component's node in that of its parent.
void dtarnComponentSetTransform(dtarnFile* job, dtarnModel* parent, dtarnModel* child,
                                int32_t featureId);
