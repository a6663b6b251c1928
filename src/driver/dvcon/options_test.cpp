#include "driver/dvcon/options.h"

#include <gmock/gmock.h>
#include <gtest/gtest.h>

#include "driver/dvcon/start.h"
#include "driver/dvcon/state.h"
#include "driver/dvcon/test_home.h"
#include "foundation/dpg/error.h"
#include "foundation/dpg/init.h"
#include "foundation/dpg/message.h"
#include "foundation/drcp/recipe.h"

namespace {

class Options : public testing::Test {
 protected:
  void SetUp() override {
    testHome.writeRecipe("");
    dpgMessage = dpgMessageSettings();
    dpgProgramNameSet("tarn2ks");
  }
  void TearDown() override {
    dvconReset();
    dpgMessage = dpgMessageSettings();
  }

  // Returns the number of files among the arguments.
  int parse(const std::vector<std::string>& arguments, char*** files) {
    return runWith(arguments, [=](int count, char** values) {
      return dvconArgumentsParse(count, values, false, files);
    });
  }
};

TEST_F(Options, SetTheRun) {
  char** files = nullptr;
  EXPECT_EQ(parse({"-d2", "-ve0", "-vw", "-vmdvcon", "3", "-Dradapter/outputSided", "2", "-mockup",
                   "-r", "my", "-p/out", "a.prt", "b.prt"},
                  &files),
            2);
  EXPECT_STREQ(files[1], "b.prt");
  EXPECT_EQ(dvconSingleLevelDepthGet(), 2);
  EXPECT_EQ(dpgMessage.errorLevel, 0);
  EXPECT_EQ(dpgMessage.warningLevel, 2);
  dpgMonitorModule* module = dpgMonitorModuleGet(dpgMonitorModuleRegister("dvcon"));
  EXPECT_EQ(module->flags, 0x80000003);
  module->flags = 0;
  EXPECT_EQ(dvconNameCaseGet(), DVF_ORIENTATION_MOCKUP);
  EXPECT_STREQ(dvconRecipeNameGet(), "my");
  EXPECT_STREQ(dvconOutputPathGet(), "/out");

  dvconNameCaseSet(DVF_ORIENTATION_STANDARD);  // the only orientation that has a recipe here
  drcpFile* recipe = drcpFileOpen("tarn2ks", nullptr);
  ASSERT_NE(recipe, nullptr);
  EXPECT_EQ(drcpFileGetInteger(recipe->adapter, "outputSided", 0), 2);
  drcpFileClose(recipe);
}

TEST_F(Options, AJobFileMayJoinItsOption) {
  for (const std::vector<std::string>& arguments :
       {std::vector<std::string>{"-j/a/job.xml"}, {"-j", "/a/job.xml"}}) {
    char** files = nullptr;
    ASSERT_EQ(parse(arguments, &files), 1);
    EXPECT_STREQ(files[0], "/a/job.xml");
    EXPECT_TRUE(dvconRunState.jobFiles);
    dvconReset();
  }
  char** files = nullptr;
  ASSERT_EQ(parse({"-jzip_order.paj"}, &files), 1);
  EXPECT_STREQ(files[0], "zip_order.paj");
  EXPECT_FALSE(dvconRunState.jobArchives);
  ASSERT_EQ(parse({"-jzip", "order.zip"}, &files), 1);
  EXPECT_TRUE(dvconRunState.jobArchives);
}

TEST_F(Options, ADepthWithoutAnyModelIsRefused) {
  for (const char* option : {"-d0", "-dall"}) {
    char** files = nullptr;
    EXPECT_EQ(parse({option, "a.prt"}, &files), 0);
    EXPECT_EQ(dpgErrors.pendingAction, DPG_ABORT_EXIT) << option;
    EXPECT_THAT(dpgErrorGetLastText(), testing::HasSubstr(option + 2));
    dvconReset();
    dpgErrors = dpgErrorPolicy();
  }
}

TEST_F(Options, AWrongOneIsToldAlsoWithoutMessages) {
  char** files = nullptr;
  testing::internal::CaptureStderr();
  EXPECT_EQ(parse({"-vc", "-d0", "a.prt"}, &files), 0);
  EXPECT_THAT(testing::internal::GetCapturedStderr(), testing::HasSubstr("[0] of -d"));
  dvconReset();
  dpgErrors = dpgErrorPolicy();
  EXPECT_EQ(parse({"-vc", "a.prt"}, &files), 1);
  EXPECT_EQ(dpgMessage.console, DPG_CONSOLE_NONE);
}

TEST_F(Options, TheUnitOfLengthIsAVariable) {
  char** files = nullptr;
  for (const char* unit : {"mm", "m"}) {
    EXPECT_EQ(parse({"-DeKSTEL_UNIT", unit, "a.prt"}, &files), 1);
    EXPECT_STREQ(dpgUnit.abbreviation, unit);
  }
}

TEST_F(Options, HelpShowsWhatCanBeUsed) {
  const struct {
    const char* name;
    const char* option;
    uint32_t flags;
    bool extended, output;
  } cases[] = {
      {"basic", "-h", 0xF7, false, true},
      {"extended", "-H", 0xF7, true, true},
      {"no outputs to name", "-oname", 0xF0, false, false},
  };
  for (const auto& c : cases) {
    SCOPED_TRACE(c.name);
    dvconFlagsSet(c.flags);
    char** files = nullptr;
    testing::internal::CaptureStdout();
    EXPECT_EQ(parse({c.option, "a.prt"}, &files), 0);
    const std::string text = testing::internal::GetCapturedStdout();
    EXPECT_THAT(text, testing::HasSubstr("Command Line : tarn2ks [options] <files>"));
    EXPECT_EQ(text.find("  -CP ") != std::string::npos, c.extended);
    EXPECT_EQ(text.find("  -o<name>") != std::string::npos, c.output);
    EXPECT_EQ(dpgErrors.pendingAction, DPG_ABORT_EXIT);
    dvconReset();
    dpgProgramNameSet("tarn2ks");
  }
  dvconFlagsSet(0xF7);
}

TEST_F(Options, WithoutAnyTheRunIsInteractive) {
  dvconInitOnce("tarn2ks", nullptr, "First.\n", nullptr);
  dvconInitOnce("TARN2KS", nullptr, "Second.\n", nullptr);
  EXPECT_STRNE(dvconProgramState.description, "Second.\n");
  EXPECT_EQ(dvconStart(0, nullptr), 1);
  EXPECT_EQ(dvconRunModeGet(), DVF_RUN_INTERACTIVE);
  EXPECT_EQ(dpgMessage.console, DPG_CONSOLE_NONE);
  dvconAdditionalFileAdd("more.txt");
  EXPECT_EQ(dvconAdditionalFilesGet().size(), 1u);
  dvconReset();
  EXPECT_TRUE(dvconAdditionalFilesGet().empty());
}

TEST_F(Options, AShapeFileIsKnownByItsEnding) {
  const TestFolder folder;
  folder.write("ol.txt", "");
  EXPECT_FALSE(dvconDirectoryHasShapeFile(folder.path.c_str()));
  folder.write("part.OL", "");
  EXPECT_TRUE(dvconDirectoryHasShapeFile(folder.path.c_str()));
  EXPECT_FALSE(dvconDirectoryHasShapeFile((folder.path + "none").c_str()));
}

}  // namespace
