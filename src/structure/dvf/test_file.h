// For tests: a structure file of the model "frame.asm" and short ways to fill it.
#pragma once

#include "foundation/dpg/memory.h"
#include "foundation/drcp/recipe.h"
#include "structure/dapp/file.h"
#include "structure/dvf/assembly.h"
#include "structure/dvf/test_job.h"

class dvfTestFile : public dvfTestJob {
 public:
  dvfTestFile() : dvfTestJob("outputShape=0") { open("frame.asm"); }

  // "prep/fine/rdup" or, for the settings, "adapter/prep".
  void set(const char* path, const char* value) {
    drcpNodeSetValuePath(file->recipe->root, path, value);
  }

  dvfAssembly* addNode(dvfAssembly* parent, const char* name) {
    dvfAssembly* node = dvfAssemblyCreate();
    dvfAssemblySetName(node, name);
    dvfAssemblyAddChild(parent, node);
    return node;
  }

  dvfFile* get() { return file; }
  dvfFile* operator->() { return file; }
};
