/*
 * Compares whole .gbf files, byte by byte, with the layout that the writer promises. The fixture
 * makes a shape with one group and four vertices; a test adds triangles or lines to the group,
 * writes the node and looks at the file or its absence.
 */
#include "writers/gbf/writer.h"

#include <gtest/gtest.h>

#include "mesh/dot/group.h"
#include "mesh/dot/lod.h"
#include "writers/test_bytes.h"
#include "writers/test_product.h"

namespace {

struct Gbf : testing::Test, TestShape {
  Gbf() {
    shape = dvfAssemblyCreateShape(node);
    dotLodSet* set = dvfBodyGetLodSet(shape, dvfShapeFindBody(shape, DVF_BODY_SOLID, 0, nullptr));
    const float colour[3] = {0.5, 0.25, 1};
    dappAppearance* appearance = dappFileGetColourAppearance(file->appearances, colour);
    // Sets the exact colour, so that the file must contain 3f000000, 3e800000 and 3f800000 for
    // 0.5, 0.25 and 1.
    std::copy_n(colour, 3, appearance->material->diffuse);
    group = dotLodGetGroup(dotLodSetFindOrAddLod(set, 0, kLodNoFarLimit, nullptr), appearance, 0);
    for (int i = 0; i < 4; i++) {
      // Gives p (0,0,0), q (1,1,0), r (2,0,0) and s (3,0,0).
      const float position[3] = {float(i), float(i == 1), 0};
      corners[i] = dvfAssemblyAddVertex(file.get(), node, 0, position, nullptr, nullptr, nullptr);
    }
  }

  dvfShape* shape;
  dotGroup* group;
  dotVertex* corners[4];  // p, q, r and s
};

TEST_F(Gbf, Layout) {
  dotGroupAddTriangle(shape->octree, group, corners[2], corners[1], corners[3]);
  // The first triangle in the list now.
  dotGroupAddTriangle(shape->octree, group, corners[0], corners[1], corners[2]);
  ASSERT_EQ(dvfGbfShapeWrite(file.get(), node), 0);
  // The triangle p, q, r comes first and is numbered backwards, so the positions are r, q, p, s.
  // The triangles then read 2 1 0 and, for r, q, s, 0 1 3.
  EXPECT_EQ(hexOf(file.read("out/frame.gbf")),
            "fe0003000000010006"
            "0009"
            "00020002"
            "00000002"
            "4731"
            "00030003"
            "3f000000"
            "3e800000"
            "3f800000"
            "0005"
            "00000001"
            "0001"
            "00000004"
            "40000000"
            "00000000"
            "00000000"
            "3f800000"
            "3f800000"
            "00000000"
            "00000000"
            "00000000"
            "00000000"
            "40400000"
            "00000000"
            "00000000"
            "00000008"
            "00000003"
            "00000002"
            "00000001"
            "00000000"
            "00000003"
            "00000000"
            "00000001"
            "00000003");
}

TEST_F(Gbf, LinesAloneGiveNoFile) {
  // The group exists but has no triangles, so it must not count as content.
  dotGroupAddLine(shape->octree, group, corners[0], corners[1]);
  EXPECT_EQ(dvfGbfShapeWrite(file.get(), node), 0);
  EXPECT_FALSE(file.temporary.has("out/frame.gbf"));
  EXPECT_TRUE(node->flags & DVF_ASSEMBLY_NO_TRIANGLES);
}

}  // namespace
