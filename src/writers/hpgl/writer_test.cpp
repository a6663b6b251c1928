/*
 * Draws small shapes as HP-GL/2 text and looks for the expected commands in it. Most tests fill
 * the top node of a new test file, under the appearance that the file's context holds at that
 * moment, and then let draw() run the writer and read the result back. The test of line types
 * hands a group straight to hpgl::Pens instead and checks only the header.
 */
#include "writers/hpgl/writer.h"

#include <gmock/gmock.h>

#include <bit>
#include <fstream>
#include <iterator>

#include "geometry/dgl/curve.h"
#include "geometry/dgl/edge_list.h"
#include "geometry/dgl/ms_curve.h"
#include "mesh/dot/group.h"
#include "mesh/dot/lod.h"
#include "mesh/dot/octree.h"
#include "structure/dapp/appearance.h"
#include "structure/dvf/assembly/assembly_details.h"
#include "structure/dvf/assembly/viewable.h"
#include "structure/dvf/journal/journal.h"
#include "structure/dvf/names/output_place.h"
#include "structure/dvf/shapes/body.h"
#include "structure/dvf/shapes/shape.h"
#include "structure/dvf/test_file.h"
#include "writers/hpgl/pens.h"

using testing::EndsWith;
using testing::HasSubstr;
using testing::Not;
using testing::StartsWith;

namespace {

class Hpgl : public testing::Test {
 protected:
  Hpgl() { file_.set("adapter/shapeDrawingHpglAcc", "10"); }  // the least accuracy allowed is 1000

  dappAppearance* look(float red, const char* pattern = nullptr, float length = 0) {
    const float colour[3] = {red, 0, 0};
    dappAppearance* appearance = dappAppearanceCreate();
    dappAppearanceSetName(appearance, std::to_string(red).c_str());
    appearance->material = dappFileGetColourMaterial(file_->appearances, colour);
    if (pattern) {
      dappImageRef* line = dappImageRefCreate();
      dappImageRefSetName(line, pattern);
      // Both values are stored as the bits of floats. The drawing shows them 1000 times as large:
      // 0.003 becomes 3.0000 and 0.0005 becomes 0.5000.
      line->values[0] = std::bit_cast<uint32_t>(length);
      line->values[1] = std::bit_cast<uint32_t>(0.0005f);
      appearance->imageRef = dappFileAddImageRef(file_->appearances, line);
    }
    return dappFileAddAppearance(file_->appearances, appearance);
  }
  void addLine(float x, float y, float z) {
    const float points[2][3] = {{0, 0, 0}, {x, y, z}};
    dotVertex* ends[2];
    for (int i = 0; i < 2; i++) {
      ends[i] =
          dvfAssemblyAddVertex(file_.get(), file_->top, 0, points[i], nullptr, nullptr, nullptr);
    }
    EXPECT_EQ(dvfAssemblyAddMeshPolyline(file_.get(), file_->top, 2, ends), 0);
  }
  std::string draw() {
    EXPECT_EQ(dvfHpglShapeWrite(file_.get(), file_->top), 0);
    // A node can have several drawings, so the last one in the list is taken as the one just
    // written.
    const dvfViewable* drawing = dvfAssemblyDetailsGet(file_->top).viewables;
    while (drawing->next) drawing = drawing->next;
    EXPECT_EQ(drawing->kind, DVF_VIEWABLE_DRAWING);
    const std::string path = dvfFileOutputPath(file_.get(), drawing->fileName, nullptr);
    std::ifstream written(dvfFileWrittenOutput(file_.get(), path), std::ios::binary);
    return {std::istreambuf_iterator<char>(written), {}};
  }

  dvfTestFile file_;
};

// The shape is flat along z and two units long, so one unit is drawn as 500.
TEST_F(Hpgl, DrawsEachColourWithItsPen) {
  file_->context.appearance = look(1);
  file_.addTriangle(file_->top, 2, 1);
  file_->context.appearance = look(0.5f, "D10U5", 0.003f);
  addLine(2, 1, 0);
  const std::string text = draw();
  EXPECT_THAT(text,
              StartsWith("\x1b"
                         "E;\x1b%0B;IN;IP;QL66;NP4;CR0,255,0,255,0,255;PC0,0,0,0PC1,254,254,254"));
  // D10U5 is 15 long in total, so the dash gets 10 / 15 = 66.6667 percent and the gap 33.3333.
  EXPECT_THAT(text, HasSubstr("UL1,66.6667,33.3333;LT;SP0;PW0.25;PA;"
                              "SC-0.000000,80.00000000,-0.000000,80.00000000,2;\n"));
  EXPECT_THAT(text, HasSubstr("PA0,0PDPM0PA1000,0,0,500,0,0PM2EPFPPU"));
  EXPECT_THAT(text, HasSubstr("PW0.5000LT1,3.0000,1PA0,0PDPA1000,500PU"));
  EXPECT_THAT(text, EndsWith(";\nSP0;EC;PG;\x1b"));
}

TEST_F(Hpgl, LooksAlongTheThinnestAxis) {
  // Each size has the extents 2, 1 and 0.5 in some order. Leaving out the axis with 0.5 gives 2 by
  // 1 units, so the same line is expected wherever the 0.5 stands. With both axes reversed, the
  // origin lands in the far corner and the line starts there.
  const struct {
    float size[3];
    const char* code;  // the recipe's code for the axes
    const char* line;
  } cases[] = {{{2, 1, 0.5f}, "-1", "PA0,0PDPA1000,500PU"},
               {{2, 0.5f, 1}, "-1", "PA0,0PDPA1000,500PU"},
               {{0.5f, 2, 1}, "-1", "PA0,0PDPA1000,500PU"},
               {{2, 1, 0.5f}, "18", "PA0,0PDPA1000,500PU"},
               {{2, 1, 0.5f}, "69", "PA1000,500PDPA0,0PU"}};  // both axes reversed
  for (const auto& c : cases) {
    SCOPED_TRACE(c.code);
    // Without this, the lines of earlier cases would stay in the shape and change its extents.
    if (file_->top->shape) dvfAssemblyDeleteShape(file_->top);
    file_.set("adapter/outputShapeDrawingAxis", c.code);
    addLine(c.size[0], c.size[1], c.size[2]);
    EXPECT_THAT(draw(), HasSubstr(c.line));
  }
}

// Triangles would cover the edges of faces. These edges have no colour of their own, and get the
// first one of the shape.
TEST_F(Hpgl, LeavesTrianglesOutOfAWireframe) {
  file_->context.appearance = look(1);
  file_.addTriangle(file_->top, 2, 1);
  const double start[3] = {0, 0, 0}, end[3] = {2, 1, 0};
  dglMSCurve* edge = dglMSCurveCreate(dglCurveCreateLine(start, end));
  dvfShape* shape = file_->top->shape;
  dvfContainer* container = dvfBodyLodGetContainer(dvfBodyGetLod(shape->bodies, 0), 0);
  dglEdgeListAdd(dvfContainerGetEdgeList(container), edge);
  ASSERT_TRUE(dglMSCurveBuildTessellation(shape->octree, nullptr, edge, file_->limits));
  const std::string text = draw();
  EXPECT_THAT(text, Not(HasSubstr("PM0")));
  // Pens 0 and 1 have fixed colours in the header, so the first colour of the shape gets pen 2.
  EXPECT_THAT(text, HasSubstr("SP2PA0,0PDPA1000,500PU"));
}

TEST_F(Hpgl, LineTypesAlternateDashesAndGaps) {
  // HP-GL/2 patterns begin with a dash. U5D10 therefore gets an empty dash first, then 5 / 15 and
  // 10 / 15. A dash of length 0 counts as 0.005, which is 0.0999 percent of 5.005. D0U0 has no
  // length to divide by and becomes one full dash.
  const struct {
    const char* pattern;
    const char* shares;
  } cases[] = {{"U5D10", "UL1,0.0000,33.3333,66.6667;"},
               {"D0U5", "UL1,0.0999,99.9001;"},
               {"D10X5U", "UL1,100.0000;"},
               {"D0U0", "UL1,100;"}};
  for (const auto& c : cases) {
    SCOPED_TRACE(c.pattern);
    hpgl::Pens pens;
    dotGroup group = {};
    group.appearance = look(1, c.pattern);
    pens.collect(&group);
    // The added semicolon ends the last command, so a match also proves that no further shares
    // follow.
    EXPECT_THAT(pens.header() + ";", HasSubstr(c.shares));
  }
}

// Lines that belong to no polyline must be drawn too.
TEST_F(Hpgl, DrawsLinesThatStandForThemselves) {
  addLine(2, 1, 0);
  dotGroup* group = file_->top->shape->octree->lodSets->lods->groups;
  ASSERT_TRUE(group->lines);
  // Only the polyline is removed, so the expected line can come only from the line's own record.
  dotGroupClearRecords(group, DOT_RECORDS_LINES);
  EXPECT_THAT(draw(), HasSubstr("PA0,0PDPA1000,500PU"));
}

// Bodies of a product in a single shape have their own places.
TEST_F(Hpgl, FitsTheSheetToBodiesInTheirPlaces) {
  addLine(2, 1, 0);
  // Elements 12 and 13 shift the body by 5 along x and y. If the sheet were fitted to the unmoved
  // points, the line would be off by 5 * 500 = 2500.
  for (int i : {12, 13}) file_->top->shape->bodies->transform[i] = 5;
  EXPECT_THAT(draw(), HasSubstr("PA0,0PDPA1000,500PU"));
}

TEST_F(Hpgl, NeedsAShape) { EXPECT_EQ(dvfHpglShapeWrite(file_.get(), file_->top), -1); }

}  // namespace
