/*
 * Tests how a node's shape sets the tolerance of its file, and how the shapes of children are
 * merged into their parent's.
 */
#include <gtest/gtest.h>

#include "structure/dvf/assembly.h"
#include "structure/dvf/body.h"
#include "structure/dvf/shape.h"
#include "structure/dvf/test_file.h"
#include "structure/dvf/tolerance.h"

TEST(dvfAssembly, TheSizeOfAShapeSetsTheRelativeTolerance) {
  dvfTestFile file;
  file->toleranceFlags = DVF_TOLERANCE_RELATIVE;
  file->scale = 0.001;
  file->unitFlags = DVF_UNIT_SCALED;
  dvfAssemblyComputeModelSize(file.get(), file->top);  // without a shape: a warning
  file.addTriangle(file->top, 3000, 4000);
  dvfAssemblyComputeModelSize(file.get(), file->top);
  // The legs of 3000 and 4000 give a box with a diagonal of 5000, so 2.5 is expected.
  EXPECT_NEAR(dvfFileGetTolerance(file.get()), 5000 * 0.0005, 1e-6);
  EXPECT_EQ(file->stateFlags, 0u);
}

TEST(dvfAssembly, MergedShapesStandWhereTheirNodesDid) {
  dvfTestFile file;
  dvfAssembly* node = file.addNode(file->top, "node");
  dvfAssembly* child = file.addNode(node, "child");
  dvfAssembly* definition = file.addNode(file->top, "definition");
  file.addTriangle(definition, 3000, 4000);
  child->instanceOf = definition;
  child->transform[12] = 10;
  node->transform[12] = 100;  // places the merged shape too

  dvfAssemblyMergeChildShapes(file.get(), node, 0);
  EXPECT_EQ(node->shape, nullptr) << "nobody asked for it";
  node->mergeChildren = 1;
  dvfAssemblyMergeChildShapes(file.get(), node, 0);
  ASSERT_NE(node->shape, nullptr);
  // Only the child's own offset goes into the bodies. The node's 100 still applies on top; with
  // 110 here it would count twice.
  EXPECT_EQ(node->shape->bodies->transform[12], 10);
  // The definition isn't below `node`, so other components may show it and it keeps its shape.
  EXPECT_NE(definition->shape, nullptr);
  EXPECT_TRUE(node->secondFlags & DVF_ASSEMBLY_CHILDREN_MERGED);
}
