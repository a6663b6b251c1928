// Checks that a shape that is written, read and written again gives the same file.
#include <gtest/gtest.h>

#include "foundation/dpg/error.h"
#include "foundation/dpg/string_table.h"
#include "foundation/dpg/value.h"
#include "geometry/dgl/curve.h"
#include "geometry/dgl/edge_style.h"
#include "geometry/dgl/face.h"
#include "geometry/dgl/ms_curve.h"
#include "mesh/dot/group.h"
#include "mesh/dot/lod.h"
#include "mesh/dot/octree.h"
#include "mesh/dot/vertex.h"
#include "readers/ol/package.h"
#include "readers/ol/reader.h"
#include "structure/dapp/file.h"
#include "structure/dvf/assembly/assembly.h"
#include "structure/dvf/file.h"
#include "structure/dvf/markup/markup.h"
#include "structure/dvf/shapes/body.h"
#include "structure/dvf/shapes/curve_array.h"
#include "structure/dvf/shapes/datum.h"
#include "structure/dvf/shapes/shape.h"
#include "structure/dvf/shapes/shape_optimise.h"
#include "structure/dvf/test_bare_file.h"
#include "writers/ol/writer.h"

namespace {

// The tests build a shape in memory or start from handwritten text, pass it through a file in a
// temporary folder, and check what comes back. The fixture holds one node, which the add functions
// fill, write saves and readBack replaces with a node read from the file. Comparing whole files
// covers everything that gets written, while the tests of output flags and packages only count
// elements. The add functions must run before the first readBack, because they add to the
// container of the node made at the start.
constexpr double kOrigin[3] = {0, 0, 0}, kX[3] = {1, 0, 0}, kY[3] = {0, 1, 0}, kZ[3] = {0, 0, 1};

struct OlRewrite : testing::Test, dvfTestBareFile {
  OlRewrite() {
    file.edgeStyles = dglEdgeLineStyleListCreate();
    node = newNode();
    dvfBody* body = dvfShapeFindBody(dvfAssemblyCreateShape(node), DVF_BODY_DATUM, 0, nullptr);
    container = dvfBodyLodGetContainer(dvfBodyGetLod(body, 0), 0);
  }
  ~OlRewrite() override {
    // The node goes before the style list, from which addDatums takes the style of its axis.
    dvfAssemblyDelete(node);
    dglEdgeLineStyleListDelete(file.edgeStyles);
  }

  dappAppearance* colour(float red) {
    const float colour[3] = {red, 0, 1};
    return dappFileGetColourAppearance(file.appearances, colour);
  }
  static dvfAssembly* newNode() {
    dvfAssembly* node = dvfAssemblyCreate();
    dvfAssemblySetShapeFileName(node, "shape.ol");
    return node;
  }

  void addDatums() {
    dvfPoint* point = dvfPointCreate(kX);
    point->appearance = colour(1);
    dpgAttrListSetId(&point->attributes, "P1");
    dvfContainerAddPoint(container, point);
    dvfDatumAxis* axis = dvfDatumAxisCreate(kOrigin, kZ, true);
    // The package test calls addDatums twice on one node. The list gets its style only the first
    // time, and both axes use it.
    if (!file.edgeStyles->head) {
      dglEdgeLineStyleListAdd(file.edgeStyles, dglEdgeLineStyleCreate(0, nullptr, 0));
    }
    dvfDatumAxisSetStyle(axis, file.edgeStyles->head);
    dvfContainerAddDatumAxis(container, axis);
    dvfContainerAddDatumCsys(container, dvfDatumCsysCreate(kY, kX, nullptr, kZ, false));
  }

  // Each call adds one array with two curves, so calls with different layers give separate arrays.
  void addCurves(const char* layer, double end) {
    dvfCurveArray* array = dvfCurveArrayCreate();
    array->appearance = colour(0.5);
    dpgAttrListAddValue(&array->attributes, dpgLayerKey, dpgStringShare(layer));
    const double along[3] = {end, 0, 0};
    dvfCurveArrayAdd(array, dglMSCurveCreate(dglCurveCreateLine(kOrigin, along)));
    dvfCurveArrayAdd(array, dglMSCurveCreate(dglCurveCreateCircle(kOrigin, kX, kY, nullptr, end)));
    dvfContainerAddCurveArray(container, array);
  }

  // Adds a group with one triangle, which can be identified by its position `x`.
  dotGroup* addGroup(dvfMarkup* markup, dvfMarkupLodType type, float x) {
    dotGroup* group = dotGroupCreate();
    dotLodAddGroup(dvfMarkupGetLod(markup, type, true), group);
    dotVertex* corners[3];
    for (int i = 0; i < 3; i++) {
      // The corners are (x, 0, 0), (x, 1, 0) and (x, 0, 1), so each triangle lies in a plane of
      // its own x.
      const float point[3] = {x, static_cast<float>(i == 1), static_cast<float>(i == 2)};
      corners[i] = dotOctreeInsertVertex(node->shape->octree, DOT_VERTEX_PLAIN, point, nullptr,
                                         nullptr, nullptr, nullptr);
    }
    dotGroupAddTriangle(node->shape->octree, group, corners[0], corners[1], corners[2]);
    return group;
  }

  void addText(dvfMarkup* markup, const char* string) {
    dvfMarkupText* text = dvfMarkupTextCreate();
    text->height = 3.5;
    text->anchor = 5;
    text->appearance = colour(0.25);
    dvfMarkupTextSetString(text, string);
    dvfMarkupAddText(markup, text);
  }

  void addMarkups() {
    const double points[2][3] = {{0, 0, 0}, {1, 2, 3}};
    dvfMarkup* planar = dvfMarkupCreatePlanar(node->shape);
    planar->kind |= DVF_MARKUP_DIMENSION | DVF_MARKUP_LEADER_RECORDS;
    dpgAttrListSetName(&planar->attributes, "d7");
    // The tens of the position tell the kind of group and the units its place in the list, so a
    // group that lands in the wrong list or order changes the file.
    addGroup(planar, DVF_MARKUP_LOD_LEADERS, 10);
    addGroup(planar, DVF_MARKUP_LOD_LEADERS, 11);
    addGroup(planar, DVF_MARKUP_LOD_TEXT, 20);
    addGroup(planar, DVF_MARKUP_LOD_TEXT, 21);
    dvfMarkupLeader* leader = dvfMarkupAddLeader(planar, 1, 2, colour(1), 2, points);
    leader->flags |= DVF_LEADER_ARROWS;
    // The arrow groups are in the markup's list of arrows as well as in the leader. Reading has to
    // restore this link, not just the triangles.
    leader->startArrowGroup = addGroup(planar, DVF_MARKUP_LOD_ARROWS, 30);
    leader->endArrowGroup = addGroup(planar, DVF_MARKUP_LOD_ARROWS, 31);
    dvfMarkupLeaderSetReference(leader, "/wheel", "F12");
    addText(planar, "40%1SP0.1");
    // The empty text stands between two others, so dropping it while reading would shift the one
    // behind it.
    addText(planar, "");
    addText(planar, "second");
    dvfAnnotationAddReference(planar, "/wheel", "F12,F13", true);
    dvfAnnotationAddReference(planar, "/axle", "F1", false);
    dpgValueListSet(&planar->properties, "NOMINAL", dpgValueCreateDouble(40));
    dvfContainerAddAnnotation(container, planar);

    dvfMarkup* screen = dvfMarkupCreateScreen(node->shape);
    addGroup(screen, DVF_MARKUP_LOD_TEXT, 40);
    screen->kind |= DVF_MARKUP_HAS_POINT | DVF_MARKUP_SECURITY;
    screen->point[1] = 5;
    dvfContainerAddAnnotation(container, screen);
    dvfContainerAddAnnotation(container, dvfMarkupCreatePlacement());

    dvfMarkup* floating = dvfAnnotationCreate();
    // This replaces the kind from creation, whereas the planar and screen markups above only add
    // flags to theirs.
    floating->kind = DVF_MARKUP_BALLOON | DVF_MARKUP_HAS_POINT | 0x30000;
    dvfAnnotationSetName(floating, "x%+2%#y");
    dvfMarkupAddLeader(floating, 7, 0, nullptr, 2, points);
    dvfAnnotationAddReference(floating, "/wheel", "F9", false);
    // All 16 bits are set: 65535 without a sign, -1 with one. Reading and writing must agree on
    // which it is.
    dpgValueListSet(&floating->properties, "small", dpgValueCreateShort(0xFFFF));
    dvfContainerAddAnnotation(container, floating);
  }

  void write(int mode) {
    // A failed ASSERT ends only this function, not the test that called it. Without the removal,
    // the test could go on to compare a file left by an earlier write and pass.
    std::filesystem::remove(folder.path + "shape.ol");
    ASSERT_EQ(dvfOlWrite(&file, node, mode), 0);
  }
  std::string written() { return folder.read("shape.ol"); }
  // Reading needs a node without a shape, so the old node is replaced rather than reused.
  // `container` is not updated.
  void readBack(int version) {
    dvfAssemblyDelete(node);
    node = newNode();
    ASSERT_EQ(dol6ReadShapeFile(&file, node, (folder.path + "shape.ol").c_str(), version), 0);
    dvfAssemblyRestoreOrder(node);
  }

  dvfAssembly* node;
  dvfContainer* container;
};

TEST_F(OlRewrite, GivesTheSameFile) {
  addDatums();
  addCurves("ksDatumCosmetic", 1);
  addCurves("front", 2);
  addMarkups();
  // `mode` is the writer's number for a format and `version` the reader's number for the same one.
  // The node passes from case to case, so the newest version comes first; in the opposite order,
  // the older formats would already have dropped data that the newer ones should be tested with.
  const struct {
    int mode;
    int version;
  } cases[] = {{6, 9}, {5, 8}, {4, 7}, {1, 6}};
  for (const auto& c : cases) {
    for (const bool text : {false, true}) {
      SCOPED_TRACE("version " + std::to_string(c.version) + (text ? ", text" : ", binary"));
      // The other outputs stay on in both variants, since the reader skips whatever isn't asked
      // for.
      file.outputFlags = text ? ~0u : ~0u & ~DVF_OUTPUT_ASCII_OL;
      if (c.version < 9) {  // the first file loses what the version has no place for
        write(c.mode);
        readBack(c.version);
      }
      // In the first case, binary version 9, this writes the shape as built above, so anything
      // lost in reading shows up in the comparison. Later cases start from a shape that was read.
      write(c.mode);
      const std::string first = written();
      readBack(c.version);
      write(c.mode);
      // EXPECT_EQ would print both files, which may be binary, when they differ.
      EXPECT_TRUE(written() == first);
    }
  }
}

// Records that no version writes any more, and angles in degrees.
TEST_F(OlRewrite, OldFiles) {
  folder.write("shape.ol", R"ol(KVR-OL07A
header { sectionCount {3} section {0, -1} section {1, -1} section {3, -1} }
section {
  sectionNumber {0}
  body { bodyType {1} boundingBox {0, 0, 0, 1, 1, 1} matrixSet {0} regionCount {1} region {0} }
}
section {
  sectionNumber {1}
  region { shell {
    wireframeCount {0}
    curveList { appearance {-1} curveCount {2} curve {0} curve {1} }
  } }
}
section {
  sectionNumber {3}
  curve {
    primary {circle} curveFlag {9} point {0, 0, 0} axisX {2, 0, 0} axisY {0, 2, 0} range {0, 360}
    secondary {none}
  }
  curve { primary {composite} curveFlag {4} curveCount {1} curve {0} secondary {none} }
}
)ol");
  // The flags also decide what is read, so the curves need their output switched on.
  file.outputFlags = ~0u;
  readBack(7);
  const dvfCurveArray* curves = node->shape->bodies->lods->containers->curveArrays;
  ASSERT_TRUE(curves && curves->count == 2);
  const dglCurve *circle = curves->curves[0]->curve, *composite = curves->curves[1]->curve;
  EXPECT_TRUE(circle->flags & DGL_CURVE_CLOSED);
  // The file gives the range as 0 to 360, which the reader must turn into 0 to 2π.
  EXPECT_DOUBLE_EQ(circle->range[1], 2 * M_PI);
  EXPECT_FALSE(dglCurveIsForward(composite));
  // Compares addresses: the list and the composite curve both refer to curve 0 and must share one
  // object. A copy with equal values would fail.
  EXPECT_EQ(static_cast<const dglCurveComposite*>(composite->data)->curves[0], circle);
}

// ---- What the recipe doesn't want isn't read

struct Counts {
  // `curves` counts the members of the arrays, not the arrays, and `datums` adds up points, axes
  // and coordinate systems.
  int faces = 0, curves = 0, annotations = 0, datums = 0;
  bool operator==(const Counts&) const = default;
};

// Looks only at the first container of the first body, where the fixture puts everything. The node
// must have a shape.
Counts countsOf(const dvfAssembly* node) {
  Counts counts;
  const dvfContainer* container = node->shape->bodies->lods->containers;
  for (auto* p = container->faces; p; p = p->next) counts.faces++;
  for (auto* p = container->curveArrays; p; p = p->next) counts.curves += p->count;
  for (auto* p = container->annotations; p; p = p->next) counts.annotations++;
  for (auto* p = container->points; p; p = p->next) counts.datums++;
  for (auto* p = container->datumAxes; p; p = p->next) counts.datums++;
  for (auto* p = container->datumCsyses; p; p = p->next) counts.datums++;
  return counts;
}

TEST_F(OlRewrite, OutputsDecideWhatIsRead) {
  addDatums();
  addCurves("front", 1);
  addMarkups();
  file.outputFlags = ~0u & ~DVF_OUTPUT_ASCII_OL;
  write(6);
  // The full shape has two curves, three datums and four annotations: planar, screen, placement
  // and floating. Each case switches off one output and reads the same file again, so just one
  // count may drop, such as datums from 3 to 2 without axes.
  const struct {
    const char* name;
    uint32_t without;
    Counts counts;
  } cases[] = {
      {"everything", 0, {0, 2, 4, 3}},
      {"curves", DVF_OUTPUT_CURVE, {0, 0, 4, 3}},
      {"planar", DVF_OUTPUT_ANNOT_PLANAR, {0, 2, 3, 3}},
      {"screen", DVF_OUTPUT_ANNOT_SCREEN, {0, 2, 3, 3}},
      {"floating", DVF_OUTPUT_ANNOT_FLOAT, {0, 2, 3, 3}},
      {"axes", DVF_OUTPUT_DATUM_AXIS, {0, 2, 4, 2}},
      {"points", DVF_OUTPUT_DATUM_POINT, {0, 2, 4, 2}},
  };
  for (const auto& c : cases) {
    SCOPED_TRACE(c.name);
    file.outputFlags = ~0u & ~c.without;
    readBack(9);
    EXPECT_EQ(countsOf(node), c.counts);
  }
}

// ---- Packages

TEST_F(OlRewrite, PackagesHoldSeveralShapes) {
  // The datums pile up on the same node, so the first shape has 3 and the second 6. These counts
  // tell below which shape was read.
  std::string shapes[2];
  for (std::string& shape : shapes) {
    addDatums();
    write(5);
    shape = written();
  }
  // All packages are made before the first is read, so each needs its own name.
  int packages = 0;
  // Builds a package: the heading, the given numbers in the machine's byte order, three filler
  // bytes and both shapes. The first number is the count of shapes, the others are their offsets
  // from the end of the numbers.
  const auto package = [&](std::initializer_list<int32_t> numbers) {
    std::string bytes = "KVR-PL01";
    for (const int32_t number : numbers) {
      bytes.append(reinterpret_cast<const char*>(&number), sizeof number);
    }
    const std::string name = "package" + std::to_string(packages++);
    return folder.write(name, bytes + "gap" + shapes[0] + shapes[1]);
  };
  // The filler takes 3 bytes, so the first shape is at offset 3. If it had 100 bytes, the second
  // would be at 103.
  const auto second = static_cast<int32_t>(3 + shapes[0].size());
  const std::string whole = package({2, 3, second});
  // The refused cases are an index past the end or below zero, an offset three bytes into the
  // second shape, a negative one, one far beyond the end, a plain shape file that isn't a package,
  // and a file that doesn't exist.
  const struct {
    std::string name;
    int32_t index;
    int datums;  // -1: refused
    int error;
  } cases[] = {
      {whole, 0, 3, 0},
      {whole, 1, 6, 0},
      {whole, 2, -1, 11229},
      {whole, -1, -1, 11229},
      {package({2, 3, 3 + second}), 1, -1, 11230},
      {package({1, -5}), 0, -1, 11228},
      {package({1, 1 << 30}), 0, -1, 11229},
      {folder.path + "shape.ol", 0, -1, 11228},
      {folder.path + "missing", 0, -1, 11227},
  };
  file.outputFlags = ~0u;
  for (const auto& c : cases) {
    SCOPED_TRACE(std::to_string(c.index) + " of " + c.name);
    // readBack can't be used here, as it expects success and reads plain shape files.
    dvfAssemblyDelete(node);
    node = newNode();
    // Otherwise the code from a refused case would still be there when a later one is checked.
    dpgErrorClearLast();
    EXPECT_EQ(dol6PackageShapeRead(&file, node, c.name.c_str(), c.index), c.datums < 0 ? -1 : 0);
    EXPECT_EQ(dpgErrorGetLastCode(), c.error);
    // A refused package must leave the node without a shape, which counts as -1 here.
    EXPECT_EQ(node->shape ? countsOf(node).datums : -1, c.datums);
  }
}

}  // namespace
