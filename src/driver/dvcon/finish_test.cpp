// Whole jobs with structure files of their own, the model and its writers being stand-ins.

#include "driver/dvcon/finish.h"

#include <gmock/gmock.h>
#include <gtest/gtest.h>

#include "driver/dvcon/options.h"
#include "driver/dvcon/start.h"
#include "driver/dvcon/state.h"
#include "driver/dvcon/test_home.h"
#include "foundation/dpg/error.h"
#include "foundation/dpg/message.h"
#include "structure/dvf/file.h"
#include "structure/dvf/names/output_files.h"
#include "structure/dvf/writers.h"

namespace {

std::string steps;  // what happened, in order

int convert(const char* recipe, const char* file, const char* workspace, const char* part,
            const char* form, const char* outputName, const char* outputDirectory,
            dvfFile** structureFile) {
  *structureFile = dvfFileInit(recipe, file, workspace, part, form, outputName, outputDirectory);
  return *structureFile ? 1 : 0;
}

// Writes "good.kss"; any other name is a fault.
int writeStructure(dvfFile* file) {
  const std::string name(file->outputName);
  steps += "write " + name + ", ";
  const std::string path = dvfFileOutputPath(file, name.c_str(), "kss");
  std::ofstream(dvfFileStartOutput(file, DVF_OUTPUT_FILE_STRUCTURE, path)) << name;
  if (name == "partial") return 0;
  if (name == "flagged") dpgError(56225, 1, "A face is missing\n");
  return name == "broken" ? -1 : 1;
}

int closeModels() {
  steps += "close, ";
  return 0;
}

class Finish : public testing::Test {
 protected:
  void SetUp() override {
    testHome.writeRecipe(settings_);
    steps.clear();
    dvconInit("tarn2ks", nullptr, nullptr, nullptr);
    dvfWriters.edV3d = writeStructure;
  }
  void TearDown() override { dvconReset(); }

  // Failed jobs among models of these names, -1 when nothing ran.
  int run(const std::vector<std::string>& models, const std::vector<std::string>& options = {}) {
    std::vector<std::string> arguments = {"tarn2ks", "-vl" + testHome.path + "log", "-vc",
                                          "-p" + testHome.path + "out"};
    arguments.insert(arguments.end(), options.begin(), options.end());
    for (const std::string& model : models) {
      if (model != "missing") testHome.write(model + ".prt", "{}");
      arguments.push_back(testHome.path + model + ".prt");
    }
    std::vector<char*> vector;
    for (std::string& argument : arguments) vector.push_back(argument.data());
    vector.push_back(nullptr);
    return dvconMain(static_cast<int>(arguments.size()), vector.data(), convert, closeModels);
  }

  const std::string settings_ =
      "adapter/outputAssembly=1\nadapter/failErrorList=56225\nadapter/outputShape=0\n";
};

TEST_F(Finish, AFailedJobIsCountedAndTheNextOneRuns) {
  EXPECT_EQ(run({"missing", "good", "broken", "partial", "flagged", "good2"}), 4);
  EXPECT_EQ(steps,
            "close, write good, close, write broken, close, write partial, close, "
            "write flagged, close, write good2, close, ");
  EXPECT_FALSE(dpgErrors.jobFailed);
}

TEST_F(Finish, WhatIsNotBuiltFailsBeforeAnythingIsWritten) {
  const struct {
    const char* setting;
    const char* message;
  } cases[] = {
      {"externalProcessPost=/bin/true", "What \"externalProcessPost\" does can't be made yet"},
      {"externalProcessFinal=/bin/true", "What \"externalProcessFinal\" does can't be made yet"},
      {"outputSingleShape=1", "Failed to condense to a single shape file"},
  };
  for (const auto& c : cases) {
    SCOPED_TRACE(c.setting);
    testHome.writeRecipe(settings_ + "adapter/" + c.setting + "\n");
    steps.clear();
    EXPECT_EQ(run({"good"}), 1);
    EXPECT_EQ(steps, "close, ");
    EXPECT_THAT(testHome.read("log"), testing::HasSubstr(c.message));
    dvconReset();
    dvconInit("tarn2ks", nullptr, nullptr, nullptr);
  }
}

TEST_F(Finish, SeveralFilesInOneWaitForTheirMerge) {
  EXPECT_EQ(run({"good", "good2"}, {"-oall"}), -1);
  EXPECT_EQ(steps, "");
}

TEST_F(Finish, TheOutputNameBelongsToTheOneFile) {
  EXPECT_EQ(run({"good"}, {"-oother"}), 0);
  EXPECT_EQ(steps, "write other, close, ");
}

}  // namespace
