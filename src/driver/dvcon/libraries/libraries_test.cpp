// Tests the libraries that a recipe names: the one that copies models from a workspace, and writers
// of other formats. They are really loaded; their sources are sample_sync.cpp and
// sample_writer.cpp.

#include <gmock/gmock.h>
#include <gtest/gtest.h>
#include <stdlib.h>

#include "driver/dvcon/libraries/data_management.h"
#include "driver/dvcon/libraries/external_writer.h"
#include "driver/dvcon/start.h"
#include "driver/dvcon/state.h"
#include "driver/dvcon/test_home.h"
#include "foundation/dpg/error.h"
#include "foundation/dpg/memory.h"
#include "foundation/dpg/text.h"
#include "foundation/drcp/recipe.h"
#include "structure/dvf/file.h"

namespace {

// Checks how a job gets its models and how a library writes its output, with real shared libraries
// and with files below testHome. The tests of this class write a recipe, pass it through open() to
// dvconHaldenAccess, and compare the resulting texts or the last error. A journal in the model
// folder shows which steps the sample library went through, and in which order. The tests of
// ExternalWriter run the driver as a whole and look at its log and output files. The loaded
// libraries are kept in static memory that outlasts a test, so each fixture unloads its own in
// TearDown before it resets the state.
class DataManagement : public testing::Test {
 protected:
  void SetUp() override {
    dvconReset();
    dvconInit("tarn2ks", nullptr, nullptr, nullptr);
    folder_ = testHome.path + "vault/";
    std::filesystem::remove_all(folder_);
    // Each model contains its own file name, so a test can tell from the content which one was
    // copied.
    for (const char* name : {"a.prt", "b.prt"}) testHome.write(std::string("vault/") + name, name);
    setenv("SYNC_FOLDER", folder_.c_str(), 1);
    // The recipes from library() give a file name without a folder; the folder comes from this
    // variable.
    setenv("ZOK_QRB_HOME", std::filesystem::path(SYNC_LIBRARY).parent_path().c_str(), 1);
  }
  void TearDown() override {
    dvconFileSyncTerminate();
    unsetenv("SYNC_FAULT");
    dvconReset();
  }

  // Returns "source|workspace|folder", or the last error.
  std::string open(const std::string& settings) {
    // The texts must come from malloc, because dvconHaldenAccess may replace them and this
    // function frees whatever they are at the end.
    testHome.writeRecipe(settings);
    drcpFile* recipe = dvconRecipeLoad();
    char* source = dpgStrdup("a.prt");
    char* workspace = dpgStrdup("ws:hdws::passwd:s3cret");
    char* directory = nullptr;
    int32_t handle = 0;
    const int status =
        dvconHaldenAccess(recipe, &source, &workspace, nullptr, nullptr, &directory, &handle);
    drcpFileClose(recipe);
    // dpgShown makes a null text visible as "<NULL>", so a test can tell a cleared workspace from
    // an unchanged one.
    std::string result =
        std::string(dpgShown(source)) + "|" + dpgShown(workspace) + "|" + dpgShown(directory);
    for (char* text : {source, workspace, directory}) free(text);
    return status == 1 ? result : dpgErrorGetLastText();
  }
  std::string journal() const { return testHome.read("vault/journal"); }

  // Makes a job for a.prt the current one, which exports a package with the models in `list`.
  static void preparePackage(const char* list) {
    // bring() looks for the list under this name in the output directory of dvconCurrent, and only
    // if packageSync is set. All three have to be in place before open().
    testHome.write("package/pkgsync", list);
    const std::string folder = testHome.path + "package";
    dvconCommandFileAdd(&dvconRoot,
                        {.file = "a.prt", .workspace = "ws", .outputDirectory = folder.c_str()});
    dvconCurrent = dvconRoot.children;
    dvconRunState.packageSync = true;
  }

  static std::string library(const char* path) {
    return "adapter/haldenMethod=3\nadapter/TQRBDllName=" +
           std::string(std::filesystem::path(path).filename()) + "\n";
  }

  std::string folder_;
};

TEST_F(DataManagement, TheRecipeChoosesTheWay) {
  const struct {
    const char* name;
    std::string settings;
    const char* fault;
    const char* result;  // FOLDER stands for the folder of the models
    // What the journal must contain once the library has been terminated. After "refuses" there is
    // no "close", because modelIsOpen is set only when the library reports success.
    const char* steps;
  } cases[] = {
      {"none", "", "", "No method of accessing Halden dataset - cannot convert [a.prt]", ""},
      {"through the host", "adapter/haldenMethod=2\n", "", "a.prt|ws:hdws::passwd:s3cret|<NULL>",
       ""},
      {"no library named", "adapter/haldenMethod=3\n", "", "TQRB worker not available", ""},
      {"copied to the disk", library(SYNC_LIBRARY), "", "FOLDERa.prt|<NULL>|FOLDER",
       "start 1, open a.prt, close, end, "},
      {"kept by the library", library(SYNC_LIBRARY), "no file", "a.prt|<NULL>|<NULL>",
       "start 1, open a.prt, close, end, "},
      {"too old", library(SYNC_LIBRARY) + "adapter/TQRBVersionMin=2\n", "",
       "TQRB worker not available", "start 1, end, "},
      {"won't start", library(SYNC_LIBRARY), "start", "TQRB worker not available", "start 1, "},
      {"refuses", library(SYNC_LIBRARY), "open", "TQRB worker failed to sync file \"a.prt\"",
       "start 1, open a.prt, end, "},
      {"lacks an entry", library(PLAIN_SYNC_LIBRARY), "", "TQRB worker not available", ""},
      {"isn't there", library("/none.so"), "", "TQRB worker not available", ""},
  };
  for (const auto& c : cases) {
    SCOPED_TRACE(c.name);
    // Without this, the steps of the previous case would still be in the journal. Cases that never
    // start a library expect it to be empty.
    std::filesystem::remove(folder_ + "journal");
    setenv("SYNC_FAULT", c.fault, 1);
    EXPECT_THAT(withMark(open(c.settings), folder_, "FOLDER"), testing::StartsWith(c.result));
    // Adds the closing steps to the journal before it is compared. It also makes the next case
    // load its library afresh, since chooseMethod() keeps one that is already loaded.
    dvconFileSyncTerminate();
    EXPECT_EQ(journal(), c.steps);
  }
}

// A worker does jobs with different recipes.
TEST_F(DataManagement, EachJobHasAWayOfItsOwn) {
  const std::string host = "adapter/haldenMethod=2\n";
  const char *refused = "No method of accessing Halden dataset", *taken = "a.prt|ws:hdws:";
  const std::string copied = folder_ + "a.prt|<NULL>";
  EXPECT_THAT(open(""), testing::StartsWith(refused));
  EXPECT_THAT(open(host), testing::StartsWith(taken));
  EXPECT_THAT(open(""), testing::StartsWith(refused));
  EXPECT_THAT(open(library(SYNC_LIBRARY)), testing::StartsWith(copied));
  // For a single model, dvconHaldenAccess doesn't close the one before it. The "close" between the
  // two opens in the journal comes from this call.
  dvconFileSyncClose();
  EXPECT_THAT(open(host), testing::StartsWith(taken));
  EXPECT_THAT(open(library(SYNC_LIBRARY)), testing::StartsWith(copied));
  EXPECT_EQ(journal(), "start 1, open a.prt, close, open a.prt, ") << "the library stays loaded";
}

// This library has no function for a whole list, so syncOneByOne() is used. For the list a.prt,
// b.prt it takes a.prt out and appends it again, which gives the order b.prt, a.prt. The updated
// files still follow the order of the list, and a.prt is missing there if the list lacks it. The
// line "../evil" yields no model at all.
TEST_F(DataManagement, APackageGathersItsModelsOneByOne) {
  const struct {
    const char* name;
    const char* list;
    dvconUpdatedFiles updated;
  } cases[] = {
      {"the job's own model is listed", "a.prt\nb.prt\n../evil\n", {{"a.prt"}, {"b.prt"}}},
      {"it isn't listed", "b.prt\n", {{"b.prt"}}},
      {"lines of Windows, the last one without an end", "b.prt\r\na.prt", {{"b.prt"}, {"a.prt"}}},
  };
  for (const auto& c : cases) {
    SCOPED_TRACE(c.name);
    std::filesystem::remove(folder_ + "journal");
    preparePackage(c.list);
    const std::string gathered = testHome.path + "gathered/";
    // The recipe names the folder for the collected files, so no temporary one is made. The
    // returned folder is still that of the models, because it belongs to the job's own model,
    // which was copied last.
    EXPECT_EQ(open(library(SYNC_LIBRARY) + "adapter/sourceOutputPath=" + gathered + "\n"),
              folder_ + "a.prt|<NULL>|" + folder_);
    EXPECT_EQ(journal(), "start 1, open b.prt, close, open a.prt, ")
        << "that of the job stays open";
    EXPECT_EQ(testHome.read("gathered/a.prt") + testHome.read("gathered/b.prt"), "a.prtb.prt");
    EXPECT_EQ(dvconPackageSyncDirGet(), gathered);
    EXPECT_EQ(dvconRunState.updatedFiles, c.updated);
    // Comes before the journal is removed for the next case, which expects a new "start 1".
    dvconFileSyncTerminate();
    dvconReset();
    dvconInit("tarn2ks", nullptr, nullptr, nullptr);
  }
}

// Here the library takes the whole list in one call. Its answer has a null after the files of each
// model: "a.prt.txt", null, null, "c.prt.txt", null becomes three groups, with an empty one for
// b.prt.
TEST_F(DataManagement, APackageHasWhatTheLibraryHasUpdated) {
  preparePackage("a.prt\nb.prt\nc.prt\n");
  EXPECT_EQ(open(library(PACKAGE_SYNC_LIBRARY)), folder_ + "a.prt|<NULL>|" + folder_);
  EXPECT_EQ(dvconRunState.updatedFiles, (dvconUpdatedFiles{{"a.prt.txt"}, {}, {"c.prt.txt"}}))
      << "the files of b.prt were up to date";
}

// ---- Other formats

class ExternalWriter : public testing::Test {
 protected:
  void SetUp() override { dvconInit("tarn2ks", nullptr, nullptr, nullptr); }
  void TearDown() override {
    dvconExternalWriterRelease();
    dvconReset();
  }

  // Stands in for the conversion of a model: it creates the structure file without adding any
  // content, and returns 1, or 0 if that fails. The output then depends on the external writer
  // alone.
  static int convert(const char* recipe, const char* file, const char* workspace, const char* part,
                     const char* form, const char* outputName, const char* outputDirectory,
                     dvfFile** structureFile) {
    *structureFile = dvfFileInit(recipe, file, workspace, part, form, outputName, outputDirectory);
    return *structureFile ? 1 : 0;
  }
};

TEST_F(ExternalWriter, WritesInPlaceOfOurs) {
  const std::string model = testHome.write("box.prt", "{}");
  const struct {
    const char* name;
    // Continues the line "adapter/outputExternFormat=", so it starts with the format; a library
    // follows on a line of its own. Without one, "obj" is refused at once, but "gltf2" counts as
    // built in, because only its first four letters are compared, and fails later when the default
    // library isn't found.
    std::string settings;
    int failures;
    const char* log;
  } cases[] = {
      {"named by the recipe", "gltf\nadapter/externalWriterDll=" WRITER_LIBRARY, 0, "box.gltf"},
      {"another format", "obj\nadapter/externalWriterDll=" WRITER_LIBRARY, 0, "box.obj"},
      {"writes nothing", "none\nadapter/externalWriterDll=" WRITER_LIBRARY, 1, "left no file"},
      {"fails", "broken\nadapter/externalWriterDll=" WRITER_LIBRARY, 1,
       "writer for broken has failed to write the structure"},
      {"a library for something else", "gltf\nadapter/externalWriterDll=" SYNC_LIBRARY, 1,
       "External Writer interface is missing"},
      {"unknown format", "obj", 1, "Unsupported external writer format [obj]"},
      {"not installed", "gltf2", 1, "Failed to locate external writer"},
  };
  // The first two cases share a library but not a format. The loaded writer is reused only if both
  // match, so the second case loads it again with the extension ".obj".
  for (const auto& c : cases) {
    SCOPED_TRACE(c.name);
    testHome.writeRecipe(
        "adapter/outputKStel=0\nadapter/outputAssembly=1\nadapter/outputShape=1\n"
        "adapter/outputExternFormat=" +
        c.settings + "\n");
    const std::vector<std::string> arguments = {"-vc", "-vl" + testHome.path + "log",
                                                "-p" + testHome.path + "other", model};
    EXPECT_EQ(runDriver(arguments, convert, nullptr), c.failures);
    EXPECT_THAT(testHome.read("log"), testing::HasSubstr(c.log));
    dvconReset();
    dvconInit("tarn2ks", nullptr, nullptr, nullptr);
  }
  // Written by the first case. The later ones for "gltf" and "gltf2" fail while loading their
  // library, so they leave it alone.
  EXPECT_EQ(testHome.read("other/box.gltf"), "box as gltf");
}

TEST_F(ExternalWriter, LeavesTheEarlierResultWhenItFails) {
  const std::string model = testHome.write("box.prt", "{}");
  // Has the name that the job's own output would get: the model's name with the format as its
  // extension.
  testHome.write("other/box.half", "whole");
  testHome.writeRecipe(
      "adapter/outputKStel=0\nadapter/outputAssembly=1\nadapter/outputShape=1\n"
      "adapter/outputExternFormat=half\nadapter/externalWriterDll=" WRITER_LIBRARY "\n");
  const std::vector<std::string> arguments = {"-vc", "-vl" + testHome.path + "log",
                                              "-p" + testHome.path + "other", model};
  EXPECT_EQ(runDriver(arguments, convert, nullptr), 1);
  EXPECT_THAT(testHome.read("log"), testing::HasSubstr("has written only a part of the structure"));
  // The writer works in a temporary folder, and its files are moved to the output folder only when
  // they are complete. A status of 0 means a partial structure, so the earlier file stays.
  EXPECT_EQ(testHome.read("other/box.half"), "whole");
}

TEST_F(ExternalWriter, WritesTheMainFileAlsoBesideOthers) {
  const std::string model = testHome.write("box.prt", "{}"), note = testHome.write("note.txt", "");
  testHome.writeRecipe(
      "adapter/outputKStel=0\nadapter/outputAssembly=1\nadapter/outputShape=1\n"
      "adapter/outputExternFormat=gltf\nadapter/externalWriterDll=" WRITER_LIBRARY "\n");
  const std::vector<std::string> arguments = {"-vc", "-vl" + testHome.path + "log",
                                              "-p" + testHome.path + "other", "-a" + note, model};
  EXPECT_EQ(runDriver(arguments, convert, nullptr), 0);
  // The line break at the end makes sure that the reported path ends with the extension.
  EXPECT_THAT(testHome.read("log"),
              testing::HasSubstr("Output file: " + testHome.path + "other/box.gltf\n"));
}

}  // namespace
