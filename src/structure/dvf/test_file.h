// For tests: a structure file of the model "frame.asm" and short ways to fill it.
#pragma once

#include <stdexcept>

#include "foundation/dpg/memory.h"
#include "foundation/drcp/recipe.h"
#include "structure/dapp/file.h"
#include "structure/dvf/assembly/assembly.h"
#include "structure/dvf/shapes/shape_add.h"
#include "structure/dvf/test_job.h"

class dvfTestFile : public dvfTestJob {
 public:
  dvfTestFile() : dvfTestJob("outputShape=0") { open("frame.asm"); }

  // Sets a value in the recipe. `path` leads to it: "adapter/prep" is the setting "prep" in the
  // section "adapter", and "prep/fine/rdup" the setting "rdup" in the group "fine" of the section
  // "prep".
  void set(const char* path, const char* value) {
    drcpNodeSetValuePath(file->recipe->root, path, value);
  }

  dvfAssembly* addNode(dvfAssembly* parent, const char* name) {
    dvfAssembly* node = dvfAssemblyCreate();
    dvfAssemblySetName(node, name);
    dvfAssemblyAddChild(parent, node);
    return node;
  }

  // Adds a triangle with corners at (0, 0, 0), (x, 0, 0) and (0, y, 0).
  void addTriangle(dvfAssembly* node, float x, float y) {
    const float points[3][3] = {{0, 0, 0}, {x, 0, 0}, {0, y, 0}};
    dotVertex* corners[3];
    for (int i = 0; i < 3; i++) {
      corners[i] = dvfAssemblyAddVertex(file, node, 0, points[i], nullptr, nullptr, nullptr);
    }
    if (dvfAssemblyAddMeshTriangle(file, node, corners) != 0) throw std::runtime_error("refused");
  }

  dvfFile* get() { return file; }
  dvfFile* operator->() { return file; }
};
