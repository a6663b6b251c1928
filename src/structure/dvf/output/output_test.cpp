/*
 * Checks how an assembly's shapes are optimised, written and freed, and how ids, overrides, states
 * and file names are adjusted for the output. Most tests of shapes share the fixture dvfOutput,
 * whose fake writers note their calls in the variables below instead of writing files. Those
 * variables and the driver hooks are global, so the fixture's constructor sets them up and its
 * destructor puts the hooks back. A test builds a small assembly, runs one or more output steps,
 * and compares what the writers received with what is left in the tree.
 */
#include "structure/dvf/output/output.h"

#include <gmock/gmock.h>
#include <gtest/gtest.h>

#include <sys/time.h>

#include <cmath>
#include <filesystem>
#include <fstream>
#include <set>
#include <string>
#include <vector>

#include "foundation/dpg/error.h"
#include "foundation/dpg/pool.h"
#include "foundation/dpg/string_table.h"
#include "geometry/dgl/face.h"
#include "geometry/dgl/surface.h"
#include "mesh/dot/group.h"
#include "mesh/dot/lod.h"
#include "platform/plat/text.h"
#include "structure/dvf/assembly/assembly_details.h"
#include "structure/dvf/assembly/overrides.h"
#include "structure/dvf/driver_hooks.h"
#include "structure/dvf/journal/journal.h"
#include "structure/dvf/levels/lod_settings.h"
#include "structure/dvf/limits.h"
#include "structure/dvf/markup/markup.h"
#include "structure/dvf/names/naming.h"
#include "structure/dvf/names/safe_name.h"
#include "structure/dvf/output/library.h"
#include "structure/dvf/output/time_stamp.h"
#include "structure/dvf/output/writers.h"
#include "structure/dvf/shapes/attribute_group.h"
#include "structure/dvf/shapes/body.h"
#include "structure/dvf/shapes/datum.h"
#include "structure/dvf/shapes/face_help.h"
#include "structure/dvf/shapes/shape.h"
#include "structure/dvf/shapes/shape_add.h"
#include "structure/dvf/shapes/shape_optimise.h"
#include "structure/dvf/shapes/shape_walk.h"
#include "structure/dvf/states/state.h"
#include "structure/dvf/states/state_item.h"
#include "structure/dvf/test_file.h"
#include "structure/dvf/tolerance.h"

using testing::Contains;
using testing::ElementsAre;
using testing::IsEmpty;
using testing::Not;
using testing::StrEq;

namespace fs = std::filesystem;

namespace {

// Names of the shapes that the writers of these tests have received, and the status that they
// return.
std::vector<std::string> written;
// 0 lets the shape be freed after writing, 1 keeps it in memory, and -1 is a failure. Tests change
// it between calls.
int shapeStatus;
bool structureWritten;
// Copies the pointers and not the texts, so the names must still exist when a test compares them.
std::vector<const char*> hiddenLayers;

// Notes the node and its shape file, such as "plate frame.\?\?\?", or "plate -" if the shape has
// no file name.
int writeShape(dvfFile*, dvfAssembly* node) {
  written.push_back(std::string(node->name) + " " +
                    (node->shapeFileName ? node->shapeFileName : "-"));
  return shapeStatus;
}
// A second writer has to be another function, since the same function added twice is called once.
// It notes nothing, so it doesn't disturb the expected lists.
int writeShapeToo(dvfFile*, dvfAssembly*) { return 0; }
// Returns 1, which is success for a finish step, whereas shape writers succeed with 0.
int writeStructure(dvfFile*) {
  structureWritten = true;
  return 1;
}

// A plate with a bolt below it. Each has a shape of one triangle, so a complete output writes two
// shapes.
class dvfOutput : public testing::Test {
 protected:
  dvfOutput() {
    written.clear();
    shapeStatus = 0;
    structureWritten = false;
    // Makes the driver ask for both structure and shapes, whatever the hook answered before.
    dvfDriver.flagsGet = [] { return uint32_t{DVF_DRIVER_STRUCTURE | DVF_DRIVER_SHAPES}; };
    plate = file.addNode(file->top, "plate");
    bolt = file.addNode(plate, "bolt");
    file.addTriangle(plate, 1, 2);
    file.addTriangle(bolt, 1, 2);
  }
  // The hooks are global, and later tests would otherwise still get the answer set above.
  ~dvfOutput() override { dvfDriver = hooks; }

  // Members are initialised before the constructor's body runs, so this copy holds the hooks as
  // they were before the body replaces one.
  dvfDriverHooks hooks = dvfDriver;
  dvfTestFile file;
  dvfAssembly* plate;
  dvfAssembly* bolt;
};

}  // namespace

// Writes the plate alone first. The final output must then write just the bolt, although the
// writer was added twice.
TEST_F(dvfOutput, WritesEachShapeOnceAndFreesItAtOnce) {
  dvfFileAddShapeWriter(file.get(), writeShape);
  dvfFileAddShapeWriter(file.get(), writeShape);
  dvfFileAddFinishStep(file.get(), writeStructure);
  EXPECT_EQ(dvfFileOutputAssemblyShape(file.get(), plate), 0);
  EXPECT_FALSE(plate->shape);
  EXPECT_TRUE(bolt->shape);

  EXPECT_EQ(dvfFileGenerateOutput(file.get()), 1);
  EXPECT_FALSE(bolt->shape);
  EXPECT_TRUE(structureWritten);
  // File names are given in the order of writing: the first shape gets "frame", and later ones get
  // _2, _3 and so on.
  EXPECT_THAT(written, ElementsAre("plate frame.\?\?\?", "bolt frame_2.\?\?\?"));
}

// A shape is freed even if its writer fails, and the failure keeps the structure file from being
// written at the end.
TEST_F(dvfOutput, AFailedShapeFailsTheJob) {
  dvfFileAddShapeWriter(file.get(), writeShape);
  dvfFileAddFinishStep(file.get(), writeStructure);
  shapeStatus = -1;
  EXPECT_EQ(dvfFileOutputAssemblyShape(file.get(), plate), -1);
  EXPECT_FALSE(plate->shape);
  EXPECT_TRUE(dpgErrors.jobFailed);
  // Clears both the global flag and the writer's status. The final output must still return -1, so
  // the failure has to be remembered apart from them.
  dpgErrors.jobFailed = false;
  shapeStatus = 0;
  EXPECT_EQ(dvfFileGenerateOutput(file.get()), -1);
  EXPECT_FALSE(structureWritten);
}

TEST_F(dvfOutput, APartIsWrittenAndFreedWithAllBelowIt) {
  dvfFileAddShapeWriter(file.get(), writeShape);
  // Creates two levels, "harness" and "cable". Only the cable gets a shape, so the harness doesn't
  // appear among the written names.
  dvfAssembly* cable = dvfAssemblyFindOrCreatePath(plate, "harness/cable");
  file.addTriangle(cable, 1, 2);
  EXPECT_EQ(dvfFileWriteAssemblyShapes(file.get(), plate), 0);
  EXPECT_THAT(written,
              ElementsAre("plate frame.\?\?\?", "bolt frame_2.\?\?\?", "cable frame_3.\?\?\?"));
  for (const dvfAssembly* node : {plate, bolt, cable}) EXPECT_FALSE(node->shape);
}

// The first writer asks to keep the shape and the second doesn't. One request is enough, even if a
// later writer returns 0.
TEST_F(dvfOutput, AWriterCanKeepTheShape) {
  dvfFileAddShapeWriter(file.get(), writeShape);
  dvfFileAddShapeWriter(file.get(), writeShapeToo);
  shapeStatus = 1;
  EXPECT_EQ(dvfFileWriteAssemblyShapes(file.get(), plate), 0);
  EXPECT_TRUE(plate->shape);
  // The kept shapes are still in memory here, so it takes more than a missing shape to prevent a
  // second writing. The count stays at two: one for the plate, one for the bolt.
  EXPECT_EQ(dvfFileWriteAllShapes(file.get()), 0);
  EXPECT_EQ(written.size(), 2u);
}

// Writes the same node twice, with a triangle and a point each time, and compares the number of
// live pool blocks afterwards.
TEST_F(dvfOutput, NothingStaysOfAWrittenShape) {
  dvfFileAddShapeWriter(file.get(), writeShape);
  const auto blocksAfterWriting = [&] {
    // Without this, the node would count as written and the second round would skip it.
    bolt->flags &= ~DVF_ASSEMBLY_SHAPE_WRITTEN;
    file.addTriangle(bolt, 1, 2);
    const double origin[] = {0, 0, 0};
    dvfAssemblyAddPoint(file.get(), bolt, dvfPointCreate(origin));
    EXPECT_EQ(dvfFileWriteNodeShape(file.get(), bolt), 0);
    uint64_t blocks = 0;
    // Adds up the live blocks of each size class, counted in words from 1 to kPoolClasses - 1.
    for (uint32_t words = 1; words < kPoolClasses; words++) blocks += dpgPoolLiveCount(words);
    return blocks;
  };
  // The first round may leave things that last, such as the node's file name. The second must add
  // nothing to them, so the two counts have to be equal.
  const uint64_t first = blocksAfterWriting();
  EXPECT_EQ(blocksAfterWriting(), first);
}

// With this output flag, writing an assembly's shapes succeeds without calling a writer. Both
// shapes are written once all are asked for.
TEST_F(dvfOutput, SingleShapesWaitForTheEnd) {
  dvfFileAddShapeWriter(file.get(), writeShape);
  file->outputFlags |= DVF_OUTPUT_SINGLE_SHAPE;
  EXPECT_EQ(dvfFileWriteAssemblyShapes(file.get(), plate), 0);
  EXPECT_TRUE(written.empty());
  EXPECT_EQ(dvfFileWriteAllShapes(file.get()), 0);
  EXPECT_EQ(written.size(), 2u);
}

// The plate is to take in the shapes of its children, so neither the bolt nor the nut's definition
// may be written by itself before the merge.
TEST_F(dvfOutput, ShapesWaitForTheirMerge) {
  dvfFileAddShapeWriter(file.get(), writeShape);
  // Looks at the file's hidden names during the writing, since they differ from those before and
  // after it.
  const auto layers = [](dvfFile* written, dvfAssembly*) {
    hiddenLayers = written->hiddenNames;
    return 0;
  };
  dvfFileAddShapeWriter(file.get(), layers);
  plate->mergeChildren = 1;
  // The nut is an instance of a definition in the library, so its triangle belongs to the
  // definition and not to the node below the plate.
  dvfAssembly* definition = file.addNode(file->rootLibrary, "nut");
  dvfAssembly* nut = file.addNode(plate, "instance");
  ASSERT_EQ(dvfAssemblySetAssemblyInstance(nut, definition), 0);
  file.addTriangle(definition, 1, 2);

  // With false, the name is among the hidden ones when the two shapes are handed over. The call
  // with true takes it out again before anything is written, so the writer can see it only if it
  // was remembered with the waiting shapes.
  dvfFileSetSkipName(file.get(), "threads", false);
  EXPECT_EQ(dvfFileOutputAssemblyShape(file.get(), definition), 0);
  EXPECT_EQ(dvfFileOutputAssemblyShape(file.get(), bolt), 0);
  dvfFileSetSkipName(file.get(), "threads", true);
  EXPECT_THAT(written, IsEmpty());

  dvfAssemblyMergeChildShapes(file.get(), plate, 0);
  EXPECT_FALSE(bolt->shape) << "would be written without a component";
  int bodies = 0;
  for (const dvfBody* body = plate->shape->bodies; body; body = body->next) bodies++;
  // One body each from the plate, the bolt and the nut's definition.
  EXPECT_EQ(bodies, 3);
  EXPECT_EQ(dvfFileWriteAssemblyShapes(file.get(), plate), 0);
  // The merged shape needs one file, and none is written for the bolt or the nut.
  EXPECT_THAT(written, ElementsAre("plate frame.\?\?\?"));
  EXPECT_THAT(hiddenLayers, Contains(StrEq("threads")));
  // The remembered names apply just to the writing. Afterwards the file has its present ones
  // again.
  EXPECT_THAT(file->hiddenNames, Not(Contains(StrEq("threads"))));
  EXPECT_TRUE(definition->shape) << "others may show it";
  // The definition's shape was used for the merge but not moved, so it is freed no earlier than
  // the final output.
  EXPECT_EQ(dvfFileGenerateOutput(file.get()), 1);
  EXPECT_FALSE(definition->shape);
}

// Only while a model's shapes are written does the host still have the model.
TEST_F(dvfOutput, TheHostHelpsWithFacesThatWaitForTheirMerge) {
  int calls = 0;
  // Counts its calls and always reports success. The counter is passed as plain data because a
  // lambda without captures can't refer to a local variable.
  dvfFaceHelper = {[](void* data, dglFace*) { return ++*static_cast<int*>(data) > 0; }, &calls};
  dglFace* face = dvfAssemblyAddFaceWithLoops(file.get(), bolt, nullptr, nullptr);
  dglFaceSetSurface(face, dglSurfaceCreatePlane(nullptr, nullptr, nullptr, nullptr));
  dvfFileAddShapeWriter(file.get(), writeShape);
  plate->mergeChildren = 1;
  // The bolt waits for its merge, but the helper must be asked during this call already.
  EXPECT_EQ(dvfFileOutputAssemblyShape(file.get(), bolt), 0);
  // From here on there is no helper, so the final output must manage without one.
  dvfFaceHelper = {};
  EXPECT_EQ(calls, 1);
  EXPECT_FALSE(face->surface) << "would be divided again";
  EXPECT_EQ(dvfFileGenerateOutput(file.get()), 1);
}

// Shapes whose annotations refer to components must wait until the ids are final, but must be
// written with the tolerance that applied when they were handed over.
TEST_F(dvfOutput, OnlyWritingWaitsForNewIds) {
  // Static, as the writer below has no captures. Both lists are therefore cleared at the start, in
  // case the test is repeated in one process.
  static std::vector<std::string> paths;
  static std::vector<double> tolerances;
  paths.clear();
  tolerances.clear();
  dvfFileAddShapeWriter(file.get(), [](dvfFile* written, dvfAssembly* node) {
    dvfShapeVisitAnnotations(node->shape, [&](const dvfMarkup* note) {
      paths.push_back(note->references->path);
      tolerances.push_back(dvfFileGetTolerance(written));
      return false;
    });
    return 0;
  });
  // Names the attribute whose value becomes a component's id. Here the nut's id changes from "7"
  // to "P1", so the note's reference "/7" has to become "/P1".
  file.set("adapter/compIdParam", "Code");
  dvfAssembly* nut = file.addNode(file->rootDefinition, "nut");
  dvfAssemblySetId(nut, "7");
  dpgAttrListSetValue(&nut->attributes, dpgAttrKeyFromName("Code", true), dpgStringShare("P1"));
  dvfMarkup* note = dvfMarkupCreatePlacement();
  dvfAnnotationAddReference(note, "/7", "A11", true);
  file.addTriangle(file->rootDefinition, 1, 2);
  dvfAssemblyAddAnnotation(file.get(), file->rootDefinition, note);

  // The tolerance depends on the source size. It is noted for size 1 here, and the size changes to
  // 100 before the writing.
  dvfFileSetSourceSize(file.get(), 1);
  const double tolerance = dvfFileGetTolerance(file.get());
  // Handing over the same shape twice must not write it twice: the lists checked below have one
  // entry each.
  for (int i = 0; i < 2; i++) {
    EXPECT_EQ(dvfFileOutputAssemblyShape(file.get(), file->rootDefinition), 0);
  }
  EXPECT_THAT(paths, IsEmpty());
  dvfFileSetSourceSize(file.get(), 100);
  EXPECT_EQ(dvfFileGenerateOutput(file.get()), 1);
  EXPECT_THAT(paths, ElementsAre("/P1"));
  EXPECT_THAT(tolerances, ElementsAre(tolerance));
}

// The bolt is written and freed before the plate is told to merge its children, so its shape is no
// longer there to be merged.
TEST_F(dvfOutput, ChildrenThatCantMergeStayComponents) {
  dvfFileAddShapeWriter(file.get(), writeShape);
  EXPECT_EQ(dvfFileOutputAssemblyShape(file.get(), bolt), 0);
  plate->mergeChildren = 1;
  file.addTriangle(file.addNode(plate, "washer"), 1, 2);
  // Reports an error, since the bolt is in its file.
  dvfAssemblyMergeChildShapes(file.get(), plate, 0);
  EXPECT_FALSE(plate->secondFlags & DVF_ASSEMBLY_CHILDREN_MERGED);
  EXPECT_EQ(dvfFileWriteAllShapes(file.get()), 0);
  // The bolt from before, then the plate and the washer as shapes of their own.
  EXPECT_EQ(written.size(), 3u);
}

// Hands over two shapes at different source sizes, then checks that each is written with its own
// tolerance and not with the last one.
TEST_F(dvfOutput, AShapeKeepsItsToleranceWhileItWaits) {
  static std::vector<double> tolerances;
  tolerances.clear();
  dvfFileAddShapeWriter(file.get(), [](dvfFile* written, dvfAssembly*) {
    tolerances.push_back(dvfFileGetTolerance(written));
    return 0;
  });
  // The first setting names a profile, and the second switches on one of its steps. With such a
  // profile, shapes wait until dvfFileFinishShapes.
  file.set("adapter/prep", "fine");
  file.set("prep/fine/rdup", "1");
  dvfFileReadLodSettings(file.get());
  ASSERT_TRUE(file->lodSettings.prepEnabled) << "nothing would wait";
  std::vector<double> expected;
  for (dvfAssembly* node : {bolt, plate}) {
    // Size 1 for the bolt and 100 for the plate give two different tolerances, so a mix-up would
    // show.
    dvfFileSetSourceSize(file.get(), node == bolt ? 1 : 100);
    expected.push_back(dvfFileGetTolerance(file.get()));
    EXPECT_EQ(dvfFileOutputAssemblyShape(file.get(), node), 0);
  }
  // A third size makes the present tolerance differ from both of the remembered ones.
  dvfFileSetSourceSize(file.get(), 10000);
  const double last = dvfFileGetTolerance(file.get());
  EXPECT_TRUE(dvfFileFinishShapes(file.get()));
  EXPECT_LT(expected[0], expected[1]);
  // Compares the order as well: waiting shapes are written in the order in which they were handed
  // over, the bolt before the plate.
  EXPECT_EQ(tolerances, expected);
  // Writing with remembered tolerances must not change the one that the file has now.
  EXPECT_EQ(dvfFileGetTolerance(file.get()), last);
}

// A drawing isn't a shape file, so a job whose only writer is the one for drawings must not use up
// a file name.
TEST_F(dvfOutput, DrawingsOfShapesNeedNoShapeName) {
  // The table is global, so it is copied here and put back at the end.
  const dvfWriterTable table = dvfWriters;
  dvfWriters.hpglShape = writeShape;
  dvfFileAddShapeWriter(file.get(), writeShape);
  EXPECT_EQ(dvfFileWriteNodeShape(file.get(), plate), 0);
  // Now there is a writer besides the one for drawings, so the bolt gets a name. It is "frame" and
  // not "frame_2", since the plate took none.
  dvfFileAddShapeWriter(file.get(), writeShapeToo);
  EXPECT_EQ(dvfFileWriteNodeShape(file.get(), bolt), 0);
  EXPECT_THAT(written, ElementsAre("plate -", "bolt frame.\?\?\?"));
  dvfWriters = table;
}

// With nothing to store, no writer is called and no name is given, but the shape is freed and the
// result is still a success.
TEST_F(dvfOutput, ShapesWithoutContentLeaveNoName) {
  dvfFileAddShapeWriter(file.get(), writeShape);
  file->outputFlags = 0;  // the recipe wants no tessellation
  EXPECT_EQ(dvfFileWriteNodeShape(file.get(), plate), 0);
  EXPECT_TRUE(written.empty());
  EXPECT_FALSE(plate->shape);
  EXPECT_FALSE(plate->shapeFileName);
}

// ---- Optimising

TEST_F(dvfOutput, TheBoxHoldsATurnedBody) {
  // The box of the triangle goes from (0, 0) to (1, 2). After a turn by 45 degrees, no two corners
  // of that box span all of it.
  const float s = std::sqrt(0.5f);
  // The last four numbers hold the shift, here 5 along z. A point (x, y) goes to (s * (x - y), s *
  // (x + y), 5). Thus (0, 2) gives the least x, -2s, and (1, 0) the greatest, s, while (0, 0) and
  // (1, 2) give 0 and 3s for y.
  const float turned[16] = {s, s, 0, 0, -s, s, 0, 0, 0, 0, 1, 0, 0, 0, 5, 1};
  std::copy_n(turned, 16, plate->shape->bodies->transform);
  dvfShapeOptimise(file.get(), plate);
  EXPECT_THAT(plate->boundingBox,
              testing::Pointwise(testing::FloatNear(1e-6f), {-2 * s, 0.f, 5.f, s, 3 * s, 5.f}));
}

// Adds a datum before a solid to show that the optimiser sorts the bodies by kind and not by the
// order in which they were added.
TEST_F(dvfOutput, SolidsComeFirstAndDatumsAreTagged) {
  const double origin[] = {0, 0, 0};
  // The context sets the kind of the body that receives what is added next.
  file->context.bodyKind = DVF_BODY_DATUM;
  dvfAssemblyAddDatumAxis(file.get(), plate, dvfDatumAxisCreate(origin, origin, false));
  file->context.bodyKind = DVF_BODY_SOLID;
  file.addTriangle(plate, 1, 2);
  file->context.bodyKind = DVF_BODY_OTHER;
  file->context.bodyId = 5;
  dvfAssemblyGetCurrentContainer(file.get(), plate);  // adds an empty body

  dvfShapeOptimise(file.get(), plate);
  std::vector<int> kinds;
  for (const dvfBody* body = plate->shape->bodies; body; body = body->next) {
    kinds.push_back(body->kind);
  }
  EXPECT_THAT(kinds, ElementsAre(DVF_BODY_SOLID, DVF_BODY_OTHER, DVF_BODY_DATUM));
  // By the order checked above, the third body is the one with the datum axis.
  const dvfBody* datums = plate->shape->bodies->next->next;
  const dpgAttrEntry* layer =
      dpgAttrListGetValue(&datums->lods->containers->datumAxes->attributes, "Layer");
  ASSERT_TRUE(layer);
  EXPECT_STREQ(layer->values[0], "ksDatumPoint");
}

// Restoring the order twice must give the same result as doing it once. A second call that
// reordered the list again would undo the first.
TEST_F(dvfOutput, FacesReturnToTheirOrderOnce) {
  dglFace* faces[3];
  for (dglFace*& face : faces) {
    face = dvfAssemblyAddFaceWithLoops(file.get(), plate, nullptr, nullptr);
  }
  dvfAssemblyRestoreOrder(plate);
  dvfAssemblyRestoreOrder(plate);
  const dglFace* second = plate->shape->bodies->lods->containers->faces->next;
  EXPECT_EQ(second, faces[0]);  // after the face of the triangle
  // Two steps on from faces[0], past faces[1], so all three are in the order in which they were
  // added.
  EXPECT_EQ(second->next->next, faces[2]);

  // A new shape on the same node starts unordered, so the note that the order was restored must
  // not outlive the old shape.
  dvfAssemblyDeleteShape(plate);
  for (dglFace*& face : faces) {
    face = dvfAssemblyAddFaceWithLoops(file.get(), plate, nullptr, nullptr);
  }
  dvfAssemblyRestoreOrder(plate);
  // The triangle went with the old shape, so faces[0] is now the first face.
  EXPECT_EQ(plate->shape->bodies->lods->containers->faces, faces[0]) << "of a new shape, too";
}

// The node sets its own chord height but no edge length. Optimising fills in the missing limit
// from the job, 0.5, and keeps the node's 0.25 instead of the job's 0.125.
TEST_F(dvfOutput, LimitsOfANodeWinOverThoseOfTheJob) {
  dvfSetMaxEdgeLength(&file->limits, 0.5);
  dvfSetMaxChordHeight(&file->limits, 0.125);
  dvfAssemblyDetailsMake(plate)->maxChordHeight = 0.25;
  dvfShapeOptimise(file.get(), plate);
  EXPECT_EQ(dvfAssemblyDetailsGet(plate).maxChordHeight, 0.25);
  EXPECT_EQ(dvfAssemblyDetailsGet(plate).maxEdgeLength, 0.5);
}

// ---- Levels of detail

TEST(dvfLodSettings, ProfilesFillInDefaults) {
  dvfTestFile file;
  // No setting names a profile yet, so both kinds of processing stay off.
  dvfFileReadLodSettings(file.get());
  EXPECT_FALSE(file->lodSettings.prepEnabled);
  EXPECT_FALSE(file->lodSettings.lodEnabled);

  // The value is the name of a profile, whose own settings then lie under "prep/fine/".
  file.set("adapter/prep", "fine");
  file.set("prep/fine/weldIAng", "60");
  file.set("prep/fine/normFrc", "1");
  file.set("adapter/lod", "coarse");
  file.set("lod/coarse/lodNo", "13");
  file.set("lod/coarse/lodType12", "4");
  dvfFileReadLodSettings(file.get());
  const dvfLodSettings* settings = &file->lodSettings;
  EXPECT_TRUE(settings->prepEnabled);
  // The angle is stored as its cosine, and that of 60 degrees is 0.5.
  EXPECT_NEAR(settings->weldICos, 0.5, 1e-6);
  EXPECT_EQ(settings->normRemove, 1);
  EXPECT_EQ(settings->nwld, 0);
  // Stops the test if the number is wrong, as the checks below read levels up to index 12.
  ASSERT_EQ(settings->lodNo, 13);
  // The profile sets nothing for levels 1 and 11, so these are defaults. The number in "lodType12"
  // is an index from 0, so it means the last of the 13 levels.
  EXPECT_EQ(settings->levels[1].perc, 40);
  EXPECT_EQ(settings->levels[11].dist, 8);
  EXPECT_EQ(settings->levels[12].type, DVF_LOD_NOTHING);
}

// Zero, a negative number and a huge one must all end up between 1 and 100.
TEST(dvfLodSettings, ImpossibleNumbersOfLevelsAreCorrected) {
  for (const char* number : {"0", "-3", "2000000000"}) {
    SCOPED_TRACE(number);
    // A new file each time, so that no number is left over from the round before.
    dvfTestFile file;
    file.set("adapter/lod", "coarse");
    file.set("lod/coarse/lodNo", number);
    dvfFileReadLodSettings(file.get());
    EXPECT_GE(file->lodSettings.lodNo, 1);
    EXPECT_LE(file->lodSettings.lodNo, 100);
  }
}

// ---- Ids and overrides

TEST(dvfFileUniquifyIds, NeverGivesAnIdTwiceAmongSiblings) {
  dvfTestFile file;
  const dpgAttrKey* key = dpgAttrKeyFromName("Code", true);
  // Null for `code` leaves the attribute out, while "" sets it to an empty text. The test tells
  // these cases apart.
  const auto add = [&](dvfAssembly* parent, const char* code, const char* id = nullptr) {
    dvfAssembly* node = file.addNode(parent, "node");
    if (code) dpgAttrListSetValue(&node->attributes, key, dpgStringShare(code));
    dvfAssemblySetId(node, id);
    return node;
  };
  // The elements of a list in braces are evaluated from left to right, so the siblings stand in
  // this order. The second "A" can't become "A_0", because the fourth node has that code, so it
  // gets "A_1" and the third "A_2". Nodes without a code, or with an empty one, keep their ids "B"
  // and "C". The signs / and : separate the steps of paths, so both become _ in an id.
  const dvfAssembly* nodes[] = {
      add(file->top, "A"),     add(file->top, "A"),          add(file->top, "A"),
      add(file->top, "A_0"),   add(file->top, nullptr, "B"), add(file->top, "B"),
      add(file->top, "", "C"), add(file->top, "1/2:3"),
  };
  // Has the same code as its parent, but ids need to differ only among siblings, so it keeps "A".
  dvfAssembly* below = add(file->top->firstChild, "A");
  dvfFileUniquifyIds(file->top->firstChild, "Code");
  std::vector<std::string> ids;
  for (const dvfAssembly* node : nodes) ids.push_back(node->id);
  EXPECT_THAT(ids, ElementsAre("A", "A_1", "A_2", "A_0", "B", "B_0", "C", "1_2_3"));
  EXPECT_STREQ(below->id, "A");
}

// An override finds its component by a path of ids. When the ids change, "7:9" must become
// "group:child", or the colour would lose its component.
TEST(dvfFileUniquifyIds, KeepsTheColoursOfComponents) {
  dvfTestFile file;
  const float colour[] = {0, 1, 0};
  dappAppearance* green = dappFileGetColourAppearance(file->appearances, colour);
  dvfAssembly* group = file.addNode(file->top, "group");
  dvfAssembly* child = file.addNode(group, "child");
  dvfAssemblySetId(group, "7");
  dvfAssemblySetId(child, "9");
  for (dvfAssembly* node : {group, child}) {
    // Uses the node's name as its code, so the new ids are "group" and "child".
    dpgAttrListSetValue(&node->attributes, dpgAttrKeyFromName("Code", true),
                        dpgStringShare(node->name));
  }
  dvfAssemblyAddComponentAppearance(file->top, green, 1, "7:9", nullptr);
  dvfFileUniquifyIds(file->top, "Code");
  EXPECT_STREQ(dvfAssemblyDetailsGet(file->top).componentOverrides->path, "group:child");
}

// References of annotations follow the new ids too, and one that matches no component stays as it
// is.
TEST(dvfFileUniquifyIds, KeepsWhatAnnotationsPointAt) {
  dvfTestFile file;
  dvfAssembly* group = file.addNode(file->rootDefinition, "group");
  dvfAssemblySetId(group, "7");
  dpgAttrListSetValue(&group->attributes, dpgAttrKeyFromName("Code", true), dpgStringShare("P1"));
  dvfMarkup* note = dvfMarkupCreatePlacement();
  dvfAnnotationAddReference(note, "/7", "A11", true);
  dvfAnnotationAddReference(note, "/8", "A11", true);  // leads nowhere
  dvfAssemblyCreateShape(file->rootDefinition);
  dvfAssemblyAddAnnotation(file.get(), file->rootDefinition, note);
  dvfFileUniquifyIds(file->rootDefinition, "Code");
  // The reference added last comes first in the list, so "/8" is found before "/P1".
  EXPECT_STREQ(note->references->path, "/8");
  EXPECT_STREQ(note->references->next->path, "/P1");
}

// A component of a sub-assembly, and one that substitutes it.
class StatesOfComponents : public testing::Test {
 protected:
  // The ids 7, 9 and 10 are the old ones. "child" and "other" are both below "group", so their
  // paths are 7:9 and 7:10.
  StatesOfComponents() {
    group_ = addNode(file_->rootDefinition, "group", "7");
    child_ = addNode(group_, "child", "9");
    addNode(group_, "other", "10")->relation = DVF_RELATION_SUBSTITUTE;
  }

  // The name also serves as the code, so new ids equal the names of the nodes.
  dvfAssembly* addNode(dvfAssembly* parent, const char* name, const char* id) {
    dvfAssembly* node = file_.addNode(parent, name);
    dvfAssemblySetId(node, id);
    dpgAttrListSetValue(&node->attributes, dpgAttrKeyFromName("Code", true), dpgStringShare(name));
    return node;
  }
  // Adds a state and returns its root entry.
  dvfStateNode* addState(dvfStateKind kind) {
    // A state is reached through an item and its group, so all three are created and linked before
    // the item is added to the root definition.
    dvfState* state = dvfStateCreate();
    state->type = DVF_STATE_TYPE_SET;
    dvfStateItem* item = dvfStateItemCreate();
    item->kind = kind;
    item->group = dvfStateGroupCreate();
    dvfStateListAppend(item->group, state);
    dvfStateAddItem(file_->rootDefinition, item);
    return dvfStateFindByName(state, nullptr, true);
  }

  dvfTestFile file_;
  dvfAssembly *group_, *child_;
};

// With true as its last argument, the function also renames the entries of states. An entry for an
// id that no component has stays unchanged.
TEST_F(StatesOfComponents, FollowTheirNewIds) {
  dvfStateNode* root = addState(DVF_STATE_KIND_COMBINED);
  dvfStateNode* entry = dvfStateFindChild(dvfStateFindChild(root, "7", true), "9", true);
  dvfStateNodeSetSubstitutePath(entry, "7:10");
  dvfStateNode* lost = dvfStateFindChild(root, "8", true);
  dvfFileUniquifyIds(file_->rootDefinition, "Code", true);
  // Compares pointers: the entry is renamed in place and not replaced, so pointers to it stay
  // valid. The argument false means that a missing entry isn't created.
  EXPECT_EQ(dvfStateFindChild(dvfStateFindChild(root, "group", false), "child", false), entry);
  EXPECT_STREQ(dvfStateNodeDetailsGet(entry).substitutePath, "group:other");
  EXPECT_EQ(dvfStateFindChild(root, "8", false), lost);
}

// Without that last argument, states aren't renamed. The function then returns false if an entry
// would lose its component.
TEST_F(StatesOfComponents, AreLeftBehindOnlyWithAnAnswer) {
  EXPECT_TRUE(dvfFileUniquifyIds(file_->rootDefinition, "Code"));
  // The ids are already the names by now, so an entry for "group" matches and nothing is left
  // behind.
  dvfStateFindChild(addState(DVF_STATE_KIND_COMBINED), "group", true);
  EXPECT_TRUE(dvfFileUniquifyIds(file_->rootDefinition, "Code"));
  // Gives the group its old id back, so that the next call has to change it while a state still
  // refers to "7".
  dvfAssemblySetId(group_, "7");
  dvfStateFindChild(addState(DVF_STATE_KIND_COMBINED), "7", true);
  EXPECT_FALSE(dvfFileUniquifyIds(file_->rootDefinition, "Code"));
}

// A substitute must not appear next to what it replaces, so a state that says nothing about it
// gets an entry that hides it.
TEST_F(StatesOfComponents, HideWhatOnlyStandsIn) {
  const int32_t ids[] = {7, 10};
  dvfStateNode* silent = addState(DVF_STATE_KIND_REPRESENTATION);
  dvfStateNode* shown = dvfStateNodeFindPath(addState(DVF_STATE_KIND_COMBINED), ids, 2, true);
  // This state shows the substitute explicitly, which must win over the hiding.
  shown->flags = DVF_STATE_NODE_SELF_SET | DVF_STATE_NODE_SELF_VISIBLE;
  dvfStateNode* exploded = addState(DVF_STATE_KIND_EXPLODE);
  dvfFileMarkSubstituteStates(file_.get());
  // The substitute's own visibility is set, but DVF_STATE_NODE_SELF_VISIBLE is missing, which
  // means hidden.
  EXPECT_EQ(dvfStateNodeFindPath(silent, ids, 2, false)->flags,
            DVF_STATE_NODE_HAS_PARENT | DVF_STATE_NODE_SELF_SET | DVF_STATE_NODE_CHILDREN_SET);
  EXPECT_TRUE(shown->flags & DVF_STATE_NODE_SELF_VISIBLE);
  // A state that only explodes the model gets no entries at all.
  EXPECT_FALSE(exploded->children.first);
}

// The first setting alone has no effect. The final output adds the hiding entry only once
// substitutes are converted as well.
TEST_F(StatesOfComponents, HideNothingUnlessComponentsAreReplaced) {
  const int32_t ids[] = {7, 10};
  dvfStateNode* silent = addState(DVF_STATE_KIND_REPRESENTATION);
  file_.set("adapter/substituteRepModifyKsa", "1");
  EXPECT_EQ(dvfFileGenerateOutput(file_.get()), 1);
  EXPECT_FALSE(dvfStateNodeFindPath(silent, ids, 2, false));
  file_.set("adapter/convSubstituteRep", "1");
  EXPECT_EQ(dvfFileGenerateOutput(file_.get()), 1);
  EXPECT_TRUE(dvfStateNodeFindPath(silent, ids, 2, false));
}

TEST(dvfFileOrderSubstitutes, PutsSubAssembliesFirstAndDropsWhatLeadsNowhere) {
  dvfTestFile file;
  const float colour[] = {0, 1, 0};
  dappAppearance* green = dappFileGetColourAppearance(file->appearances, colour);
  dvfAssembly* leaf = file.addNode(file->top, "leaf");
  dvfAssembly* group = file.addNode(file->top, "group");
  dvfAssembly* child = file.addNode(group, "child");
  dvfAssemblySetId(leaf, "5");
  dvfAssemblySetId(group, "7");
  dvfAssemblySetId(child, "9");
  dvfAssembly* part = file.addNode(file->top, "part");
  dvfAssemblySetId(part, "8");
  dvfAssemblySetAssemblyInstance(part, file->rootDefinition);
  dvfAssembly* library = dvfAssemblyCreate();
  // The library has no components of its own here, so what lies below "linked" can't be checked.
  dvfFileLibraryPush(file.get(), library);
  dvfAssembly* linked = file.addNode(file->top, "linked");  // its components are in another file
  dvfAssemblySetId(linked, "4");
  dvfAssemblySetAssemblyInstance(linked, library);
  // Mixes the depths on purpose, and adds "6" and "6:9", for which there is no component.
  for (const char* path : {"8", "7", "7:9", "4", "4:9", "4:9:1", "6", "6:9", "5"}) {
    dvfAssemblyAddComponentAppearance(file->top, green, 0, dpgStringShare(path), nullptr);
  }
  dvfFileOrderSubstitutes(file->top);
  std::vector<std::string> paths;
  for (const dvfComponentOverride* override = dvfAssemblyDetailsGet(file->top).componentOverrides;
       override; override = override->next) {
    paths.push_back(override->path);
  }
  // Shorter paths come first, and among single steps those to sub-assemblies. Within such a group
  // the order of adding stays. "6" and "6:9" are dropped, but "4:9" and "4:9:1" remain, since they
  // lead into another file.
  EXPECT_THAT(paths, ElementsAre("7", "4", "8", "5", "7:9", "4:9", "4:9:1"));
}

// ---- Names and further files

TEST(dvfFileNameFix, ReplacesAndEscapes) {
  // The pairs are a text in which each character is followed by its replacement. Without escapes
  // the pairs act one after another, so "abbc" turns a into b and then each b into c, which makes
  // "cc" of "ab". With escapes each character is replaced once, which gives "bc".
  const struct {
    const char* name;
    const char* pairs;
    bool encode;
    const char* input;
    const char* expected;
  } cases[] = {
      {"nothing to do", nullptr, true, "x@y", "x@y"},
      {"the sign of escapes is doubled", "#_", true, "x@y#", "x@@y_"},
      {"but not without escapes", "#_", false, "x@y#", "x@y_"},
      {"pairs follow one another", "abbc", false, "ab", "cc"},
      {"but not on escaped names", "abbc", true, "ab\u00e9", "bc@VQ"},
      {"beyond Latin", nullptr, true, "\u4e2d@", "@4E2D@@"},
      {"characters beyond ASCII are replaced whole", "\u3000_", false, "\u306D\u3000\u5927",
       "\u306D_\u5927"},
      {"also before they are escaped", "\u3000_", true, "\u306D\u3000\u5927", "@306D_@5927"},
      {"names stay as they are", nullptr, false, "\u4e2d", "\u4e2d"},
      {"unless no file can tell them", nullptr, false, "gr\xF6n", "gr@DCF6n"},
  };
  for (const auto& c : cases) {
    SCOPED_TRACE(c.name);
    dvfTestFile file;
    file->fileNameFix = c.pairs;
    file->encodeFileNames = c.encode;
    // The caller owns the returned text, and dpgOwned holds it until the comparison is done.
    EXPECT_STREQ(dpgOwned<char>(dvfFileNameFix(file.get(), c.input)).get(), c.expected);
  }
}

TEST(dvfFittingPath, CutsNamesThatAreTooLongForADisk) {
  const std::string fits(240, 'x');
  EXPECT_EQ(dvfFittingPath("a/" + fits + "/b"), "a/" + fits + "/b");
  std::string escaped, foreign;
  // Both texts are 260 bytes long: an escape has 5 characters, and the two letters take 2 + 3
  // bytes in UTF-8.
  for (int i = 0; i < 52; i++) escaped += "@043A", foreign += "\u043A\u4E2D";
  // The cut keeps the first 100 characters, which are 20 whole escapes.
  EXPECT_EQ(dvfFittingPath("a/" + escaped + "/b").substr(0, 102), "a/" + escaped.substr(0, 100));
  // The leading "x" moves all that follows by one byte, so a cut at a fixed place would split an
  // escape or a character.
  for (const std::string& name : {escaped, "x" + escaped, foreign, "x" + foreign}) {
    const std::string cut = dvfFittingPath(name);
    EXPECT_LT(cut.size(), 120u);
    EXPECT_TRUE(plat::IsUtf8(cut));
    EXPECT_EQ(cut.substr(0, cut.rfind('_')), name.substr(0, cut.rfind('_')));
    // The names differ only behind the cut, so the part after the last _ must depend on the whole
    // name. Otherwise two files could get the same one.
    EXPECT_NE(cut, dvfFittingPath(name + "x"));
  }
}

TEST(dvfFileNameRelative, LeadsFromTheFolderOfTheBase) {
  // Folders are compared as a whole: "a/ab" and "a/abc" share just "a". If the two paths have no
  // folder in common, the path is returned unchanged and not led upwards with "..".
  const struct {
    const char* base;
    const char* path;
    const char* expected;
  } cases[] = {
      {"a/d/e.kss", "a/b/c.ol", "../b/c.ol"},
      {"a/e.kss", "a/b/c.ol", "b/c.ol"},
      {"a/e.kss", "b/c.ol", "b/c.ol"},
      {"e.kss", "element.ol", "element.ol"},
      {"a/ab/e.kss", "a/abc/d.ol", "../abc/d.ol"},
      {"a/e.kss", "a/e.kss", "e.kss"},
      {"", "a/b", "a/b"},
  };
  for (const auto& c : cases) {
    EXPECT_STREQ(dpgOwned<char>(dvfFileNameRelative(c.base, c.path)).get(), c.expected) << c.base;
  }
}

TEST(dvfFileCopyExtraFiles, TakesOnlyWhatLiesBesideTheModel) {
  dvfTestFile file;
  // Lies beside the test's folder and carries its name, so tests that run at the same time don't
  // share it.
  const std::string secret = fs::path(file.folder).filename().string() + ".secret";
  std::ofstream(file.folder + "/../" + secret) << "secret";
  file.write("notes.txt", "new");
  file.write("known.txt", "new");
  // Already in the output folder, so the copy of the same name must not replace it.
  file.write("out/known.txt", "old");
  const std::string outside = "../" + secret;
  std::string mainOutput;
  for (const char* name : {"notes.txt", "known.txt", "absent.txt", outside.c_str(), "..", ""}) {
    // Adding accepts any name but null. Names that are missing, empty or lead out of the folder
    // are passed over later, without failing the copying.
    EXPECT_EQ(dvfFileAddCopyFile(file.get(), name), 1);
  }
  EXPECT_EQ(dvfFileAddCopyFile(file.get(), nullptr), 0);
  EXPECT_EQ(dvfFileCopyExtraFiles(file.get()), 1);
  EXPECT_TRUE(dvfFileMoveOutputs(file.get(), &mainOutput));
  // Removed before the checks, as it lies outside the folder of the test.
  fs::remove(file.folder + "/" + outside);

  // A set sorts the names, since a folder lists its entries in no particular order.
  std::set<std::string> names;
  for (const auto& entry : fs::directory_iterator(file.folder + "/out")) {
    names.insert(entry.path().filename());
  }
  EXPECT_THAT(names, ElementsAre("known.txt", "notes.txt"));
  EXPECT_EQ(file.read("out/notes.txt"), "new");
  EXPECT_EQ(file.read("out/known.txt"), "old");
}

// A line break in the description would make "key=lines" look like an entry of its own, so it has
// to become a space.
TEST(dvfFileWriteTicket, KeepsEachValueOnItsLine) {
  dvfTestFile file;
  file->repositoryDescription = "two\nkey=lines";
  dvfFileAddFinishStep(file.get(), [](dvfFile*) { return 1; });
  std::string mainOutput;
  EXPECT_TRUE(dvfFileWriteTicket(file.get()));
  EXPECT_TRUE(dvfFileMoveOutputs(file.get(), &mainOutput));
  EXPECT_EQ(file.read("out/frame.ini"),
            "keytype=edr\r\nkey=frame\r\nsubkey=0.0\r\ndescription=two key=lines\r\n"
            "file=frame.kss\r\nfolder=frame\r\ndisperse=true\r\n");

  // Puts a plain file where the output folder should be, so the ticket can't be written and the
  // function must return false.
  fs::remove_all(file.folder + "/out");
  file.write("out", "no folder");
  EXPECT_FALSE(dvfFileWriteTicket(file.get()));
}

TEST(dvfTimeStamp, AFilesTimeIsThatOfUtc) {
  const TestFolder folder;
  const std::string path = folder.write("file", "");
  // The first time is that of the last access, the second that of the last change. 86399 is one
  // second less than a day, so the result has to be 23:59:59 on the first day of 1970, whatever
  // the local time zone.
  const timeval times[2] = {{0, 0}, {86399, 0}};
  ASSERT_EQ(utimes(path.c_str(), times), 0);
  EXPECT_EQ(dvfTimeStampOfFile(path.c_str()), "19700101235959");
  EXPECT_EQ(dvfTimeStampOfFile((path + "2").c_str()), "");
}
