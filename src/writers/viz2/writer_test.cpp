/*
 * Writes a small square with dbgfShapeWrite and dbgfMaterialWrite, reads the files back and
 * compares them with expected text or bytes. The fixture builds the shape anew for each test,
 * which then changes the body, its levels or its appearance before writing. Files are binary
 * unless a test sets DVF_OUTPUT_ASCII_OL. The name "a:b" contains a colon so that the tests see
 * its replacement in both kinds of file.
 */
#include "writers/viz2/writer.h"

#include <gmock/gmock.h>

#include "foundation/dpg/charset.h"
#include "mesh/dot/group.h"
#include "mesh/dot/lod.h"
#include "mesh/dot/octree.h"
#include "mesh/dot/vertex.h"
#include "writers/test_bytes.h"
#include "writers/test_product.h"

namespace {

// A square of two triangles in the plane z = 0, facing up, with the appearance "a:b".
struct Viz2 : testing::Test, TestShape {
  Viz2() {
    const float red[3] = {1, 0, 0};
    appearance = dappFileGetColourAppearance(file->appearances, red);
    dappAppearanceSetName(appearance, "a:b");
    shape = dvfAssemblyCreateShape(node);
    body = dvfShapeFindBody(shape, DVF_BODY_SOLID, 0, nullptr);
    addSquare(0, kLodNoFarLimit);
  }

  dotGroup* addSquare(float nearDist, float farDist) {
    // A level with the same distances is found again rather than added, which a later test uses to
    // reach the fixture's own level.
    dotLod* lod = dotLodSetFindOrAddLod(dvfBodyGetLodSet(shape, body), nearDist, farDist, nullptr);
    dotGroup* group = dotLodGetGroup(lod, appearance, DOT_VERTEX_NORMAL);
    const float up[3] = {0, 0, 1};
    // The order suits a strip: corners 0, 1, 2 and then 1, 3, 2 both turn counterclockwise seen
    // from above.
    const float corners[4][3] = {{0, 0, 0}, {1, 0, 0}, {0, 1, 0}, {1, 1, 0}};
    dotVertex* v[4];
    for (int i = 0; i < 4; i++) {
      v[i] = dotOctreeInsertVertex(shape->octree, DOT_VERTEX_NORMAL, corners[i], up, nullptr,
                                   nullptr, nullptr);
    }
    dotGroupAddTristrip(shape->octree, group, 4, v);
    return group;
  }

  std::string write(const char* name) {
    EXPECT_EQ(dbgfShapeWrite(file.get(), node), 0);
    return file.read(std::string("out/") + name);
  }

  dappAppearance* appearance;
  dvfShape* shape;
  dvfBody* body;
};

TEST_F(Viz2, Text) {
  body->kind = DVF_BODY_OTHER;
  file->outputFlags |= DVF_OUTPUT_ASCII_OL;
  // The sphere has its centre in the middle of the square, and its radius is half the diagonal,
  // 0.707107. The pool has the vertices in another order than they were inserted, but indices 3,
  // 0, 2, 1 lead back to the corners in their original order.
  EXPECT_EQ(write("frame.vgf"), R"(KVR-VIZ2
HEADER
(
  VERSION=2:08;
  UNIT=m;
)
{
}

BOUNDARY
{
  BBOX {0,0,0,1,1,0,0,0,0}
  SPHERE {0.5,0.5,0,0.707107}
}
OBJECT
(
)
{
  GEOGROUP 
  (
    F_MATERIAL="frame:a_|_b";
    B_MATERIAL=F_MATERIAL;
    VERTEX=NORMALS ;
  )
  {
    PMESH {
      VERTEX_POOL {
        {1, 0, 0, 0, 0, 1}
        {1, 1, 0, 0, 0, 1}
        {0, 1, 0, 0, 0, 1}
        {0, 0, 0, 0, 0, 1}
      }
      STRIP_LIST {
        3, 0, 2, 1
      }
    }
  }
}
)");
}

TEST_F(Viz2, BlocksTellTheirSizes) {
  const std::string bytes = write("frame.bgf");
  // The length is given because the bytes contain zeros, at the first of which the string would
  // otherwise end.
  ASSERT_EQ(bytes.substr(0, 20), std::string("KVR-BIZ2\x03\x00\x09"
                                             "\x02\x20\x02\x02\x08\x09\x20\x01\x01",
                                             20));
  const size_t object = 20 + 3 + 58;             // after the boundary
  EXPECT_EQ(numberAt(bytes, object, 2), 0x40u);  // one byte for the length
  // The object's head takes 3 bytes, two for the token and one for the length. Its content and 3
  // closing bytes must then reach exactly to the end of the file.
  EXPECT_EQ(object + 3 + numberAt(bytes, object + 2, 1) + 3, bytes.size());
  EXPECT_EQ(bytes.substr(bytes.size() - 3), std::string("\x05\0\0", 3));
  // Writing must leave the model as it was, or the second file would differ.
  EXPECT_EQ(write("frame.bgf"), bytes) << "a second time";
}

// The edge is visible at every distance; the face changes at 50 and disappears at 80.
TEST_F(Viz2, LevelsShowWhatCoversThem) {
  dotLod* first = body->lodSet->lods;
  first->farDist = 50;
  addSquare(50, 80);
  file->outputFlags |= DVF_OUTPUT_ASCII_OL;
  std::string text = write("frame.vgf");
  EXPECT_NE(text.find("  LOD (DISTANCE= 0, 50) \n  {\n    GEOGROUP"), std::string::npos) << text;
  EXPECT_NE(text.find("  LOD (DISTANCE= 50, 80) \n"), std::string::npos) << text;

  // Now the first square has no far limit and overlaps the second, which ends at 80. From there on
  // the first one is alone and needs a level of its own.
  first->farDist = kLodNoFarLimit;
  text = write("frame.vgf");
  EXPECT_NE(text.find("  LOD (DISTANCE= 80, -1) \n"), std::string::npos) << text;
}

TEST_F(Viz2, BodiesStandWhereTheyWereMoved) {
  body->transform[0] = -1;  // a mirror, which reverses the orientation of triangles
  // Together with the mirror this maps x to 5 - x in the plane z = 0, so the square reaches from 4
  // to 5.
  body->transform[12] = 5;
  body->transform[8] = 1;  // slants what stands on the face, but not the face
  file->outputFlags |= DVF_OUTPUT_ASCII_OL;
  const std::string text = write("frame.vgf");
  EXPECT_NE(text.find("BBOX {4,0,0,5,1,0,"), std::string::npos) << text;
  // The corner (1, 0, 0) moves to x = 4. Its normal must stay upright: treated like a direction in
  // the body, it would become (1, 0, 1) by the slant.
  EXPECT_NE(text.find("{4, 0, 0, 0, 0, 1}"), std::string::npos) << text;
  // Reversing the four indices of the strip would keep its orientation, so that can't make up for
  // the mirror, and no strip is expected.
  EXPECT_EQ(text.find("STRIP_LIST"), std::string::npos) << text;
}

TEST_F(Viz2, Materials) {
  dappTexture* texture = dappTextureCreate();
  dappTextureSetName(texture, "wood.png");
  texture->minify = 3;
  // Beyond the last known filter, 5, to provoke the error. The file must still be written, with an
  // empty MAGNIFY entry.
  texture->magnify = 9;
  texture->clampU = 1;
  appearance->diffuseTexture = dappFileAddTexture(file->appearances, texture);
  appearance->material->opacity = 0.5;
  file->outputFlags |= DVF_OUTPUT_ASCII_OL;
  ASSERT_EQ(dbgfMaterialWrite(file.get(), file->appearances), 0);
  EXPECT_STREQ(dpgErrorGetLastText(), "Unknown magnify type (9)\n");
  const std::string text = file.read("out/frame.vmf");
  // Comparing up to the end of the file also checks that textures precede materials and that
  // defaults, here the emissive colour and WRAP_V, are left out.
  EXPECT_EQ(text.substr(text.find("TEXTURE(")), R"(TEXTURE(NAME="frame_texture_1")
{

  MAP {"wood.png"}
  MINIFY {TRILINEAR}
  MAGNIFY {}
  WRAP_U {CLAMP}
}

MATERIAL(NAME="a_|_b")
{

  TEXTURE {"frame_texture_1"}
  AMBIENT{1, 0, 0}
  DIFFUSE {0.85, 0, 0}
  SPECULAR{0.8, 0.8, 0.8, 32}
  OPACITY {0.5, 0.5, 0.5}
}

)");
}

TEST_F(Viz2, MaterialsHaveDifferentNamesInAllLanguages) {
  dpgLanguageSet(DPG_LANGUAGE_GERMAN);
  // The German character set has one byte for "ü" but no "红", which must stay in UTF-8 so that
  // such names remain distinct.
  EXPECT_EQ(dbgfMaterialReference(file.get(), "grün"), "frame:gr\xfcn");
  EXPECT_EQ(dbgfMaterialReference(file.get(), "红"), "frame:红");
  // The language applies to the whole process, so later tests need the default back.
  dpgLanguageSet(DPG_LANGUAGE_DEFAULT);
}

TEST_F(Viz2, MaterialsStandInOneOrderWheneverShapesAreWritten) {
  // A group without an appearance makes the shape writer add "ksAppearanceDefault".
  dotLodSetFindOrAddLod(dvfBodyGetLodSet(shape, body), 0, kLodNoFarLimit, nullptr)
      ->groups->appearance = nullptr;
  file->outputFlags |= DVF_OUTPUT_ASCII_OL;
  write("frame.vgf");
  const float blue[3] = {0, 0, 1};
  // Created after the default appearance, yet it must come before it in the file.
  dappAppearanceSetName(dappFileGetColourAppearance(file->appearances, blue), "blue");
  ASSERT_EQ(dbgfMaterialWrite(file.get(), file->appearances), 0);
  const std::string text = file.read("out/frame.vmf");
  const size_t last = text.find("\"ksAppearanceDefault\"");
  EXPECT_NE(last, std::string::npos) << text;
  // This also fails if "blue" is missing, since npos is greater than any position.
  EXPECT_LT(text.find("\"blue\""), last) << text;
}

TEST_F(Viz2, AFullDiskFailsTheJob) { expectFailureOnAFullDisk(dbgfShapeWrite, "frame.bgf"); }

}  // namespace
