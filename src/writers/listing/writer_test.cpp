/*
 * Writes the listing of a small product, a frame with two bolts, and checks the lines. The first
 * test compares the complete text; the others change flags, shapes or relations first and look for
 * single lines or names.
 */
#include "writers/listing/writer.h"

#include <gtest/gtest.h>

#include "structure/dvf/shapes/attribute_group.h"
#include "writers/test_product.h"

namespace {

struct Listing : testing::Test, TestProduct {
  Listing() : TestProduct(nullptr) {}
};

TEST_F(Listing, Lines) {
  // A colon would end the field, so the name becomes Size_mm; in the value only the line feed is
  // replaced. The attribute belongs to the definition, so both bolts list it.
  dvfItemAddAttribute(file.get(), &bolt->attributes, "Size:mm", "6\n8");
  // A quarter turn about z and a shift of 0.25 along x, listed as 1.570796 radians and 25
  // centimetres.
  const double turned[16] = {0, 1, 0, 0, -1, 0, 0, 0, 0, 0, 1, 0, 0.25, 0, 0, 1};
  std::copy_n(turned, 16, placed[1]->transform);
  ASSERT_EQ(dvfPsWrite(file.get()), 1);
  EXPECT_EQ(file.read("out/_ps"), R"(1 COMPONENT-NAME frame_1
1 CLASS-NAME frame.asm
1 INSTANCE 1
1 PARENT-NAME NULL
1 COMPONENT-ORDER 1
1 ITEM-NAME
2 COMPONENT-NAME bolt_1
2 CLASS-NAME bolt
2 INSTANCE 1
2 PARENT-NAME frame_1
2 COMPONENT-ORDER 2
2 ORIENTATION 0.0 0.0 0.0 0.0 0.0 0.0
2 ITEM-NAME FRAME.FRAME_2
1 ATTRIBUTE bolt_1:CLASS:Size_mm:6 8:0:1:1
3 COMPONENT-NAME bolt_2
3 CLASS-NAME bolt
3 INSTANCE 2
3 PARENT-NAME frame_1
3 COMPONENT-ORDER 1
3 ORIENTATION 25.000000 0.000000 0.000000 0.000000 0.000000 1.570796
3 ITEM-NAME FRAME.FRAME_2
2 ATTRIBUTE bolt_2:CLASS:Size_mm:6 8:0:1:1
)");
}

TEST_F(Listing, ALinkedProductHasItsShapeAsAPart) {
  dvfAssemblySetShapeFileName(file->top, "_pd.\?\?\?");
  bolt->flags |= DVF_ASSEMBLY_NO_TRIANGLES;
  file->outputFlags |= DVF_OUTPUT_LINK;
  ASSERT_EQ(dvfPsWrite(file.get()), 1);
  const std::string text = file.read("out/_ps");
  EXPECT_NE(text.find("1 ITEM-NAME\n2 COMPONENT-NAME ADAPTER_PART\n"), std::string::npos) << text;
  EXPECT_NE(text.find("2 PARENT-NAME frame_1\n"), std::string::npos) << text;
  EXPECT_NE(text.find("2 ITEM-NAME FRAME\n"), std::string::npos) << text;
  // The added part takes position 1, so the two bolts are numbered 3 and 2.
  EXPECT_NE(text.find("3 COMPONENT-ORDER 3\n"), std::string::npos) << text;
  EXPECT_NE(text.find("3 ITEM-NAME\n"), std::string::npos) << "there is no file of it: " << text;
}

// Nothing in a listing can be hidden.
TEST_F(Listing, SubstitutesAndHiddenComponentsCanBeLeftOut) {
  // Counts the frame without looking for it, plus the bolts found.
  const auto count = [&] {
    EXPECT_EQ(dvfPsWrite(file.get()), 1);
    const std::string text = file.read("out/_ps");
    return 1 + (text.find("bolt_1\n") != std::string::npos) +
           (text.find("bolt_2\n") != std::string::npos);
  };
  placed[0]->displayFlags = DVF_HIDE_SELF | DVF_HIDE_CHILDREN;
  EXPECT_EQ(count(), 3);
  file.set("adapter/convInvisibleLayer", "0");
  EXPECT_EQ(count(), 2);
  placed[1]->relation = DVF_RELATION_SUBSTITUTE;
  EXPECT_EQ(count(), 1);
}

}  // namespace
