/*
 * Tests annotations from their creation to their output: references, search by id, arrow heads,
 * copies, conversion into the coordinates of a node and the replacement of leaders by strokes.
 * Most of the larger tests start from createFullMarkup, whose round numbers make the expected
 * results easy to compute. Markups that were not handed to a file are deleted by the test, before
 * the shape in whose octree their meshes have their vertices.
 */
#include "structure/dvf/markup/markup.h"

#include <gmock/gmock.h>
#include <gtest/gtest.h>

#include <algorithm>
#include <string>
#include <vector>

#include "foundation/dpg/string_table.h"
#include "foundation/dpg/value.h"
#include "geometry/dgl/curve.h"
#include "mesh/dot/group.h"
#include "mesh/dot/lod.h"
#include "mesh/dot/octree.h"
#include "mesh/dot/primitive.h"
#include "mesh/dot/vertex.h"
#include "structure/dapp/appearance.h"
#include "structure/dvf/levels/lod_settings.h"
#include "structure/dvf/markup/markup_stroke.h"
#include "structure/dvf/output/output_selection.h"
#include "structure/dvf/shapes/body.h"
#include "structure/dvf/shapes/shape.h"
#include "structure/dvf/shapes/shape_add.h"
#include "structure/dvf/shapes/shape_box.h"
#include "structure/dvf/shapes/shape_optimise.h"
#include "structure/dvf/test_file.h"

using testing::Contains;
using testing::ElementsAre;
using testing::FloatEq;
using testing::Pointwise;

namespace {

// A leader along x with length 10, so that scaled or shortened ends can be read off directly.
constexpr double kLine[][3] = {{0, 0, 0}, {10, 0, 0}};

// Stores the normal as the centre of the level for leaders, and makes this level if needed. The
// markup must be of a kind that has levels, since the result isn't checked for null.
dotLod* setNormal(dvfMarkup* markup, float x, float y, float z) {
  dotLod* lod = dvfMarkupGetLod(markup, DVF_MARKUP_LOD_LEADERS, true);
  lod->hasCentre = 1;
  lod->centre[0] = x;
  lod->centre[1] = y;
  lod->centre[2] = z;
  return lod;
}

// Returns each reference as "path=ids", newest first. A star at the end says that a leader points
// there.
std::vector<std::string> references(const dvfMarkup* markup) {
  std::vector<std::string> texts;
  for (const dvfMarkupReference* r = markup->references; r; r = r->next) {
    texts.push_back(std::string(r->path ? r->path : "") + "=" + dvfMarkupReferenceGetIds(r) +
                    (r->flags & DVF_REFERENCE_MARKED ? "*" : ""));
  }
  return texts;
}

int countLines(const dotLod* lod) {
  int count = 0;
  for (const dotGroup* group = lod->groups; group; group = group->next) {
    count += static_cast<int>(dotGroupCountLines(group));
  }
  return count;
}

// Returns a planar markup with everything that a markup can have.
dvfMarkup* createFullMarkup(dvfShape* shape) {
  // The first leader is a line with heads at both ends, 3 long and 2 wide. It points to F9 in
  // "1:2", a path whose reference lists only F1 so far. The second leader is a curve without heads
  // and without a target. Tests that count leaders, heads or references depend on this.
  dvfMarkup* markup = dvfMarkupCreatePlanar(shape);
  setNormal(markup, 0, 0, 1);
  markup->kind |= DVF_MARKUP_DIMENSION | DVF_MARKUP_HAS_POINT;
  markup->point[0] = 1;
  dpgAttrListSetId(&markup->attributes, "A1");
  dpgValueListSet(&markup->properties, "value", dpgValueCreateString("40"));
  dvfAnnotationAddReference(markup, "1:2", "F1", false);
  dvfAnnotationAddReference(markup, "1:3", "F2", true);

  dvfMarkupLeader* leader = dvfMarkupAddLeader(markup, 4, 4, nullptr, 2, kLine);
  dvfMarkupLeaderSetArrowSize(leader, 3, 2);
  dvfMarkupLeaderSetReference(leader, "1:2", "F9");
  const double point[] = {5, 0, 0}, direction[] = {0, 4, 0};
  dvfMarkupAddCurveLeader(markup, 0, 0, nullptr, dglCurveCreateLine(point, direction));

  dvfMarkupText* text = dvfMarkupTextCreate();
  dvfMarkupTextSetString(text, "%1Fp40");
  text->height = 3;
  dvfMarkupAddText(markup, text);
  return markup;
}

}  // namespace

TEST(dvfMarkup, ReferencesShareAPathAndListEachIdOnce) {
  dvfMarkup* markup = dvfAnnotationCreate();
  const auto add = [&](const char* path, const char* id, bool mark = false) {
    dvfAnnotationAddReference(markup, path, id, mark);
  };
  add("A", "x");
  add("A", "x");
  EXPECT_THAT(references(markup), ElementsAre("A=x"));
  add("A", "y", true);
  add("A", "x");
  // Ids are compared as a whole, so "b" must be added although the text "ab" contains it.
  add("B", "ab");
  add("B", "b");  // only part of the text "ab", but no id yet
  EXPECT_THAT(references(markup), ElementsAre("B=ab,b", "A=x,y*"));
  // An existing reference is searched only if both path and ids are given. A path alone therefore
  // adds a new entry each time, ids alone get an entry without a path, and a call with neither
  // adds nothing.
  add("A", nullptr);
  add("A", nullptr);
  add(nullptr, "x");
  add(nullptr, nullptr);
  EXPECT_THAT(references(markup), ElementsAre("=x", "A=", "A=", "B=ab,b", "A=x,y*"));
  dvfMarkupDelete(markup);
}

// Repeats must be found in the same way whether the references are walked one by one or looked up
// in the index that replaces the walk when there are many. Both cases grow here: "/3" collects 60
// ids, and there are 60 paths.
TEST(dvfMarkup, ManyReferencesAreListedOnceToo) {
  dvfMarkup* markup = dvfAnnotationCreate();
  std::string ids;
  for (int i = 0; i < 60; i++) {
    const std::string number = std::to_string(i);
    ids += (i ? ",A" : "A") + number;
    // The second round repeats both calls and must change nothing.
    for (int twice = 0; twice < 2; twice++) {
      dvfAnnotationAddReference(markup, "/3", ("A" + number).c_str(), false);
      dvfAnnotationAddReference(markup, ("/" + number).c_str(), "A0", false);
    }
  }
  dvfAnnotationAddReference(markup, "/5", "A0,A7,A0", false);  // in the form that files use
  std::vector<std::string> texts = references(markup);
  // The path "/3" is used by both calls but counts once, so the paths "/0" to "/59" give 60
  // references. It was added first and is thus last in the list.
  EXPECT_EQ(texts.size(), 60u);
  EXPECT_EQ(texts.back(), "/3=" + ids);
  EXPECT_THAT(texts, Contains("/5=A0,A7"));

  // Copying walks the list from the newest reference and puts each one at the front of the new
  // list, which reverses the order. The source is deleted before the comparison, so the copy must
  // have its own records.
  dvfMarkup* copy = dvfMarkupCopy(nullptr, markup, nullptr);
  dvfMarkupDelete(markup);
  std::reverse(texts.begin(), texts.end());
  EXPECT_EQ(references(copy), texts);
  // In the copy "/59" was added first and is now at the far end of the list, where the search must
  // still find it.
  dvfAnnotationAddReference(copy, "/59", "A0", false);
  EXPECT_EQ(references(copy), texts);
  dvfMarkupDelete(copy);
}

// Searches are mixed with changes, so that whatever an earlier search has left behind must follow
// when annotations are added, deleted, detached or attached again.
TEST(dvfMarkup, AreFoundByTheirIdsHoweverTheyMove) {
  dvfTestFile file;
  const auto add = [&](const std::string& id) {
    dvfMarkup* annotation = dvfAnnotationCreate();
    dpgAttrListSetId(&annotation->attributes, id.c_str());
    dvfAssemblyAddAnnotation(file.get(), file->top, annotation);
    return annotation;
  };
  const auto find = [&](const char* id) { return dvfAssemblyFindAnnotationById(file->top, id); };
  std::vector<dvfMarkup*> annotations;
  for (int i = 0; i < 60; i++) annotations.push_back(add("N" + std::to_string(i)));
  EXPECT_EQ(find("N59"), annotations[59]);
  EXPECT_EQ(find("N60"), nullptr);
  // The search for "N60" has just failed, and this must not hide the annotation that is added now.
  dvfMarkup* late = add("N60");
  EXPECT_EQ(find("N60"), late);

  // Two annotations may have the same id. The earlier one is found until it is deleted, then the
  // later one takes its place.
  dvfMarkup* same = add("N30");
  EXPECT_EQ(find("N30"), annotations[30]) << "the first one";
  dvfMarkupDelete(annotations[30]);
  EXPECT_EQ(find("N30"), same);

  // The annotations of a body can't be found while it is detached.
  dvfShape* shape = file->top->shape;
  dvfBody* body = shape->bodies;
  dvfBodyDetach(body);
  EXPECT_EQ(find("N59"), nullptr);
  dvfShapeAddBody(shape, body);
  EXPECT_EQ(find("N59"), annotations[59]);
}

// The ratio is 64 times length divided by width: 3 / 2 gives 96 and 2.5 / 2 gives 80. For 100 / 2
// it would be 3200, which is cut to 255, the largest value of a byte. Without a width, or with a
// negative length, ratio and size both become 0, which means no head.
TEST(dvfMarkup, ArrowRatioFitsItsByte) {
  const struct {
    const char* name;
    double length;
    double width;
    int ratio;
    float size;
  } cases[] = {
      {"ordinary", 3, 2, 96, 2}, {"fraction", 2.5, 2, 80, 2}, {"too long", 100, 2, 255, 2},
      {"no width", 3, 0, 0, 0},  {"negative", -3, 2, 0, 0},
  };
  for (const auto& c : cases) {
    SCOPED_TRACE(c.name);
    dvfMarkupLeader leader = {};
    dvfMarkupLeaderSetArrowSize(&leader, c.length, c.width);
    EXPECT_EQ(leader.arrowRatio, c.ratio);
    EXPECT_EQ(leader.arrowSize, c.size);
  }
}

TEST(dvfMarkup, LevelsAreThoseOfFullDetail) {
  dvfShape* shape = dvfShapeCreate();
  dvfMarkup* markup = dvfMarkupCreateScreen(shape);
  dotLod* far = dotLodCreate();
  // Even a tiny near distance makes this a level for viewing from farther away. It has the right
  // type, but dvfMarkupGetLod must pass over it and make another one on request.
  far->nearDist = 1e-6f;
  far->lodType = DVF_MARKUP_LOD_TEXT;
  dotLodSetAddLod(markup->lodSet, far);
  EXPECT_FALSE(dvfMarkupGetLod(markup, DVF_MARKUP_LOD_TEXT, false));
  dotLod* made = dvfMarkupGetLod(markup, DVF_MARKUP_LOD_TEXT, true);
  EXPECT_NE(made, far);
  EXPECT_EQ(dvfMarkupGetLod(markup, DVF_MARKUP_LOD_TEXT, false), made);
  dvfMarkupDelete(markup);

  // These kinds have no set of levels, so the result is null even if a level is requested. The
  // functions that stroke leaders rely on this to leave such markups alone.
  for (dvfMarkup* flat : {dvfAnnotationCreate(), dvfMarkupCreatePlacement()}) {
    EXPECT_FALSE(dvfMarkupGetLod(flat, DVF_MARKUP_LOD_TEXT, true));
    dvfMarkupDelete(flat);
  }
  dvfShapeDelete(shape);
}

// A markup with its place on the screen isn't part of the model, so the matrix of a copy must
// change neither its point, nor its texts, nor its meshes.
TEST(dvfMarkup, ACopyKeepsItsPlaceOnTheScreen) {
  dvfShape* shape = dvfShapeCreate();
  dvfMarkup* markup = dvfMarkupCreateScreen(shape);
  markup->kind |= DVF_MARKUP_HAS_POINT;
  markup->point[0] = 0.5;
  dvfMarkupText* text = dvfMarkupTextCreate();
  text->point[0] = 0.5;
  dvfMarkupAddText(markup, text);
  const float corner[3] = {0.5, 0.25, 0};
  dotGroup* group =
      dotLodGetGroup(dvfMarkupGetLod(markup, DVF_MARKUP_LOD_TEXT, true), nullptr, DOT_VERTEX_PLAIN);
  dotGroupAddPoint(shape->octree, group,
                   dotOctreeInsertVertex(shape->octree, DOT_VERTEX_PLAIN, corner, nullptr, nullptr,
                                         nullptr, nullptr));

  // Turns x to y and y to -x, then moves by 3 along x. If it were applied, the point (0.5, 0, 0)
  // would become (3, 0.5, 0).
  const double matrix[16] = {0, 1, 0, 0, -1, 0, 0, 0, 0, 0, 1, 0, 3, 0, 0, 1};
  dvfMarkup* copy = dvfMarkupCopy(shape->octree, markup, matrix);
  EXPECT_EQ(copy->point[0], 0.5);
  EXPECT_EQ(copy->texts->point[0], 0.5f);
  float box[6];
  ASSERT_EQ(dotLodSetGetBox(copy->lodSet, box), 0);
  EXPECT_THAT(box, ElementsAre(0.5f, 0.25f, 0, 0.5f, 0.25f, 0));
  dvfMarkupDelete(copy);
  dvfMarkupDelete(markup);
  dvfShapeDelete(shape);
}

// Source and source shape are deleted before anything is checked, so the copy must not share
// records, strings or vertices that belong to them. Its meshes use the octree of the other shape.
TEST(dvfMarkup, ACopyOutlivesItsSource) {
  dvfShape* source = dvfShapeCreate();
  dvfShape* target = dvfShapeCreate();
  dvfMarkup* markup = createFullMarkup(source);
  dvfMarkupStrokeArrows(markup);

  // Scales by two, turns about z and moves.
  const double matrix[16] = {0, 2, 0, 0, -2, 0, 0, 0, 0, 0, 2, 0, 100, 0, 0, 1};
  dvfMarkup* copy = dvfMarkupCopy(target->octree, markup, matrix);
  dvfMarkupDelete(markup);
  dvfShapeDelete(source);

  EXPECT_STREQ(dpgAttrListGetId(&copy->attributes), "A1");
  EXPECT_STREQ(copy->properties->value->string, "40");
  // The order is reversed compared with the source, where "1:3" is the newest and comes first.
  EXPECT_THAT(references(copy), ElementsAre("1:2=F1", "1:3=F2*"));
  // The point (1, 0, 0) is turned and scaled to (0, 2, 0) and then moved by 100 along x. The
  // normal below only turns, and its length stays 1 although the matrix scales by two.
  EXPECT_THAT(copy->point, ElementsAre(100, 2, 0));
  EXPECT_THAT(dvfMarkupGetLod(copy, DVF_MARKUP_LOD_LEADERS, false)->centre, ElementsAre(0, 0, 1));

  ASSERT_EQ(copy->leaderCount, 2);
  const dvfMarkupLeader& line = copy->leaders[0];
  EXPECT_THAT(line.points[1], ElementsAre(100, 20, 0));
  EXPECT_EQ(line.arrowSize, 4);
  EXPECT_STREQ(line.id, "F9");
  ASSERT_EQ(copy->leaders[1].geometryKind, DVF_LEADER_CURVE);
  // A direction is turned and scaled but not moved: (0, 4, 0) becomes (-8, 0, 0).
  EXPECT_THAT(static_cast<dglCurveLine*>(copy->leaders[1].curve->data)->direction,
              ElementsAre(-8, 0, 0));

  // Each end has its own arrow head.
  const dotLod* arrows = dvfMarkupGetLod(copy, DVF_MARKUP_LOD_ARROWS, false);
  ASSERT_TRUE(arrows);
  EXPECT_NE(line.startArrowGroup, line.endArrowGroup);
  // The leaders of the copy must point to the copied groups, which are in the level of the copy,
  // and not to those of the source.
  for (const dotGroup* group : {line.startArrowGroup, line.endArrowGroup}) {
    ASSERT_TRUE(group);
    EXPECT_EQ(group->lod, arrows);
    EXPECT_EQ(group->triangleCount, 1u);
  }
  float box[6];
  dotGroupGetBBox(line.endArrowGroup, box);
  // The tip is at (100, 20, 0), the copied end of the line. Scaled by two, the head is 6 long and
  // 4 wide, so it reaches from y = 14 to 20 and from x = 98 to 102.
  EXPECT_THAT(box, Pointwise(FloatEq(), {98.f, 14.f, 0.f, 102.f, 20.f, 0.f}));

  ASSERT_TRUE(copy->texts);
  EXPECT_STREQ(copy->texts->string, "%1Fp40");
  EXPECT_EQ(copy->texts->height, 6);
  EXPECT_THAT(copy->texts->axisX, ElementsAre(0, 1, 0));
  dvfMarkupDelete(copy);
  dvfShapeDelete(target);
}

TEST(dvfMarkup, StrokesReplaceLeaders) {
  dvfShape* shape = dvfShapeCreate();
  dvfMarkup* markup = createFullMarkup(shape);
  // Both points give the same vertex in the octree, so this leader leaves no line behind.
  const double same[][3] = {{1, 1, 1}, {1, 1, 1}};
  dvfMarkupAddLeader(markup, 0, 0, nullptr, 2, same);
  dvfMarkupStrokeLeaders(markup, {});
  EXPECT_EQ(markup->leaderCount, 0);
  EXPECT_FALSE(markup->leaders);
  // The target F9 of the first leader joins the reference that already exists for "1:2", instead
  // of getting a new one.
  EXPECT_EQ(references(markup).back(), "1:2=F1,F9");

  const dotLod* lod = dvfMarkupGetLod(markup, DVF_MARKUP_LOD_LEADERS, false);
  ASSERT_TRUE(lod->groups);
  // All leaders have the same appearance, null, so their heads and lines share one group.
  EXPECT_FALSE(lod->groups->next);
  EXPECT_EQ(lod->groups->triangleCount, 2u) << "two filled heads";
  EXPECT_EQ(countLines(lod), 2) << "line and curve; a point gives nothing";
  dvfMarkupDelete(markup);
  dvfShapeDelete(shape);
}

TEST(dvfMarkup, HeadsAreMadeOnceForEachLeader) {
  dvfShape* shape = dvfShapeCreate();
  dvfMarkup* markup = dvfMarkupCreatePlanar(shape);
  setNormal(markup, 0, 0, 1);
  dvfMarkupLeaderSetArrowSize(dvfMarkupAddLeader(markup, 0, 3, nullptr, 2, kLine), 3, 2);
  dvfMarkupAddLeader(markup, 1, 1, nullptr, 2, kLine);  // has no arrow size
  dvfMarkupStrokeArrows(markup);
  // The second call must find the head that is already there. Otherwise there would be a second
  // group, and the end of the line would move from 10 to 7 and then on to 4.
  dvfMarkupStrokeArrows(markup);

  const dvfMarkupLeader& leader = markup->leaders[0];
  EXPECT_TRUE(leader.flags & DVF_LEADER_ARROWS);
  EXPECT_FALSE(leader.startArrowGroup);
  const dotLod* arrows = dvfMarkupGetLod(markup, DVF_MARKUP_LOD_ARROWS, false);
  EXPECT_EQ(arrows->groups, leader.endArrowGroup);
  EXPECT_FALSE(arrows->groups->next);
  EXPECT_THAT(leader.points[1], ElementsAre(7, 0, 0)) << "the line ends behind the head";
  EXPECT_FALSE(markup->leaders[1].flags & DVF_LEADER_ARROWS);
  dvfMarkupDelete(markup);
  dvfShapeDelete(shape);
}

// A leader may point only to heads in the meshes of its own markup. This is checked for leaders
// added to another markup, for a copy without meshes and for a markup whose meshes are removed.
TEST(dvfMarkup, HeadsBelongToTheirMarkup) {
  dvfTestFile file;
  file->shapeFormat = DVF_SHAPE_OL_V9;
  dvfShape* shape = dvfAssemblyCreateShape(file->top);
  dvfMarkup* markup = createFullMarkup(shape);
  // Together with the format set above, this flag keeps the leaders as records during the output,
  // so that leader 0 still exists at the last check.
  markup->kind |= DVF_MARKUP_LEADER_RECORDS;
  dvfAssemblyAddAnnotation(file.get(), file->top, markup);
  dvfMarkupStrokeArrows(markup);
  ASSERT_TRUE(markup->leaders[0].endArrowGroup);

  const auto expectNone = [](const dvfMarkup* other) {
    EXPECT_FALSE(other->leaders[0].startArrowGroup);
    EXPECT_FALSE(other->leaders[0].endArrowGroup);
    EXPECT_FALSE(other->leaders[0].flags & DVF_LEADER_ARROWS);
  };
  dvfMarkup* other = dvfMarkupCreatePlanar(shape);
  dvfMarkupAddLeaders(other, markup->leaders, 1);
  expectNone(other);
  dvfMarkupDelete(other);
  // Without an octree the copy gets no meshes, so its leaders must not keep pointers to the heads
  // of the source.
  dvfMarkup* withoutMeshes = dvfMarkupCopy(nullptr, markup, nullptr);
  expectNone(withoutMeshes);
  dvfMarkupDelete(withoutMeshes);

  // A recipe that removes even the first level of detail.
  file.set("adapter/lod", "nothing");
  file.set("lod/nothing/lodType0", "4");
  dvfFileReadLodSettings(file.get());
  // The groups of the heads are deleted here while the leaders stay, so their pointers and the
  // flag must be cleared.
  dvfShapeOptimise(file.get(), file->top);
  expectNone(markup);
}

// Adding an annotation converts it to the units and axes of the file and gives it the layer of the
// current attributes. The conversion must happen exactly once.
TEST(dvfMarkup, ANodeTakesAnnotationsInItsOwnCoordinates) {
  dvfTestFile file;
  file->axisMode = DVF_AXIS_Y_UP;
  file->scale = 0.5;
  file->unitFlags = DVF_UNIT_SCALED;
  dpgAttrListSetValue(&file->attributeLists[DVF_ATTRIBUTES_ITEM], dpgLayerKey,
                      dpgStringShare("notes"));

  dvfShape* shape = dvfAssemblyCreateShape(file->top);
  dvfMarkup* markup = createFullMarkup(shape);
  setNormal(markup, 0, 0, 1);
  dvfAssemblyAddAnnotation(file.get(), file->top, markup);
  dvfAssemblyAddAnnotation(file.get(), file->top, markup);  // has no effect: it is there already

  EXPECT_EQ(dvfAssemblyFindAnnotationById(file->top, "A1"), markup);
  EXPECT_FALSE(dvfAssemblyFindAnnotationById(file->top, "A2"));
  EXPECT_STREQ(dpgAttrListGetValue(&markup->attributes, "Layer")->values[0], "notes");
  // The scale of 0.5 halves the point, the leader and the arrow size. If adding the markup again
  // converted it again, the point would be at 0.25. The normal turns from z to y, because y is up
  // in this file.
  EXPECT_THAT(markup->point, ElementsAre(0.5, 0, 0));
  EXPECT_THAT(markup->leaders[0].points[1], ElementsAre(5, 0, 0));
  EXPECT_EQ(markup->leaders[0].arrowSize, 1);
  EXPECT_THAT(dvfMarkupGetLod(markup, DVF_MARKUP_LOD_LEADERS, false)->centre, ElementsAre(0, 1, 0));

  // A place on the screen has no model units, so its point must stay at 0.25.
  dvfMarkup* screen = dvfMarkupCreateScreen(shape);
  screen->kind |= DVF_MARKUP_HAS_POINT;
  screen->point[0] = 0.25;
  dvfAssemblyAddAnnotation(file.get(), file->top, screen);
  EXPECT_EQ(screen->point[0], 0.25);
  EXPECT_EQ(markup->next, screen);

  double box[6];
  EXPECT_EQ(dvfShapeGetBox(shape, DVF_BOX_ANNOTATIONS, box), 0);
  // The box comes from the line of the first leader, now 5 long. Leaders that are curves are left
  // out, and so is the markup on the screen. Without the flag for annotations the shape has
  // nothing to measure, hence -1.
  EXPECT_THAT(box, ElementsAre(0, 0, 0, 5, 0, 0));
  EXPECT_EQ(dvfShapeGetBox(shape, 0, box), -1);

  // Copies of the shape contain copies of the annotations.
  dvfShape* copy = dvfShapeCreate();
  dvfShapeCopy(copy, shape, nullptr, nullptr, false);
  const dvfContainer* container = copy->bodies->lods->containers;
  // The copied shape must find an annotation with the same id, but at another address.
  EXPECT_NE(dvfContainerFindMarkup(container, "A1"), nullptr);
  EXPECT_NE(dvfContainerFindMarkup(container, "A1"), markup);
  dvfShapeDelete(copy);
}

// Leaders stay as records only if the markup asks for it and the format can store them, so either
// condition alone gives 0. Where they stay, both the line and the curve are kept.
TEST(dvfMarkup, OutputGivesThemLayersAndStrokes) {
  const struct {
    const char* name;
    uint32_t kind;
    int32_t format;
    const char* layer;  // null for none
    int leaders;        // number of leaders that remain records
  } cases[] = {
      {"planar", 0, DVF_SHAPE_OL_V8, "ksDatumAnnotation", 0},
      {"with leader records", DVF_MARKUP_LEADER_RECORDS, DVF_SHAPE_OL_V9, "ksDatumAnnotation", 2},
      {"older file", DVF_MARKUP_LEADER_RECORDS, DVF_SHAPE_OL_V8, "ksDatumAnnotation", 0},
      {"security mark", DVF_MARKUP_SECURITY, DVF_SHAPE_OL_V8, nullptr, 0},
  };
  for (const auto& c : cases) {
    SCOPED_TRACE(c.name);
    dvfTestFile file;
    file->shapeFormat = c.format;
    dvfMarkup* markup = createFullMarkup(dvfAssemblyCreateShape(file->top));
    markup->kind |= c.kind;
    dotOctree* octree = file->top->shape->octree;
    dotGroup* texts =
        dotLodGetGroup(dvfMarkupGetLod(markup, DVF_MARKUP_LOD_TEXT, true), nullptr, 0);
    // The output replaces the text by strokes: the text is gone from its group afterwards, and the
    // letter T leaves two lines there.
    const float origin[3] = {}, axisX[3] = {1, 0, 0}, axisY[3] = {0, 1, 0};
    dotGroupAddText(octree, texts, dotOctreeAddVertex(octree, 0, origin, nullptr, nullptr, nullptr),
                    axisX, axisY, "T");
    dvfAssemblyAddAnnotation(file.get(), file->top, markup);

    dvfShapeOptimise(file.get(), file->top);
    const dpgAttrEntry* layer = dpgAttrListGetValue(&markup->attributes, "Layer");
    EXPECT_STREQ(layer ? layer->values[0] : nullptr, c.layer);
    EXPECT_EQ(markup->leaderCount, c.leaders);
    EXPECT_FALSE(texts->texts);
    EXPECT_EQ(dotGroupCountLines(texts), 2u);
  }
}
