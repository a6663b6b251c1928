/*
 * Tests how the shapes below a node are merged into a single shape of that node, and how the size,
 * box, mass and fineness of shapes are worked out. The merge tests build a small tree in a
 * dvfTestFile, set mergeChildren on the node that is to get the shape, call
 * dvfAssemblyMergeChildShapes and then look at that node's shape, box and details. The last test
 * gets its merge through dvfFileWriteAllShapes instead. In the transforms, elements 12 and 13 are
 * the shifts along x and y.
 */
#include <gmock/gmock.h>
#include <gtest/gtest.h>

#include <string>
#include <vector>

#include "geometry/dgl/surface.h"
#include "mesh/dot/group.h"
#include "mesh/dot/lod.h"
#include "structure/dvf/assembly/assembly.h"
#include "structure/dvf/assembly/assembly_details.h"
#include "structure/dvf/assembly/overrides.h"
#include "structure/dvf/output/library.h"
#include "structure/dvf/output/output.h"
#include "structure/dvf/shapes/body.h"
#include "structure/dvf/shapes/shape.h"
#include "structure/dvf/shapes/shape_box.h"
#include "structure/dvf/shapes/shape_optimise.h"
#include "structure/dvf/shapes/shape_walk.h"
#include "structure/dvf/source.h"
#include "structure/dvf/test_file.h"
#include "structure/dvf/tolerance.h"

TEST(dvfAssembly, TheSizeOfAShapeSetsTheRelativeTolerance) {
  dvfTestFile file;
  file->toleranceFlags = DVF_TOLERANCE_RELATIVE;
  file->scale = 0.001;
  file->unitFlags = DVF_UNIT_SCALED;
  dvfAssemblyComputeModelSize(file.get(), file->top);  // no shape, so no size
  file.addTriangle(file->top, 3000, 4000);
  dvfAssemblyComputeModelSize(file.get(), file->top);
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
  node->transform[12] = 100;  // also applies to the merged shape

  // Without mergeChildren the call leaves the node as it is, so the same tree can be used for the
  // second call.
  dvfAssemblyMergeChildShapes(file.get(), node, 0);
  EXPECT_EQ(node->shape, nullptr) << "nobody asked for it";
  node->mergeChildren = 1;
  dvfAssemblyMergeChildShapes(file.get(), node, 0);
  ASSERT_NE(node->shape, nullptr);
  // Only the child's shift of 10 goes into the body. The node's own shift of 100 still applies to
  // its whole shape, so a body at 110 would be moved by 100 twice.
  EXPECT_EQ(node->shape->bodies->transform[12], 10);
  // The definition is also a node of its own below the top, so it keeps its shape after an
  // instance of it was merged.
  EXPECT_NE(definition->shape, nullptr);
  EXPECT_TRUE(node->secondFlags & DVF_ASSEMBLY_CHILDREN_MERGED);
}

// An embedded desk with a drawer, which holds a box.
class dvfMerge : public testing::Test {
 protected:
  // In the desk's coordinates the box's triangle starts at (100, 10): 100 along x from the drawer
  // and 10 along y from the box itself. The expected numbers in the tests follow from this.
  dvfMerge() {
    desk = file.addNode(file->top, "desk");
    drawer = file.addNode(desk, "drawer");
    box = file.addNode(drawer, "box");
    desk->mergeChildren = 1;
    drawer->transform[12] = 100;
    box->transform[13] = 10;
    file.addTriangle(box, 1, 2);
  }

  dvfTestFile file;
  dvfAssembly* desk;
  dvfAssembly* drawer;
  dvfAssembly* box;
};

TEST_F(dvfMerge, TheBoxHoldsEachPartWhereItLies) {
  file.addTriangle(desk, 60, 40);
  // This first pass gives the desk a box around its own triangle only. The pass after the merge
  // then has to update a box that already exists.
  dvfShapeOptimise(file.get(), desk);
  ASSERT_EQ(desk->boundingBox[3], 60);
  dvfAssemblyMergeChildShapes(file.get(), desk, 0);
  dvfShapeOptimise(file.get(), desk);
  // The merged triangle covers x from 100 to 101 and y from 10 to 12. So the largest x is now 101,
  // while the largest y is still the 40 of the desk's own triangle.
  EXPECT_THAT(desk->boundingBox, testing::ElementsAre(0, 0, 0, 101, 40, 0));
}

TEST_F(dvfMerge, TheShapeIsAsHeavyAsItsParts) {
  dvfAssembly* pen = file.addNode(desk, "pen");
  file.addTriangle(pen, 1, 2);
  for (dvfAssembly* part : {box, pen}) {
    dvfMassProperties* mass = &part->shape->massProperties;
    mass->mass = part == box ? 3 : 1;
    mass->centre[0] = 2;
    mass->valid = DVF_MASS_MASS | DVF_MASS_CENTRE | DVF_MASS_VOLUME;
  }
  dvfAssemblyMergeChildShapes(file.get(), desk, 0);
  const dvfMassProperties& whole = desk->shape->massProperties;
  // Both parts have the volume flag, but the merged shape gets only mass and centre.
  EXPECT_EQ(whole.valid, DVF_MASS_MASS | DVF_MASS_CENTRE);
  EXPECT_EQ(whole.mass, 4);
  // The box's centre at 2 lies at 102 in the desk, because the drawer is shifted by 100, and the
  // pen isn't shifted. Weighted by the masses 3 and 1, this gives 308 / 4 = 77.
  EXPECT_EQ(whole.centre[0], (3 * 102 + 1 * 2) / 4.0);
}

TEST(dvfShapeGetBox, MeasuresBodiesAtTheirPlaces) {
  dvfTestFile file;
  const double origin[3] = {0, 0, 0}, u[3] = {2, 0, 0}, v[3] = {0, 1, 0};
  // The plane starts at the origin, and its u vector is 2 long, so the face covers x from 0 to 2.
  // With the body's shift of 10 this becomes 10 to 12.
  dvfAssemblyAddFaceWithLoops(file.get(), file->top, dglSurfaceCreatePlane(origin, u, v, nullptr),
                              nullptr);
  file->top->shape->bodies->transform[12] = 10;
  double box[6];
  ASSERT_EQ(dvfShapeGetBox(file->top->shape, DVF_BOX_CONICS, box), 0);
  EXPECT_EQ(box[0], 10);
  EXPECT_EQ(box[3], 12);
}

TEST_F(dvfMerge, AComponentOfAnotherFileKeepsAllAndIsNamed) {
  dvfAssembly* lamp = file.addNode(drawer, "lamp");
  dvfAssemblyReferenceLibrary(file.get(), lamp, DVF_SOURCE_SEPARATE, "lamp.asm", nullptr, nullptr,
                              nullptr, nullptr);
  testing::internal::CaptureStderr();
  dvfAssemblyMergeChildShapes(file.get(), desk, 0);
  EXPECT_THAT(testing::internal::GetCapturedStderr(), testing::HasSubstr("component [lamp]"));
  // A merge happens completely or not at all: one component that can't be merged leaves the desk
  // without a shape, and the box keeps its own.
  EXPECT_FALSE(desk->shape);
  EXPECT_TRUE(box->shape);
}

TEST_F(dvfMerge, ComponentsKeepTheColoursThatAssembliesGiveThem) {
  const float blue[] = {0, 0, 1}, red[] = {1, 0, 0};
  dappAppearance* given = dappFileGetColourAppearance(file->appearances, blue);
  dappAppearance* fromOutside = dappFileGetColourAppearance(file->appearances, red);
  dvfAssembly* pen = file.addNode(desk, "pen");
  dvfAssemblySetId(desk, "2");
  dvfAssemblySetId(drawer, "3");
  dvfAssemblySetId(box, "4");
  dvfAssemblySetId(pen, "5");
  // The path has the ids of the components below the node that gives the colour. So "3:4" is the
  // box in the drawer, seen from the desk, and "2:5" below is the pen in the desk, seen from the
  // top.
  dvfAssemblyAddComponentAppearance(desk, given, 1, "3:4", nullptr);
  dvfAssemblyAddComponentAppearance(file->top, fromOutside, 1, "2:5", nullptr);
  file.addTriangle(drawer, 3, 4);
  file.addTriangle(pen, 1, 1);
  dvfAssemblyMergeChildShapes(file.get(), desk, 0);
  std::vector<const dappAppearance*> colours;
  dvfForEachContainer(desk->shape, [&](const dvfContainer* container) {
    colours.push_back(container->faces->tessellation->lods->groups->appearance);
  });
  // The order is pen, box, drawer. The pen's colour comes from above the desk and still reaches
  // the merged body. The drawer's own triangle has no colour, because "3:4" names only the box in
  // it.
  EXPECT_THAT(colours, testing::ElementsAre(fromOutside, given, nullptr))
      << "the newest body first";
}

TEST_F(dvfMerge, AShapeIsAsFineAsItsCoarsestPart) {
  dvfAssembly* pen = file.addNode(desk, "pen");
  file.addTriangle(pen, 1, 2);
  file.addTriangle(desk, 1, 2);
  for (dvfAssembly* part : {box, pen, desk}) {
    // A larger source size allows a larger chord height, so the box becomes the coarsest of the
    // three parts.
    dvfFileSetSourceSize(file.get(), part == box ? 100 : 1);
    EXPECT_EQ(dvfFileOutputAssemblyShape(file.get(), part), 0);
    ASSERT_TRUE(part->shape) << "waits";
  }
  const double coarsest = dvfAssemblyDetailsGet(box).maxChordHeight;
  EXPECT_GT(coarsest, dvfAssemblyDetailsGet(pen).maxChordHeight);
  dvfAssemblyMergeChildShapes(file.get(), desk, 0);
  dvfShapeOptimise(file.get(), desk);
  EXPECT_EQ(dvfAssemblyDetailsGet(desk).maxChordHeight, coarsest);
}

TEST_F(dvfMerge, EdgesOfAnyLengthAreTheCoarsest) {
  dvfAssembly* pen = file.addNode(desk, "pen");
  file.addTriangle(pen, 1, 2);
  dvfAssemblyDetailsMake(box)->maxEdgeLength = 0.1;
  // Here -1 means that edges may have any length. It counts as coarser than 0.1 although it is the
  // smaller number, so taking the plain maximum would be wrong.
  dvfAssemblyDetailsMake(pen)->maxEdgeLength = -1;
  dvfAssemblyMergeChildShapes(file.get(), desk, 0);
  EXPECT_EQ(dvfAssemblyDetailsGet(desk).maxEdgeLength, -1);
}

TEST_F(dvfMerge, DefinitionsStayWhileSomethingShowsThem) {
  for (const bool isShownElsewhere : {false, true}) {
    SCOPED_TRACE(isShownElsewhere);
    dvfTestFile other;
    dvfAssembly* shelf = other.addNode(other->top, "shelf");
    shelf->mergeChildren = 1;
    dvfAssembly* book = other.addNode(other->rootLibrary, "book");
    dvfAssemblySetAssemblyInstance(other.addNode(shelf, "first"), book);
    if (isShownElsewhere) dvfAssemblySetAssemblyInstance(other.addNode(other->top, "second"), book);
    other.addTriangle(book, 1, 2);
    // The writer is a lambda without captures, and it can still reach this vector because it is
    // static. For the same reason the vector outlives each round of the loop and must be cleared.
    static std::vector<std::string> written;
    written.clear();
    dvfFileAddShapeWriter(other.get(), [](dvfFile*, dvfAssembly* node) {
      written.push_back(node->name);
      return 0;
    });
    EXPECT_EQ(dvfFileWriteAllShapes(other.get()), 0);
    EXPECT_EQ(!(book->secondFlags & DVF_ASSEMBLY_ABSORBED), isShownElsewhere);
    // The merged shelf is written in both cases. The book is written too if the second instance,
    // outside the shelf, still needs it.
    EXPECT_EQ(written.size(), isShownElsewhere ? 2u : 1u);
  }
}
