// Tests of annotations in shape files: how levels of detail are converted, and the texts in old
// files.
#include "structure/dvf/markup/markup.h"

#include <gmock/gmock.h>

#include "foundation/dfu/file.h"
#include "foundation/dpg/error.h"
#include "foundation/dpg/string_table.h"
#include "foundation/dpg/value.h"
#include "mesh/dot/group.h"
#include "mesh/dot/lod.h"
#include "mesh/dot/octree.h"
#include "mesh/dot/triangle.h"
#include "mesh/dot/vertex.h"
#include "structure/dapp/appearance.h"
#include "structure/dvf/assembly/assembly.h"
#include "structure/dvf/file.h"
#include "structure/dvf/shapes/attribute_group.h"
#include "structure/dvf/shapes/body.h"
#include "structure/dvf/shapes/shape.h"
#include "structure/dvf/test_bare_file.h"
#include "writers/ol/markup_text.h"
#include "writers/ol/writer.h"
#include "writers/test_bytes.h"

using testing::HasSubstr;
using testing::Not;

namespace {

// A node with one planar markup.
struct OlMarkup : testing::Test, dvfTestBareFile {
  // The tests search the file as text, so ASCII output is the default here; a test that needs the
  // binary form clears that flag again. The markup is created from the shape, but it also has to
  // be added to the container of a body, because the writer finds annotations only through their
  // container.
  OlMarkup() {
    file.outputFlags = DVF_OUTPUT_ASCII_OL | DVF_OUTPUT_ANNOT_PLANAR;
    node = dvfAssemblyCreate();
    dvfAssemblySetShapeFileName(node, "note.???");
    dvfShape* shape = dvfAssemblyCreateShape(node);
    markup = dvfMarkupCreatePlanar(shape);
    dvfBody* body = dvfShapeFindBody(shape, DVF_BODY_DATUM, 0, nullptr);
    dvfContainerAddAnnotation(dvfBodyLodGetContainer(dvfBodyGetLod(body, 0), 0), markup);
  }
  ~OlMarkup() override { dvfAssemblyDelete(node); }

  // Adds a triangle at `x`, by which it can be recognised.
  dotGroup* addGroup(dvfMarkupLodType type, float x) {
    // The level is requested with true, so that the first group of a type brings its level into
    // being. The corners are (x, 0, 0), (x, 1, 0) and (x, 0, 1), so any one of them tells which
    // group a triangle came from.
    dotGroup* group = dotGroupCreate();
    dotLodAddGroup(dvfMarkupGetLod(markup, type, true), group);
    dotVertex* corners[3];
    for (int i = 0; i < 3; i++) {
      const float point[3] = {x, float(i == 1), float(i == 2)};
      corners[i] = dotOctreeInsertVertex(node->shape->octree, DOT_VERTEX_PLAIN, point, nullptr,
                                         nullptr, nullptr, nullptr);
    }
    dotGroupAddTriangle(node->shape->octree, group, corners[0], corners[1], corners[2]);
    return group;
  }
  std::string written(int (*write)(dvfFile*, dvfAssembly*), const char* name = "note.ol") {
    EXPECT_EQ(write(&file, node), 0);
    return folder.read(name);
  }

  dvfAssembly* node;
  dvfMarkup* markup;
};

// Returns the decal offset and the `x` of each mesh, in the order of the file.
std::string meshes(const std::string& text) {
  // Vertices are gathered over the whole text first, because the triangles refer to them by index,
  // counted from 0. Each mesh is then known by the first corner of its first triangle.
  std::string result;
  std::vector<std::string> vertices;
  for (size_t at = text.find(" vertex ("); at != text.npos; at = text.find(" vertex (", at + 1)) {
    const size_t start = text.find("{ ", at) + 2;
    vertices.push_back(text.substr(start, text.find(',', start) - start));
  }
  for (size_t at = text.find("decalOffset"); at != text.npos;
       at = text.find("decalOffset", at + 1)) {
    const size_t indices = text.find("triangle {", at) + 10;
    // The 14 characters are "decalOffset" and the " { " after it. Just one digit is taken, which
    // is enough for the offsets 0 to 2.
    result += text.substr(at + 14, 1) + " " + vertices[std::stoul(text.substr(indices))] + ", ";
  }
  return result;
}

TEST_F(OlMarkup, IsOneLevelInTheFileAndStaysThreeInTheModel) {
  addGroup(DVF_MARKUP_LOD_LEADERS, 10);
  dotLod* leaders = dvfMarkupGetLod(markup, DVF_MARKUP_LOD_LEADERS, false);
  leaders->hasCentre = true;  // here the centre is the normal of the plane
  leaders->centre[2] = 1;
  addGroup(DVF_MARKUP_LOD_TEXT, 21);
  addGroup(DVF_MARKUP_LOD_TEXT, 20);
  dotGroup* head = addGroup(DVF_MARKUP_LOD_ARROWS, 30);
  markup->kind |= DVF_MARKUP_HAS_POINT;
  markup->point[0] = 7;

  const std::string withAnchor = written(dvfOlWriteV9);
  // Groups of the leaders' level keep their order, while those of the other levels are each put in
  // front. From 10 the order grows to 20 10, then 21 20 10, then 30 21 20 10. The offset is the
  // type of the level the group came from.
  EXPECT_EQ(meshes(withAnchor), "2 30, 1 21, 1 20, 0 10, ");
  EXPECT_THAT(withAnchor, HasSubstr("reference { 7, 0, 0 }"));
  // Writing links and changes copies of levels and groups. If it touched the model, the second
  // file would differ, or the head would have a new offset.
  EXPECT_EQ(written(dvfOlWriteV9), withAnchor);
  EXPECT_EQ(leaders->centre[2], 1);
  EXPECT_EQ(head->lod, dvfMarkupGetLod(markup, DVF_MARKUP_LOD_ARROWS, false));
  EXPECT_EQ(head->decalOffset, 0);

  // A markup with leaders needs no anchor. The leaders refer to the meshes of their arrow heads.
  const double points[2][3] = {{0, 0, 0}, {1, 0, 0}};
  dvfMarkupLeader* leader = dvfMarkupAddLeader(markup, 1, 0, nullptr, 2, points);
  leader->flags |= DVF_LEADER_ARROWS;
  leader->startArrowGroup = head;
  const std::string withLeader = written(dvfOlWriteV9);
  EXPECT_THAT(withLeader, HasSubstr("referenceSet { 0 }"));
  // The arrow head is the frontmost mesh, so its index is 0. The end of the leader has no head,
  // which gives -1.
  EXPECT_THAT(withLeader, HasSubstr("meshIndex { 0, -1 }"));
}

TEST_F(OlMarkup, WithoutTextsKeepsItsAnchor) {
  addGroup(DVF_MARKUP_LOD_LEADERS, 10);
  // The member in the model doesn't decide: the written level takes its centre from the markup's
  // point, and only if the markup is flagged as having one.
  dvfMarkupGetLod(markup, DVF_MARKUP_LOD_LEADERS, false)->hasCentre = true;
  EXPECT_THAT(written(dvfOlWriteV9), HasSubstr("referenceSet { 0 }"));
}

TEST_F(OlMarkup, SharesTextsThatComeTwice) {
  file.outputFlags &= ~DVF_OUTPUT_ASCII_OL;
  const auto contents = [&] {
    // The numbers at 26, 34 and 42 are the bounds of two adjoining compressed parts, so each
    // length is a difference. Both parts are unpacked and joined before the search.
    const std::string bytes = written(dvfOlWriteV9);
    return inflated(std::string_view(bytes).substr(numberAt(bytes, 26),
                                                   numberAt(bytes, 34) - numberAt(bytes, 26))) +
           inflated(std::string_view(bytes).substr(numberAt(bytes, 34),
                                                   numberAt(bytes, 42) - numberAt(bytes, 34)));
  };
  dpgValueListSet(&markup->properties, "first", dpgValueCreateString("once"));
  EXPECT_THAT(contents(), HasSubstr("once"));
  dpgValueListSet(&markup->properties, "second", dpgValueCreateString("once"));
  const std::string shared = contents();
  // Both searches also agree if nothing is found, so this relies on the check above that the text
  // can be found in these parts.
  EXPECT_EQ(shared.find("once"), shared.rfind("once"));
}

TEST_F(OlMarkup, ThumbnailsSuitTheViewer) {
  addGroup(DVF_MARKUP_LOD_TEXT, 20);
  EXPECT_THAT(written(dvfOlWriteThumbnail, "note.kst"), testing::StartsWith("KVR-OL09"));
  file.outputFlags &= ~DVF_OUTPUT_ANNOT_PLANAR;
  EXPECT_THAT(written(dvfOlWriteThumbnail, "note.kst"), testing::StartsWith("KVR-OL08"));
}

TEST_F(OlMarkup, ResultsOfAnAnalysisStandBesideTheVertices) {
  dvfAttributeGroup* loadCase = dvfAttributeGroupCreate();
  dvfAttributeGroupSetName(loadCase, "KS_Load_Case_1");
  dvfAssemblyAddAttributeGroup(node, loadCase);
  const dotGroup* group = addGroup(DVF_MARKUP_LOD_TEXT, 20);
  dotVertex* const* corners = group->triangles->corners;
  const float stresses[] = {3, -5, 4};
  for (int i = 0; i < 2; i++) {
    // The name has to equal that of the attribute group. The lowest value is at the second corner,
    // so neither limit can simply be the first value.
    dotVertexSetAttribute(corners[i], "KS_Load_Case_1", 1, 1, 0, &stresses[i]);
  }
  EXPECT_THAT(written(dvfOlWriteV9), Not(HasSubstr("vertexAttribute")));  // one corner has no value
  dotVertexSetAttribute(corners[2], "KS_Load_Case_1", 1, 1, 0, &stresses[2]);
  const std::string text = written(dvfOlWriteV9);
  EXPECT_THAT(text, HasSubstr("value { 3, -5, 4 }"));
  EXPECT_THAT(text, HasSubstr("minimum { -5 }"));
  EXPECT_THAT(text, HasSubstr("maximum { 4 }"));
}

TEST(OlMarkupText, ForOldViewers) {
  const struct {
    const char* text;
    const char* old;
    // The last error code after the conversion, or 0. Text is still returned after an error:
    // "a%#b" loses just the code. A number before a letter says how many characters belong to the
    // code, and is capped at the length of the text, so the very long one can't overflow.
    int error;
  } cases[] = {
      {"x%+2%#y", R"(x\\S2^;y)", 0},
      {"%-i%#", R"(\\S^i;)", 0},
      {"%+1%-2%#", R"(\\S1^2;)", 0},
      {"a%+b", R"(a\\Sb)", 11143},
      {"a%#b", "ab", 11142},
      {"10%1SD, %1SA%|", "10\u00b0, %%SA%%v", 0},
      {"%1Fp%LS{0.32}100%%", "100%", 0},
      {R"(c:\\temp\\)", R"(c:\\%%Ztemp\\)", 0},
      {"50%99999999999999999999Sx", "50%%Sx", 0},
      {"%", "", 0},
  };
  for (const auto& c : cases) {
    SCOPED_TRACE(c.text);
    // Without this, the code of a failed case would still be there for the next one that expects
    // 0.
    dpgErrorClearLast();
    EXPECT_EQ(ol::textInOldCodes(c.text), c.old);
    EXPECT_EQ(dpgErrorGetLastCode(), c.error);
  }
  EXPECT_EQ(ol::textWithSigns("10%1SD%1SP1%1SA"), "10\u00b0\u00b11%1SA");
}

}  // namespace
