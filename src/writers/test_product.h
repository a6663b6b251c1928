// Helpers for tests of the writers: jobs whose files get their final names at once. TestShape has a
// single shape, TestProduct the assembly "frame", which contains the part "bolt" twice.
#pragma once

#include <gtest/gtest.h>

#include "foundation/dpg/error.h"
#include "structure/dapp/appearance.h"
#include "structure/dvf/shapes/body.h"
#include "structure/dvf/shapes/shape.h"
#include "structure/dvf/test_file.h"

struct TestOutput {
  TestOutput() {
    file->outputs.reset();
    file->outputDirectory = (file.folder + "/out").c_str();
    file->outputName = "frame";
  }

  dvfTestFile file;
};

// A job with a single node, whose shape is written to "out/frame" with the extension of the tested
// format.
struct TestShape : TestOutput {
  TestShape() { dvfAssemblySetShapeFileName(node, "frame.\?\?\?"); }

  // Adds a red triangle of width 1 and height 2 to the shape. Returns the face to which it belongs.
  dglFace* addRedTriangle() {
    const float red[3] = {1, 0, 0};
    file->context.appearance = dappFileGetColourAppearance(file->appearances, red);
    file.addTriangle(node, 1, 2);
    return node->shape->bodies->lods->containers->faces;
  }

  void expectFailureOnAFullDisk(int (*write)(dvfFile*, dvfAssembly*), const std::string& name) {
    const FullDisk disk(20);
    EXPECT_EQ(write(file.get(), node), -1);
    EXPECT_TRUE(std::string(dpgErrorGetLastText()).ends_with(name + "]: File too large\n"));
    EXPECT_FALSE(file.temporary.has("out/" + name));
  }

  dvfAssembly* node = file.addNode(file->rootLibrary, "part");
};

struct TestProduct : TestOutput {
  explicit TestProduct(const char* instanceName) {
    dvfAssemblySetName(file->top, "frame");
    dvfAssemblySetShapeFileName(bolt, "frame_2.\?\?\?");
    for (dvfAssembly*& node : placed) {
      node = file.addNode(file->rootDefinition, instanceName);
      dvfAssemblySetAssemblyInstance(node, bolt);
    }
  }

  dvfAssembly* bolt = file.addNode(file->rootLibrary, "bolt");
  dvfAssembly* placed[2];
};
