/*
 * Tests how shapes are filled, copied, measured, cleaned and dumped, along with the datums,
 * features, attribute groups and viewables that belong to them. Most tests take a dvfTestFile and
 * set its units, context or item attributes before they add geometry, because these decide which
 * body, face or curve array receives it. The results are read directly from the linked lists,
 * where the newest record is first. Several tests also check ownership, through reference counts
 * or by deleting one side before the other.
 */
#include "structure/dvf/shapes/shape.h"

#include <gmock/gmock.h>
#include <gtest/gtest.h>

#include <limits>
#include <set>

#include "foundation/dpg/string_table.h"
#include "geometry/dgl/curve.h"
#include "geometry/dgl/edge.h"
#include "geometry/dgl/edge_list.h"
#include "geometry/dgl/face.h"
#include "geometry/dgl/loop.h"
#include "geometry/dgl/ms_curve.h"
#include "geometry/dgl/surface.h"
#include "geometry/dgl/transform.h"
#include "mesh/dot/group.h"
#include "mesh/dot/lod.h"
#include "mesh/dot/octree.h"
#include "mesh/dot/vertex.h"
#include "mesh/dot/walk.h"
#include "structure/dapp/appearance.h"
#include "structure/dvf/assembly/viewable.h"
#include "structure/dvf/dump.h"
#include "structure/dvf/shapes/attribute_group.h"
#include "structure/dvf/shapes/body.h"
#include "structure/dvf/shapes/curve_array.h"
#include "structure/dvf/shapes/datum.h"
#include "structure/dvf/shapes/feature.h"
#include "structure/dvf/shapes/finite.h"
#include "structure/dvf/shapes/shape_add.h"
#include "structure/dvf/shapes/shape_box.h"
#include "structure/dvf/shapes/shape_walk.h"
#include "structure/dvf/test_file.h"

using testing::ElementsAre;
using testing::FloatEq;
using testing::Pointwise;

namespace {

// Replaces the layer given to items added from now on. What was added before keeps its layer.
void setItemLayer(dvfFile* file, const char* layer) {
  dpgAttrListSetValue(&file->attributeLists[DVF_ATTRIBUTES_ITEM], dpgLayerKey,
                      dpgStringShare(layer));
}

// The tests compare the result by pointer, so they rely on getting the same appearance again for
// the same colour.
dappAppearance* red(dvfFile* file) {
  const float colour[] = {1, 0, 0};
  return dappFileGetColourAppearance(file->appearances, colour);
}

// Counts from `record` to the end of its list, and null gives 0. If a record in the middle is
// passed, those before it are left out.
template <class T>
int count(const T* record) {
  int n = 0;
  for (; record; record = record->next) n++;
  return n;
}

}  // namespace

TEST(dvfShape, VerticesTakeTheUnitsAndAxesOfTheFile) {
  dvfTestFile file;
  file->axisMode = DVF_AXIS_Y_UP;
  file->scale = 0.001;
  file->unitFlags = DVF_UNIT_SCALED;
  const float point[] = {1000, 2000, 3000};
  const float normal[] = {0, 1, 0};
  const dotVertex* vertex =
      dvfAssemblyAddVertex(file.get(), file->top, 1, point, normal, nullptr, nullptr);
  ASSERT_TRUE(vertex);
  // The scale makes (1000, 2000, 3000) into (1, 2, 3), and the change of axes maps (x, y, z) to
  // (x, z, -y), which gives (1, 3, -2). The normal is turned in the same way but not scaled.
  EXPECT_THAT(vertex->coord->pos, Pointwise(FloatEq(), {1.f, 3.f, -2.f}));
  EXPECT_THAT(vertex->normal, ElementsAre(0, 0, -1));
  // The same point and normal give the existing vertex instead of a second one.
  EXPECT_EQ(dvfAssemblyAddVertex(file.get(), file->top, 1, point, normal, nullptr, nullptr),
            vertex);
}

TEST(dvfShape, APointThatIsNotFiniteIsRefusedAndKeptOnlyInRawGeometry) {
  dvfTestFile file;
  const float point[] = {0, std::numeric_limits<float>::quiet_NaN(), 0};
  EXPECT_FALSE(dvfAssemblyAddVertex(file.get(), file->top, 0, point, nullptr, nullptr, nullptr));
  file->optionFlags |= DVF_OPTION_BORROWED_RECIPE;
  EXPECT_TRUE(dvfAssemblyAddVertex(file.get(), file->top, 0, point, nullptr, nullptr, nullptr));
  // The flag is cleared again so that the file is destroyed in the state in which it was created.
  file->optionFlags &= ~DVF_OPTION_BORROWED_RECIPE;
}

TEST(dvfShape, TrianglesGoToTheFaceOfTheCurrentLook) {
  dvfTestFile file;
  file.addTriangle(file->top, 1, 1);
  file.addTriangle(file->top, 2, 2);
  const dvfContainer* container = dvfAssemblyGetCurrentContainer(file.get(), file->top);
  // Two triangles with the same look share one face. The colour below then adds a second face and
  // the layer a third.
  EXPECT_EQ(count(container->faces), 1);

  file->context.appearance = red(file.get());
  file.addTriangle(file->top, 3, 3);
  setItemLayer(file.get(), "hidden");
  file.addTriangle(file->top, 4, 4);
  EXPECT_EQ(count(container->faces), 3);
  EXPECT_EQ(dotOctreeCountTriangles(file->top->shape->octree, 0), 4u);

  // A body of another kind has separate faces.
  file->context.bodyKind = DVF_BODY_DATUM;
  // The container is that of the first body, so its count stays at 3 while the fifth triangle
  // opens a second body.
  file.addTriangle(file->top, 5, 5);
  EXPECT_EQ(count(container->faces), 3);
  EXPECT_EQ(count(file->top->shape->bodies), 2);
}

TEST(dvfShape, PolygonsBecomeTriangles) {
  dvfTestFile file;
  // An L shape with a concave corner at (1, 1), so a plain fan from an arbitrary corner could
  // leave the outline.
  const float outline[][3] = {{0, 0, 0}, {2, 0, 0}, {2, 1, 0}, {1, 1, 0}, {1, 2, 0}, {0, 2, 0}};
  std::vector<dotVertex*> corners;
  for (const auto& point : outline) {
    corners.push_back(
        dvfAssemblyAddVertex(file.get(), file->top, 0, point, nullptr, nullptr, nullptr));
  }
  // This triangle comes first so that the polygon meets a group that already has a single
  // triangle.
  file.addTriangle(file->top, 1, 1);
  EXPECT_EQ(dvfAssemblyAddMeshPolygon(file.get(), file->top, 6, corners.data()), 0);
  const dotGroup* group = dvfAssemblyGetCurrentMeshGroup(file.get(), file->top);
  // A polygon with 6 corners gives 6 - 2 = 4 triangles, in addition to the one from before.
  EXPECT_EQ(group->triangleCount, 1 + 4u);
  EXPECT_FALSE(group->singleTriangles) << "writers would take the one triangle for all";
  // Two corners enclose no area, so the call is refused.
  EXPECT_EQ(dvfAssemblyAddMeshPolygon(file.get(), file->top, 2, corners.data()), -1);
}

TEST(dvfShape, CurvesOfOneLookShareAnArray) {
  dvfTestFile file;
  const double point[] = {0, 0, 0};
  const double direction[] = {1, 0, 0};
  const auto add = [&] {
    dvfAssemblyAddCurve(file.get(), file->top,
                        dglMSCurveCreate(dglCurveCreateLine(point, direction)));
  };
  add();
  add();
  setItemLayer(file.get(), "other");
  add();
  const dvfCurveArray* newest = dvfAssemblyGetCurrentContainer(file.get(), file->top)->curveArrays;
  // The newest array is first: it has the one curve on layer "other", and the next has the two
  // added before.
  ASSERT_EQ(count(newest), 2);
  EXPECT_EQ(newest->count, 1);
  EXPECT_EQ(newest->next->count, 2);
}

TEST(dvfShape, CurvesFindTheArrayOfTheirLookAmongMany) {
  dvfTestFile file;
  const auto arrayOf = [&](int layer) {
    setItemLayer(file.get(), std::to_string(layer).c_str());
    return dvfAssemblyGetCurveArray(file.get(), file->top);
  };
  std::vector<dvfCurveArray*> arrays;
  // Each layer gets an array of its own, and the second loop must find every one again without
  // making more.
  for (int i = 0; i < 60; i++) arrays.push_back(arrayOf(i));
  for (int i = 0; i < 60; i++) EXPECT_EQ(arrayOf(i), arrays[i]);

  // A deleted array must not be found again. The first call makes a new one and the second has to
  // return that same one.
  dvfCurveArrayDelete(arrays[30]);
  dvfCurveArray* made = arrayOf(30);
  EXPECT_EQ(arrayOf(30), made);
  // The new array is at the head of the list, so counting from it gives the 59 that remained and
  // itself.
  EXPECT_EQ(count(made), 60);

  // Setting the appearance of a shape changes all its arrays.
  dvfShapeSetAppearance(file->top->shape, red(file.get()));
  file->context.appearance = red(file.get());
  // The search must go by the present appearance of the array, not by the one it had when it was
  // made.
  EXPECT_EQ(arrayOf(7), arrays[7]);
}

TEST(dvfCurveArray, RemovesEveryEntryOfACurveWithItsReferences) {
  dvfCurveArray* array = dvfCurveArrayCreate();
  dglMSCurve* twice = dglMSCurveAlloc();
  // This reference belongs to the test and keeps the curve alive after it has left the array.
  twice->refCount++;
  // `i % 20` is 0 for 0 and 20, so `twice` is entered two times among 40 entries. With the test's
  // own reference that makes 3.
  for (int i = 0; i < 40; i++) dvfCurveArrayAdd(array, i % 20 ? dglMSCurveAlloc() : twice);
  EXPECT_EQ(twice->refCount, 3);
  dvfCurveArrayRemove(array, twice);
  // Both entries go in one call, leaving 40 - 2 = 38 curves, and the curve keeps just the test's
  // reference.
  EXPECT_EQ(array->count, 38);
  EXPECT_EQ(twice->refCount, 1);
  dglMSCurveRelease(twice);
  dvfCurveArrayDelete(array);
}

TEST(dvfShape, CopiesPlaceTheirContent) {
  dvfTestFile file;
  file.addTriangle(file->top, 1, 1);
  const double at[] = {1, 2, 3};
  dvfAssemblyAddPoint(file.get(), file->top, dvfPointCreate(at));
  dvfFeature* feature = dvfFeatureCreate();
  dvfFeatureSetName(feature, "hole");
  dvfContainerAddFeature(file->top->shape, feature);
  dvfCopyright* notice = dvfCopyrightCreate();
  dvfCopyrightSetText(notice, "ours");
  dvfShapeAddCopyright(file->top->shape, notice);

  // Elements 12 to 14 hold the translation, so this matrix moves by 10 along x.
  const double moved[16] = {1, 0, 0, 0, 0, 1, 0, 0, 0, 0, 1, 0, 10, 0, 0, 1};
  for (const bool merge : {false, true}) {
    SCOPED_TRACE(merge ? "merged" : "separate");
    dvfShape* target = dvfShapeCreate();
    // The first copy is moved and painted, the second is neither, so the two can be told apart
    // below.
    dvfShapeCopy(target, file->top->shape, moved, red(file.get()), merge);
    dvfShapeCopy(target, file->top->shape, nullptr, nullptr, merge);

    // Separate bodies are moved by their matrix. Merged content is transformed itself.
    EXPECT_EQ(count(target->bodies), merge ? 1 : 2);
    EXPECT_EQ(dotOctreeCountTriangles(target->octree, 0), 2u);
    // The triangle reaches x = 1. Merging moves the vertices themselves, to 11, while a separate
    // body keeps its coordinates and has the 10 in its matrix.
    EXPECT_FLOAT_EQ(target->octree->bbox[3], merge ? 11 : 1);
    // Newer records come first, so the first copy is the second body, or after merging the second
    // level of the only body.
    const dvfBody* first = merge ? target->bodies : target->bodies->next;
    EXPECT_FLOAT_EQ(first->transform[12], merge ? 0 : 10);
    const dvfBodyLod* lod = merge ? first->lods->next : first->lods;
    EXPECT_EQ(lod->containers->points->point[0], merge ? 11 : 1);
    EXPECT_EQ(lod->containers->faces->appearance, red(file.get()));

    EXPECT_EQ(count(target->features), 2);
    EXPECT_EQ(count(target->copyrights), 1);
    dvfShapeDelete(target);
  }
}

// A curve shared by several owners must be transformed once, not once for each owner. Moving by 10
// and scaling by 0.5 puts the start of the edge at x = 5. Separate copies keep that value and
// merged ones move it on to 15. If the bodies are 3 apart, one curve can't serve both after
// merging, so there must be two, at 15 and 18.
TEST(dvfShape, AnEdgeOfTwoFacesMovesOnceAndStaysSharedInCopies) {
  const double start[] = {0, 0, 0}, along[] = {1, 0, 0};
  const double moved[16] = {1, 0, 0, 0, 0, 1, 0, 0, 0, 0, 1, 0, 10, 0, 0, 1};
  dvfTestFile file;
  file->scale = 0.5;
  file->unitFlags = DVF_UNIT_SCALED;

  // The faces are in two bodies. Their common edge is added before them, and is also a free curve.
  dglMSCurve* edge = dglMSCurveCreate(dglCurveCreateLine(start, along));
  // The edge and both faces are transformed with the same pass, which is how the later calls know
  // that the edge has moved already.
  dglMSCurveTransform(edge, moved, DGL_PASS_PLACEMENT);
  dvfAssemblyAddEdge(file.get(), file->top, edge);
  dvfAssemblyAddCurve(file.get(), file->top, edge);
  for (const dvfBodyKind kind : {DVF_BODY_SOLID, DVF_BODY_OTHER}) {
    dglLoop* loop = dglLoopCreate();
    dglLoopAddEdge(loop, dglEdgeCreate(edge, 1, nullptr));
    dglFace* face = dglFaceCreate();
    dglFaceAddLoop(face, loop);
    dglFaceTransform(face, moved, DGL_PASS_PLACEMENT);
    file->context.bodyKind = kind;
    dvfAssemblyAddFace(file.get(), file->top, face);
  }

  const struct {
    const char* name;
    bool merge;
    float apart;  // distance between the bodies
    std::multiset<double> starts;
  } cases[] = {
      {"separate", false, 0, {5}},
      {"separate, the bodies apart", false, 3, {5}},
      {"merged", true, 0, {15}},
      {"merged, the bodies apart", true, 3, {15, 18}},
  };
  dvfShape* copies[std::size(cases)];
  for (size_t i = 0; i < std::size(cases); i++) {
    // Changes the matrix of the newest body only, so the distance to the other body is `apart`.
    // The source is altered for each case, and copies made earlier must not notice.
    file->top->shape->bodies->transform[12] = cases[i].apart;
    copies[i] = dvfShapeCreate();
    dvfShapeCopy(copies[i], file->top->shape, moved, nullptr, cases[i].merge);
  }
  // The source goes first, so that only the copies still hold references when these are counted.
  dvfAssemblyDeleteShape(file->top);

  for (size_t i = 0; i < std::size(cases); i++) {
    SCOPED_TRACE(cases[i].name);
    std::set<const dglMSCurve*> curves;
    int uses = 0;
    const auto add = [&](const dglMSCurve* curve) {
      curves.insert(curve);
      uses++;
    };
    dvfForEachContainer(copies[i], [&](const dvfContainer* container) {
      if (container->faces) add(container->faces->loops->edges->edge);
      if (container->edgeLists) add(container->edgeLists->curves[0]);
      if (container->curveArrays) add(container->curveArrays->curves[0]);
    });
    // The uses are one in each of the two faces, one in the edge list and one in the curve array.
    EXPECT_EQ(uses, 4);
    std::multiset<double> starts;
    for (const dglMSCurve* curve : curves) {
      starts.insert(static_cast<const dglCurveLine*>(curve->curve->data)->point[0]);
      // Subtracting the references of every distinct curve from the uses must give 0. A positive
      // rest means that a reference is missing, a negative one that a curve would never be freed.
      uses -= curve->refCount;
    }
    EXPECT_EQ(starts, cases[i].starts);
    EXPECT_EQ(uses, 0);
    dvfShapeDelete(copies[i]);
  }
}

TEST(dvfShape, IdsAreMadeOnceForEachList) {
  dvfShape* shape = dvfShapeCreate();
  dpgAttrList lists[2] = {};
  EXPECT_STREQ(dvfShapeMakeAttrId(shape, &lists[0]), "!_1");
  EXPECT_STREQ(dvfShapeMakeAttrId(shape, &lists[1]), "!_2");
  // A list that has an id keeps it, so the third call returns the first id and uses up no number.
  EXPECT_STREQ(dvfShapeMakeAttrId(shape, &lists[0]), "!_1");
  // The lists are local to the test, so deleting the shape doesn't free their entries.
  for (dpgAttrList& list : lists) dpgAttrListFree(&list);
  dvfShapeDelete(shape);
}

TEST(dvfDatum, AMissingZAxisFollowsFromTheOthers) {
  const double origin[] = {0, 0, 0};
  const double x[] = {2, 0, 0};
  const double y[] = {0, 5, 0};
  dvfDatumCsys* csys = dvfDatumCsysCreate(origin, x, y, nullptr, false);
  // The cross product of x and y would be (0, 0, 10). The result has only its direction and takes
  // the length 2 of the x axis.
  EXPECT_THAT(csys->axisZ, ElementsAre(0, 0, 2));
  dvfDatumCsysDelete(csys);
}

TEST(dvfAttributeGroup, IsListedOnlyWhenAdded) {
  dvfTestFile file;
  // The group is made by the search but not yet listed with the node, even after it gets a value.
  dvfAttributeGroup* group = dvfAssemblyFindAttributeGroup(file->top, "Physical");
  dvfAttributeGroupAddValue(file.get(), group, "Colour", "red");
  EXPECT_FALSE(file->top->attributeGroups);

  dvfAssemblyAddAttributeGroup(file->top, group);
  // Adding the group again must not enter it twice, which would make the list point to itself.
  dvfAssemblyAddAttributeGroup(file->top, group);
  EXPECT_EQ(count(file->top->attributeGroups), 1);
  EXPECT_EQ(dvfAssemblyFindAttributeGroup(file->top, "Physical"), group);
}

TEST(dvfAttributeGroup, LoadCasesAreKnownByTheirName) {
  dvfAttributeGroup* group = dvfAttributeGroupCreate();
  EXPECT_FALSE(dvfIsLoadCaseName(nullptr));
  // A group without a name is as valid an argument as null and is no load case.
  EXPECT_FALSE(dvfIsLoadCaseName(group));
  dvfAttributeGroupSetName(group, "KS_Load_Case_7");
  EXPECT_TRUE(dvfIsLoadCaseName(group));
  // This name stops within the expected beginning, so a comparison limited to the length of the
  // name would wrongly accept it.
  dvfAttributeGroupSetName(group, "KS_Load_Ca");
  EXPECT_FALSE(dvfIsLoadCaseName(group));
  dvfAttributeGroupDelete(group);
}

TEST(dvfFeature, MovesWithAllBelowIt) {
  dvfShape* shape = dvfShapeCreate();
  dvfFeature* part = dvfFeatureCreate();
  dvfFeature* hole = dvfFeatureCreate();
  dvfFeature* thread = dvfFeatureCreate();
  dvfContainerAddFeature(shape, part);
  dvfContainerAddFeature(shape, hole);
  // The thread is attached while `hole` is still at the top level, so the next call has to move a
  // whole branch.
  dvfFeatureAddChild(hole, thread);
  dvfFeatureAddChild(part, hole);
  EXPECT_EQ(shape->features, part);
  // Adding `hole` to `part` must also take it out of the list of the shape, or it would be deleted
  // twice.
  EXPECT_FALSE(part->next);
  EXPECT_EQ(part->firstChild->firstChild, thread);

  dvfFeature* copy = dvfFeatureCopy(part);
  // Deleting a child clears the pointer in its parent. The original keeps its thread, which shows
  // that the copy is deep.
  dvfFeatureDelete(copy->firstChild->firstChild);
  EXPECT_FALSE(copy->firstChild->firstChild);
  dvfFeatureDelete(copy);
  EXPECT_EQ(hole->firstChild, thread);
  dvfShapeDelete(shape);
}

TEST(dvfViewable, OwnsSheetsFilesAndLanguages) {
  dvfTestFile file;
  dvfViewable* drawing = dvfViewableCreate(DVF_VIEWABLE_DRAWING);
  // Does nothing, since the viewable has no language yet.
  dvfViewableAddSrcLangInfo(drawing, "de", nullptr, nullptr);
  EXPECT_FALSE(drawing->language);
  dvfViewableSetLangInfo(drawing, "en", "a.xliff", "frame");
  dvfViewableAddSrcLangInfo(drawing, "de", nullptr, nullptr);
  EXPECT_STREQ(drawing->language->next->code, "de");

  dvfSheet* first = dvfViewableAddSheet(drawing);
  dvfSheet* second = dvfViewableAddSheet(drawing);
  dvfSheetSetName(second, "B");
  dvfViewableRemoveSheet(drawing, first);
  EXPECT_EQ(dvfViewableFirstSheet(drawing), second);
  EXPECT_FALSE(dvfViewableDetachSheet(drawing, first));

  dvfViewableAddFile(drawing, dvfViewableFileCreate());
  dvfAssemblyAddViewable(file->top, drawing);
  // The viewable is deleted while the node still lists it, and the file is destroyed later.
  // Neither may free it a second time.
  dvfViewableDelete(drawing);
}

TEST(dvfShapeBox, ExactGeometryIsMeasured) {
  const double origin[3] = {0, 0, 0}, x[3] = {1, 0, 0}, y[3] = {0, 1, 0}, far[3] = {9, 9, 9};
  dvfContainer* container = dvfContainerCreate();
  const auto boxOf = [container](uint32_t mode) {
    // Starts with an inverted box, minimum above maximum, so that the first thing measured sets
    // all six values. An empty result stands for the return value -1.
    std::vector<double> box(6, DVF_BOX_LIMIT);
    std::fill(box.begin() + 3, box.end(), -DVF_BOX_LIMIT);
    if (dvfContainerAddBox(container, mode, box.data())) box.clear();
    return box;
  };
  EXPECT_THAT(boxOf(DVF_BOX_EXACT), ElementsAre());

  dglEdgeList* edges = dglEdgeListCreate();
  dglEdgeListAdd(edges, dglMSCurveCreate(dglCurveCreateLine(origin, far)));
  dvfContainerAddEdgeList(container, edges);
  dvfCurveArray* curves = dvfCurveArrayCreate();
  dvfCurveArrayAdd(curves, dglMSCurveCreate(dglCurveCreateCircle(origin, x, y, nullptr, 2)));
  dvfContainerAddCurveArray(container, curves);
  // The line contributes 0 to 9 on each axis, and the circle with radius 2 contributes -2 to 2 in
  // x and y.
  EXPECT_THAT(boxOf(DVF_BOX_EXACT), ElementsAre(-2, -2, 0, 9, 9, 9));

  // As soon as there are faces, edges no longer count separately.
  dglFace* face = dglFaceCreate();
  dglFaceSetSurface(face, dglSurfaceCreatePlane(origin, x, y, nullptr));
  dvfContainerAddFace(container, face);
  // Without the edge the maximum falls from 9 to the 2 of the circle. The plane has no loops and
  // is measured from 0 to 1 along its two axes, as the next check shows.
  EXPECT_THAT(boxOf(DVF_BOX_EXACT), ElementsAre(-2, -2, 0, 2, 2, 0));
  EXPECT_THAT(boxOf(DVF_BOX_EXACT | DVF_BOX_NO_CURVES), ElementsAre(0, 0, 0, 1, 1, 0));
  dvfContainerDelete(container);
}

TEST(dvfShape, OnlyWhatIsFiniteReachesTheWriters) {
  // 1e200 is finite as a double but far above the largest float, about 3.4e38, so it must be
  // treated as infinite.
  constexpr double kNear[3] = {1, 2, 3}, kFar[3] = {0, 1e200, 0}, kX[3] = {1, 0, 0},
                   kY[3] = {0, 1, 0}, kZ[3] = {0, 0, 1};
  dvfTestFile file;
  dglFace* faces[2];
  for (const double* place : {kNear, kFar}) {
    dvfAssemblyAddPoint(file.get(), file->top, dvfPointCreate(place));
    dvfAssemblyAddDatumAxis(file.get(), file->top, dvfDatumAxisCreate(place, kZ, false));
    // `place == kFar` compares pointers and gives the index, 0 for the near face and 1 for the far
    // one.
    faces[place == kFar] = dvfAssemblyAddFaceWithLoops(
        file.get(), file->top, dglSurfaceCreatePlane(place, kX, kY, kZ), nullptr);
    dvfAssemblyAddCurve(file.get(), file->top, dglMSCurveCreate(dglCurveCreateLine(kX, place)));
  }
  dvfMassProperties& mass = file->top->shape->massProperties;
  mass.volume = std::numeric_limits<double>::infinity();
  mass.valid = DVF_MASS_AREA | DVF_MASS_VOLUME;
  // The five are the far point, axis, plane and curve, and the infinite volume. The second call
  // finds nothing left to drop.
  EXPECT_EQ(dvfShapeDropInfinite(file->top->shape), 5);
  EXPECT_EQ(dvfShapeDropInfinite(file->top->shape), 0);
  // Only the bit of the volume is cleared, so the valid area survives.
  EXPECT_EQ(mass.valid, DVF_MASS_AREA);
  EXPECT_TRUE(faces[0]->surface);
  // The face record itself stays and loses just its surface.
  EXPECT_FALSE(faces[1]->surface);
  dvfForEachContainer(file->top->shape, [](const dvfContainer* container) {
    EXPECT_EQ(count(container->points), 1);
    EXPECT_EQ(count(container->datumAxes), 1);
  });
}

TEST(dvfDump, PrintsFeaturesAndDatums) {
  dvfFeature* feature = dvfFeatureCreate();
  dvfFeature* child = dvfFeatureCreate();
  dvfFeatureSetName(feature, "HOLE");
  dvfFeatureSetId(child, "F2");
  child->marker = 3;
  dvfFeatureAddChild(feature, child);
  const double point[3] = {1, 2, 3}, axis[3] = {0, 0, 0.5};
  dvfDatumAxis* datum = dvfDatumAxisCreate(point, axis, false);
  dvfInit();
  const float colour[3] = {1, 0.5, 0};
  dappMaterial* material = dappMaterialFromColour(colour);
  dappAppearance* appearance = dappAppearanceCreate();
  appearance->material = material;
  datum->appearance = appearance;

  testing::internal::CaptureStderr();
  dglFeatureDump(feature, 2);
  dglDatumAxisDump(datum, 2);
  // The raw string starts with a line break, which the dump prints before each block. Fields that
  // aren't set are left out: the outer feature has no id and the inner one no name. `marker` is
  // printed as the type.
  EXPECT_EQ(testing::internal::GetCapturedStderr(), R"(
  feature {
    type       : "0"
    name       : "HOLE"

    feature {
      type       : "3"
      id         : "F2"
    }
  }

  datumAxis {
    point      : 1, 2, 3
    axis       : 0, 0, 0.5
    color      : 1, 0.5, 0
  }
)");
  // Deletes the child too. The datum, its appearance and the material are freed one by one, each
  // user before what it uses.
  dvfFeatureDelete(feature);
  dvfDatumAxisDelete(datum);
  dappAppearanceDelete(appearance);
  dappMaterialDelete(material);
}
