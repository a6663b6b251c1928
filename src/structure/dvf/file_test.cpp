/*
 * Checks what opening a job makes of its recipe: the chosen writers and output names, the error
 * policy, lists, overlays, units and tolerances. Typically a dvfTestJob gets recipe settings as
 * text and opens frame.asm, and the fields of the resulting dvfFile are compared. The table of
 * writers, the driver's hooks and the error state are global, so tests that change them put them
 * back before something else relies on them.
 */
#include "structure/dvf/file.h"

#include <gtest/gtest.h>

#include <string>
#include <vector>

#include "foundation/dpg/error.h"
#include "foundation/dpg/pool.h"
#include "structure/dvf/assembly/assembly.h"
#include "structure/dvf/driver_hooks.h"
#include "structure/dvf/names/naming.h"
#include "structure/dvf/output/output_selection.h"
#include "structure/dvf/output/writers.h"
#include "structure/dvf/shapes/coordinates.h"
#include "structure/dvf/source.h"
#include "structure/dvf/test_job.h"
#include "structure/dvf/tolerance.h"

namespace {

// Fills every entry of the table of writers with a different function.
template <int number>
int shapeWriter(dvfFile*, dvfAssembly*) {
  return number;
}
// The number makes each instantiation a function of its own, so a test can tell by its address
// which one was chosen.
template <int number>
int finishStep(dvfFile*) {
  return number;
}

// Fills the global table of writers while it is in scope and empties it afterwards. Formats not
// listed stay without a writer, which AFormatWithoutAWriterFailsTheJob needs.
struct AllWriters {
  AllWriters() {
    dvfWriters = {};
    dvfWriters.edV3c = finishStep<1>;
    dvfWriters.edV3d = finishStep<2>;
    dvfWriters.edV1 = finishStep<3>;
    dvfWriters.olV4 = shapeWriter<1>;
    dvfWriters.olV8 = shapeWriter<2>;
    dvfWriters.olV9 = shapeWriter<3>;
    dvfWriters.ksg = shapeWriter<4>;
    // Both entries share one shape writer, so the finish step, level and shape format tell them
    // apart. The test selects them by "outputMockup" 700 and 1.
    dvfWriters.others = {
        {DVF_FORMAT_SCENE, 700, "", finishStep<4>, "", shapeWriter<5>, DVF_LEVEL_VDI,
         DVF_SHAPE_BGF},
        {DVF_FORMAT_SCENE, 1, "", finishStep<5>, "", shapeWriter<5>, DVF_LEVEL_PS, DVF_SHAPE_GBF}};
  }
  ~AllWriters() { dvfWriters = {}; }
};

std::string reportedOutput;

}  // namespace

TEST(dvfFile, TheRecipeSelectsTheWriters) {
  const AllWriters writers;
  const std::string both = "outputAssembly=1\noutputShape=1\n";
  // A case names the one finish step and shape writer expected. An empty recipe selects none, and
  // a viewer version of 0 leaves the choice to "outputMockup".
  const struct {
    std::string settings;
    dvfFinishStep step;
    int32_t level;
    dvfShapeWriter shape;
    int32_t format;
  } cases[] = {
      {both, dvfWriters.edV3d, 20, dvfWriters.olV8, DVF_SHAPE_OL_V8},
      {both + "outputKStel=1450\noutputAsciiED=1", dvfWriters.edV3c, 17, dvfWriters.olV8,
       DVF_SHAPE_OL_V8},
      {both + "outputKStel=1450\noutputAnnotScreen=1", dvfWriters.edV3c, 18, dvfWriters.olV9,
       DVF_SHAPE_OL_V9},
      {both + "outputKStel=2000", dvfWriters.edV3d, 20, dvfWriters.ksg, DVF_SHAPE_KSG},
      {both + "outputKStel=1", dvfWriters.edV1, 4, dvfWriters.olV4, DVF_SHAPE_OL_V4},
      {both + "outputKStel=0\noutputMockup=1", finishStep<5>, DVF_LEVEL_PS, shapeWriter<5>,
       DVF_SHAPE_GBF},
      {both + "outputKStel=0\noutputMockup=700", finishStep<4>, DVF_LEVEL_VDI, shapeWriter<5>,
       DVF_SHAPE_BGF},
      {"", nullptr, 0, nullptr, 0},
  };
  for (const auto& c : cases) {
    SCOPED_TRACE(c.settings);
    dvfTestJob job(c.settings);
    ASSERT_TRUE(job.open("frame.asm"));
    EXPECT_EQ(job.file->finishStepCount, c.step ? 1 : 0);
    EXPECT_EQ(job.file->finishSteps[0], c.step);
    EXPECT_EQ(job.file->outputLevel, c.level);
    EXPECT_EQ(job.file->shapeWriters[0], c.shape);
    EXPECT_EQ(job.file->shapeFormat, c.format);
  }
}

TEST(dvfFile, ASingleShapeHasNoLinks) {
  dvfTestJob job("outputSingleShape=1\noutputLink=1");
  testing::internal::CaptureStderr();
  ASSERT_TRUE(job.open("frame.asm"));
  EXPECT_NE(testing::internal::GetCapturedStderr().find("outputLink has no effect"),
            std::string::npos);
  EXPECT_FALSE(job.file->outputFlags & DVF_OUTPUT_LINK);
}

TEST(dvfFile, AFormatWithoutAWriterFailsTheJob) {
  const AllWriters writers;
  // AllWriters has no writer for the shape format of version 700, so selecting the outputs fails
  // and no file is returned.
  dvfTestJob job("outputShape=1\noutputKStel=700");
  EXPECT_FALSE(job.open("frame.asm"));
  EXPECT_STREQ(dpgErrorGetLastText(), "ol v7a shape files aren't supported by this version\n");
}

TEST(dvfFile, TheJobAnswersWithItsMainOutput) {
  const AllWriters writers;
  const auto outputFileSet = dvfDriver.outputFileSet;
  dvfDriver.outputFileSet = [](const char* name) { reportedOutput = name; };
  // If both an assembly and shapes are written, the assembly's file is the reported one:
  // "frame.kss", not "frame.ol".
  const struct {
    const char* settings;
    const char* name;
  } cases[] = {
      {"outputAssembly=1\noutputShape=1", "frame.kss"},
      {"outputAssembly=1\noutputKStel=10", "frame.ed"},
      {"outputAssembly=1\noutputKStel=0\noutputMockup=700", "frame.vdi"},
      {"outputShape=1", "frame.ol"},
      {"outputShape=1\noutputKStel=2000", "frame.ksg"},
      {"outputSource=1", "frame.kso"},
  };
  for (const auto& c : cases) {
    dvfTestJob job(c.settings);
    ASSERT_TRUE(job.open("frame.asm"));
    EXPECT_EQ(reportedOutput, job.folder + "/out/" + c.name);
  }
  dvfDriver.outputFileSet = outputFileSet;
}

TEST(dvfFile, WhatCannotBeOpenedIsReported) {
  dvfTestJob job;
  EXPECT_FALSE(dvfFileInit(nullptr, nullptr, nullptr, nullptr, nullptr, nullptr, nullptr));
  EXPECT_EQ(dpgErrorGetLastCode(), 11096);
  EXPECT_FALSE(dvfFileInit(nullptr, "lost.asm", nullptr, nullptr, nullptr, nullptr, nullptr));
  EXPECT_EQ(dpgErrorGetLastCode(), 11095);
  // This fails before the source is searched for, as there is no data-management hook: 11990 comes
  // from dvfNotBuilt.
  EXPECT_FALSE(dvfFileInit(nullptr, "a.asm", ":hdws:x", nullptr, nullptr, nullptr, nullptr));
  EXPECT_EQ(dpgErrorGetLastCode(), 11990);

  // The output folder can't be created, because a file has its name.
  job.write("file", "");
  // The model exists, so that a missing source can't be the reason for the failure.
  job.write("a.asm", "");
  EXPECT_FALSE(dvfFileInit(nullptr, (job.folder + "/a.asm").c_str(), nullptr, nullptr, nullptr,
                           nullptr, (job.folder + "/file/out").c_str()));
}

TEST(dvfFile, AnOutputNameAloneIsEnough) {
  dvfTestJob job;
  job.file = dvfFileInit(nullptr, nullptr, nullptr, nullptr, nullptr, "merged",
                         (job.folder + "/new/out").c_str());
  ASSERT_TRUE(job.file);
  EXPECT_STREQ(job.file->outputName, "merged");
  EXPECT_TRUE(job.file->outputDirectoryMade);
  EXPECT_TRUE(std::filesystem::is_directory(job.folder + "/new/out"));
}

TEST(dvfFile, ReadsTheListsOfTheRecipe) {
  // The space before "=_" is itself a character to replace, while the one after "11," is just a
  // separator.
  dvfTestJob job("skip=3,7-9\nfileNameFix= =_,#=-\nfailErrorList=11, 12\noutputDoublePrecision=1");
  dvfFile* file = job.open("frame.asm");
  ASSERT_TRUE(file);
  for (int32_t number : {3, 7, 8, 9}) {
    EXPECT_TRUE(dvfRangeListContains(&file->skipList, number)) << number;
  }
  for (int32_t number : {2, 4, 6, 10}) {
    EXPECT_FALSE(dvfRangeListContains(&file->skipList, number)) << number;
  }
  EXPECT_STREQ(file->fileNameFix, " _#-");
  EXPECT_TRUE(file->optionFlags & DVF_OPTION_DOUBLE_PRECISION);
  EXPECT_FALSE(dvfFileNameNotSkipped(file, "ksDatumNote"));
  dvfFileSetSkipName(file, "ksDatumNote", true);
  EXPECT_TRUE(dvfFileNameNotSkipped(file, "ksDatumNote"));
  EXPECT_FALSE(dvfFileNameNotSkipped(file, "ksDatumTarget"));

  dpgError(12, 1, "Twelve\n");
  EXPECT_TRUE(dpgErrors.jobFailed);
  // The flag is global, and dvfFileInit would give up on the next job if it stayed set.
  dpgErrors.jobFailed = false;

  // "!skip" wins over "skip": the list then contains 6 and other numbers, but not 5. The bad
  // mapping "a=/" is dropped, and the job still opens.
  dvfTestJob inverted("!skip=5\nskip=6\nfileNameFix=a=/");
  file = inverted.open("frame.asm");
  ASSERT_TRUE(file);
  EXPECT_FALSE(dvfRangeListContains(&file->skipList, 5));
  EXPECT_TRUE(dvfRangeListContains(&file->skipList, 6));
  EXPECT_EQ(file->fileNameFix, nullptr) << "names would leave their folder";
}

TEST(dvfFile, TheRecipeBesideTheModelComesFirst) {
  dvfTestJob job("rot=1\nscale=1");
  // The model's folder replaces both settings of the recipe, and the output folder then replaces
  // the scale again: 1 becomes 3, then 4, while "rot" stays at 2.
  job.write("kstel_overlay_recipe.rcp", "file=*-rcp\nver=*\nadapter/rot=2\nadapter/scale=3\n");
  job.write("out/kstel_overlay_recipe.rcp", "file=*-rcp\nver=*\nadapter/scale=4\n");
  dvfFile* file = job.open("frame.asm");
  ASSERT_TRUE(file);
  EXPECT_EQ(file->axisMode, DVF_AXIS_Y_UP);
  EXPECT_EQ(file->scale, 4);
}

TEST(dvfFile, ASecondJobStartsClean) {
  dvfTestJob job("outputKSDatumLayer=1");
  for (int i = 0; i < 2; i++) {
    ASSERT_TRUE(job.open("frame.asm"));
    EXPECT_STREQ(job.file->outputName, "frame");
    EXPECT_EQ(job.file->hiddenNames.size(), 16u);
    dvfFileDelete(job.file);
    job.file = nullptr;
    dpgPurge();
  }
}

TEST(dvfFile, FilesWithTheSameSettingsStayApart) {
  dvfTestJob job("supportedTextureFormats=png\nskip=3");
  ASSERT_TRUE(job.open("frame.asm"));
  dvfFile other = {};
  other.recipe = job.file->recipe;
  // This copies the settings part alone, so the recipe is assigned separately. Both files now plan
  // the same output name.
  static_cast<dvfFileSettings&>(other) = *job.file;
  const dpgOwned<char> first(dvfFileNameShapeFile(job.file, nullptr, "ol"));
  const dpgOwned<char> second(dvfFileNameShapeFile(&other, nullptr, "ol"));
  EXPECT_STREQ(first.get(), "frame.ol");
  EXPECT_STREQ(second.get(), "frame_2.ol") << "would overwrite the first one";

  // Renaming and deleting the first file must not reach the settings of the second, which have to
  // be copies of their own.
  dvfFileSetOutputName(job.file, "door");
  dvfFileDelete(job.file);
  job.file = nullptr;
  EXPECT_STREQ(other.outputName, "frame");
  EXPECT_EQ(other.textureFormats, std::vector<std::string>{"png"});
  EXPECT_TRUE(dvfRangeListContains(&other.skipList, 3));
}

// ---- Units, axes, tolerance

TEST(dvfFile, PlacementsMoveConvertedPointsWhereTheyBelong) {
  // A quarter turn about z, then a shift.
  const double placement[16] = {0, 1, 0, 0, -1, 0, 0, 0, 0, 0, 1, 0, 10, 20, 30, 1};
  const double view[16] = {1, 0, 0, 0, 0, 0, 1, 0, 0, -1, 0, 0, 5, 0, 0, 1};
  // Points are row vectors, with the shift in elements 12 to 14. The placement takes (1, 2, 3) to
  // (8, 21, 33), and the view takes it to (6, -3, 2).
  const auto apply = [](const double m[16], const double p[3], double out[3]) {
    for (int i = 0; i < 3; i++)
      out[i] = p[0] * m[i] + p[1] * m[4 + i] + p[2] * m[8 + i] + m[12 + i];
  };
  for (const char* settings : {"rot=1", "rot=2", "rot=2\nfunit=mm\nscale=2"}) {
    SCOPED_TRACE(settings);
    dvfTestJob job(settings);
    dvfFile* file = job.open("frame.asm");
    ASSERT_TRUE(file);
    dvfFileSetUnitScale(file, 0.0254);

    const double point[3] = {1, 2, 3};
    double moved[3], stored[3] = {1, 2, 3}, result[3];
    apply(placement, point, moved);
    dvfFileScalePoint(file, moved);

    // The other way round: the point is converted first and then placed by the transform that
    // dvfAssemblySetTransform stored. Both ways must end at the same point, whichever axis mode
    // and scale the recipe sets.
    dvfAssemblySetTransform(file, file->top, placement);
    dvfFileScalePoint(file, stored);
    apply(file->top->transform, stored, result);
    for (int i = 0; i < 3; i++) EXPECT_NEAR(result[i], moved[i], 1e-12);

    // A view shows the same, apart from the scale, however points are stored.
    double seen[3], matrix[16];
    apply(view, point, seen);
    std::copy(view, view + 16, matrix);
    dvfFileScaleViewMatrix(file, matrix);
    apply(matrix, stored, result);
    for (int i = 0; i < 3; i++) EXPECT_NEAR(result[i], seen[i] * file->scale, 1e-12);
  }
}

TEST(dvfFile, AForcedUnitStays) {
  // With inches, 2 * 0.0254 = 0.0508 stays, whatever the model says. "Default" forces no unit, so
  // the model's 0.001 counts, multiplied by "scale" in the last case.
  const struct {
    const char* settings;
    double scale;
  } cases[] = {{"funit=in\nscale=2", 0.0508}, {"funit=Default", 0.001}, {"scale=2", 0.002}};
  for (const auto& c : cases) {
    dvfTestJob job(c.settings);
    ASSERT_TRUE(job.open("frame.asm"));
    dvfFileSetUnitScale(job.file, 0.001);
    EXPECT_DOUBLE_EQ(job.file->scale, c.scale) << c.settings;
  }
}

TEST(dvfFile, AnEdgeAngleOfAWholeTurnIsNoLimit) {
  dvfTestJob job("edgeAngle=360");
  ASSERT_TRUE(job.open("frame.asm"));
  // The cosine of 360 degrees would be 1, the strictest limit. -1 belongs to 180 degrees, the
  // largest angle between two directions, and so excludes nothing.
  EXPECT_DOUBLE_EQ(job.file->limits.maxEdgeAngleCos, -1);
}

TEST(dvfFile, TheToleranceIsAbsoluteOrAShareOfTheModel) {
  // The share is 0.05 % of 2000, so 1; "dglTolPerc" 0.1 makes it 2. A single bound clamps: 2 rises
  // to 5 or drops to 0.5. With both bounds, their mean counts: (2 + 4) / 2 = 3. "chordHeight" is a
  // factor of the tolerance: 0.4 * 0.5 = 0.2.
  const struct {
    const char* settings;
    double tolerance;  // for a model of 2 m, in its unit of a millimetre
    double chordHeight;
  } cases[] = {
      {"", 1, 1},  // 0.05 % of the model's size
      {"chordHeight=0.5", 1, 0.5},
      {"dglTolPerc=0.1", 2, 2},
      {"dglTolMin=2\ndglTolMax=4", 3, 3},
      {"dglTolMax=0.4\nchordHeight=0.5", 0.4, 0.2},
      {"dglTolPerc=0.1\ndglTolMin=5", 5, 5},
      {"dglTolPerc=0.1\ndglTolMax=0.5", 0.5, 0.5},
  };
  for (const auto& c : cases) {
    SCOPED_TRACE(c.settings);
    dvfTestJob job(c.settings);
    ASSERT_TRUE(job.open("frame.asm"));
    dvfFileSetUnitScale(job.file, 0.001);
    dvfFileSetSourceSize(job.file, 2000);
    EXPECT_DOUBLE_EQ(dvfFileGetTolerance(job.file), c.tolerance);
    EXPECT_DOUBLE_EQ(dvfFileGetChordHeight(job.file), c.chordHeight);
  }
}
