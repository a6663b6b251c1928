// What tests of the structure writers share: the assembly "frame", which places the part "bolt" twice.
#pragma once

#include "structure/dvf/test_file.h"

struct TestProduct {
  explicit TestProduct(const char* instanceName) {
    file->outputs.reset();  // files come into place at once
    file->outputDirectory = (file.folder + "/out").c_str();
    file->outputName = "frame";
    dvfAssemblySetName(file->top, "frame");
    dvfAssemblySetShapeFileName(bolt, "frame_2.\?\?\?");
    for (dvfAssembly*& node : placed) {
      node = file.addNode(file->rootDefinition, instanceName);
      dvfAssemblySetAssemblyInstance(node, bolt);
    }
  }

  dvfTestFile file;
  dvfAssembly* bolt = file.addNode(file->rootLibrary, "bolt");
  dvfAssembly* placed[2];
};
