// Tests programs that make one result of all requests, or do jobs that aren't conversions.

#include "driver/dvcon/runs.h"

#include <gmock/gmock.h>
#include <gtest/gtest.h>

#include "driver/dvcon/jobs/job_file.h"
#include "driver/dvcon/jobs/words.h"
#include "driver/dvcon/start.h"
#include "driver/dvcon/state.h"
#include "driver/dvcon/test_home.h"
#include "foundation/dpg/error.h"
#include "foundation/dpg/text.h"
#include "structure/dvf/assembly/assembly.h"
#include "structure/dvf/file.h"
#include "structure/dvf/journal/journal.h"
#include "structure/dvf/names/output_place.h"
#include "structure/dvf/output/writers.h"
#include "structure/dvf/shapes/shape_add.h"

namespace {

std::string steps;  // what happened, in this order

std::string nameOf(const char* path) {
  const std::string name = dpgEmptyIfNull(path);
  return name.substr(name.rfind('/') + 1);
}

int writeStructure(dvfFile* file) {
  const std::string path = dvfFileOutputPath(file, file->outputName, "kss");
  std::ofstream(dvfFileStartOutput(file, DVF_OUTPUT_FILE_STRUCTURE, path)) << "kss";
  return 1;
}

int writeShape(dvfFile* file, dvfAssembly* node) {
  const std::string path = dvfFileOutputPath(file, node->name, "ol");
  std::ofstream(dvfFileStartOutput(file, DVF_OUTPUT_FILE_SHAPE, path)) << "ol";
  return 0;
}

// Fails for "bad.prt".
int visit(const char*, const char* file, const char*, const char*, const char*, const char*,
          const char*) {
  steps += nameOf(file) + " ";
  return nameOf(file) != "bad.prt";
}

int convertAll(const char* recipe, const char* file, const char*, const char*, const char*,
               const char* outputName, const char* outputDirectory, dvfFile** result) {
  steps += "[" + nameOf(file) + "] ";
  if (!file && !dvconJobsVisit(visit)) return 0;
  *result = dvfFileInit(recipe, file, nullptr, nullptr, nullptr, file ? outputName : "whole",
                        outputDirectory);
  return *result != nullptr;
}

int printJob(const char* file) {
  steps += "print " + nameOf(file) + " ";
  return nameOf(file) != "bad.paj";
}

// Stores the options of the job file in `steps`.
int publishJob(dvconXmlFile* jobFile) {
  std::vector<std::pair<std::string, std::string>> options;
  while (jobFile->next() > 0) {
    if (jobFile->isStart(DVCON_WORD_OPTION)) dvconJobOptionRead(jobFile, &options);
  }
  for (const auto& [name, value] : options) steps += name + "=" + value + " ";
  return 1;
}

int complete() {
  steps += "complete ";
  return 0;
}

class Runs : public testing::Test {
 protected:
  void SetUp() override {
    testHome.writeRecipe("adapter/outputAssembly=1\nadapter/outputShape=1\n");
    std::filesystem::remove_all(testHome.path + "out");
    steps.clear();
    dvconReset();
    dvconInit("tarn2ks", nullptr, nullptr, nullptr);
    dvfWriters.edV3d = writeStructure;
    dvfWriters.olV8 = writeShape;
  }
  void TearDown() override {
    dvconJobPrintCallbackSet(nullptr);
    dvconReset();
  }

  template <class Run>
  int run(std::vector<std::string> arguments, Run run) {
    arguments.insert(arguments.begin(), {"-vc", "-p" + testHome.path + "out"});
    return runWith(arguments, run);
  }
  int convertSingle(std::vector<std::string> files) {
    for (std::string& file : files) {
      if (file[0] != '-') file = testHome.write(file, "{}");
    }
    return run(files, [](int count, char** arguments) {
      return dvconMainSingle(count, arguments, convertAll, complete);
    });
  }
};

TEST_F(Runs, OneResultOfAllRequests) {
  EXPECT_EQ(convertSingle({"a.prt", "b.prt"}), 0) << dpgErrorGetLastText();
  EXPECT_EQ(steps, "[] a.prt b.prt complete ");
  EXPECT_TRUE(testHome.has("out/whole.kss"));

  steps.clear();
  dvconReset();
  EXPECT_EQ(convertSingle({"a.prt"}), 0) << dpgErrorGetLastText();
  EXPECT_EQ(steps, "[a.prt] complete ");
  EXPECT_TRUE(testHome.has("out/a.kss"));

  steps.clear();
  dvconReset();
  EXPECT_EQ(convertSingle({"bad.prt", "-oall"}), 2) << "the request and the result";
  EXPECT_EQ(steps, "[] bad.prt complete ");
}

TEST_F(Runs, AVisitWritesOneShape) {
  dvfFile* file = dvfFileInit(nullptr, nullptr, nullptr, nullptr, nullptr, "lid",
                              (testHome.path + "out").c_str());
  ASSERT_NE(file, nullptr);
  dvfAssemblySetName(file->rootDefinition, "lid");
  dotVertex* corners[3];
  for (int i = 0; i < 3; i++) {
    const float place[3] = {i == 1 ? 1.f : 0, i == 2 ? 1.f : 0, 0};
    corners[i] =
        dvfAssemblyAddVertex(file, file->rootDefinition, 0, place, nullptr, nullptr, nullptr);
  }
  dvfAssemblyAddMeshTriangle(file, file->rootDefinition, corners);
  EXPECT_EQ(dvconFileComplete(1, file, complete), 0) << dpgErrorGetLastText();
  EXPECT_EQ(steps, "complete ");
  EXPECT_TRUE(testHome.has("out/lid.ol"));
  EXPECT_EQ(dvconFileComplete(2, nullptr, complete), -1);
}

TEST_F(Runs, JobsOfOtherKinds) {
  const auto doJobs = [](int count, char** arguments) {
    return dvconDoJob(count, arguments, complete);
  };
  const auto write = [](const char* name, const char* kind) {
    return testHome.write(name, std::string("<") + kind + " password=\"s3cret\"></" + kind + ">");
  };
  dvconJobPrintCallbackSet(printJob);
  const std::string good = write("good.paj", "printconfig"), bad = write("bad.paj", "printconfig");
  const std::string clash = write("clash.paj", "ksc"), model = write("model.paj", "publish");
  EXPECT_EQ(run({good, bad, clash, model}, doJobs), 3);
  EXPECT_EQ(steps, "print good.paj complete print bad.paj complete complete complete ");
  EXPECT_THAT(testHome.read("good.paj"), testing::HasSubstr("\"******\""));
  EXPECT_THAT(testHome.read("clash.paj"), testing::HasSubstr("s3cret")) << "it isn't ours";

  // A program can have a function for "publish" jobs too.
  steps.clear();
  dvconReset();
  ASSERT_EQ(dvconJobPublishCallbackSet(publishJob), nullptr);
  const std::string option = testHome.write(
      "option.paj", "<publish><option name=\"Sheet\" value=\"2\"/><option name=\"x\"/></publish>");
  EXPECT_EQ(run({option}, doJobs), 0) << dpgErrorGetLastText();
  EXPECT_EQ(steps, "sheet=2 complete ");
  ASSERT_EQ(dvconJobPublishCallbackSet(nullptr), publishJob);

  // A program that converts models does "publish" jobs itself.
  steps.clear();
  dvconReset();
  EXPECT_EQ(runDriver({"-j", good}, nullptr, nullptr), 0);
  EXPECT_EQ(steps, "print good.paj ");
}

}  // namespace
