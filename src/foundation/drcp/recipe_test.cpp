/*
 * Tests how recipes are found, merged, checked, read and written back, using small settings files
 * that the tests write into a folder of their own. The fixture makes that folder the installation
 * of the program "conv", and the tests open recipes there, then look at settings, error codes and
 * text on stderr. Closing belongs to what is tested, since it appends collected names to a file.
 * The orientation, the environment variable, forced values, the foreign folder and the memory of
 * given warnings belong to the process, so a test that changes them has to set them back or rely
 * on the fixture's constructor.
 */
#include "foundation/drcp/recipe.h"

#include <gmock/gmock.h>
#include <gtest/gtest.h>

#include <climits>
#include <cstdlib>
#include <filesystem>
#include <memory>
#include <string>

#include "foundation/dpg/charset.h"
#include "foundation/dpg/error.h"
#include "foundation/drcp/hooks.h"
#include "foundation/drcp/output_text.h"
#include "foundation/drcp/recipe_private.h"
#include "foundation/dreg/registry.h"
#include "platform/plat/test_folder.h"

namespace {

// Lets `recipe.reset()` or the end of a scope close the recipe, which is also the moment when
// collected names reach the file.
struct Close {
  void operator()(drcpFile* recipe) const { drcpFileClose(recipe); }
};
using Recipe = std::unique_ptr<drcpFile, Close>;

// It lies outside the fixture so that the lambda in `drcpHooks.orientationGet` can read it without
// a capture.
int32_t orientation = DRCP_ORIENTATION_STANDARD;

class drcpTest : public testing::Test {
 protected:
  // Runs before each test and puts back what an earlier one may have left behind, also after an
  // ASSERT ended that test early.
  drcpTest() {
    // The folder is given with backslashes, while the tests expect file names with '/', such as
    // `folder.path + "user.rcp"`. So opening has to turn the separators round.
    std::string windows = folder.path;
    for (char& c : windows) c = c == '/' ? '\\' : c;
    setenv("KSTEL_CONV_RECIPE", windows.c_str(), 1);
    // COMPACTOLSIZE is read later as "compactOLSize", so the lookup must ignore case.
    folder.write(
        "conv.ksr",
        kDefault + "adapter/outputLink=1\nadapter/COMPACTOLSIZE=1\nadapter/outputSided=1\n");
    orientation = DRCP_ORIENTATION_STANDARD;
    drcpHooks.orientationGet = [] { return orientation; };
    // An error code left by an earlier test would otherwise be taken for one of this test.
    dpgErrorClearLast();
  }

  // Returns an empty pointer when opening fails. With `user` null, no user overlay is asked for.
  static Recipe open(const char* user = nullptr) { return Recipe(drcpFileOpen("conv", user)); }

  // The identity and version that a default recipe of "conv" needs: another program's identity or
  // version 4 is refused with 10002.
  const std::string kDefault = "file=conv-ksr\nver=5\n";
  // The recipes that a test holds are destroyed before the fixture, so this folder is still there
  // when closing them writes to it.
  const TestFolder folder;
};

// The order of merging is default, mode, user. `outputSided` goes from 1 to 2 to 0,
// `compactOLSize` stops at 2 because the user's file doesn't set it, and `outputLink` keeps the
// default's 1.
TEST_F(drcpTest, OverlaysGoOverTheDefault) {
  orientation = DRCP_ORIENTATION_MOCKUP;
  folder.write("conv_mockup.rcp",
               "file=conv-mockup-rcp\nadapter/COMPACTOLSIZE=2\nadapter/outputSided=2\n");
  // The asterisks stand for any program and any version, so this overlay passes the checks of
  // both.
  folder.write("user.rcp", "file=*-rcp\nver=*\nadapter/outputSided=0\n");
  Recipe recipe = open("user.rcp");  // found beside the default recipe
  ASSERT_TRUE(recipe);
  EXPECT_EQ(drcpFileGetInteger(recipe->adapter, "outputLink", 0), 1);
  EXPECT_EQ(drcpFileGetInteger(recipe->adapter, "compactOLSize", 0), 2);
  EXPECT_EQ(drcpFileGetInteger(recipe->adapter, "outputSided", 0), 0);
  EXPECT_EQ(recipe->fileName, folder.path + "user.rcp");

  // The original is closed before the copy is read, so the copy must not share nodes with it.
  Recipe copy(drcpFileCopy(recipe.get()));
  recipe.reset();
  EXPECT_EQ(drcpFileGetInteger(copy->adapter, "outputSided", 0), 0);
}

TEST_F(drcpTest, WhatIsNoRecipeIsRefused) {
  const struct {
    const char* name;
    const char* file;
    const char* text;
    int32_t mode;
    int32_t error;  // 0: opening succeeds
  } cases[] = {
      {"default of another program", "conv.ksr", "file=other-ksr\nver=5\n", 0, 10002},
      {"old default", "conv.ksr", "file=conv-ksr\nver=4\n", 0, 10002},
      {"no mode overlay", "x", "", DRCP_ORIENTATION_MOCKUP, 10003},
      {"wrong mode overlay", "conv_qavconnect.rcp", "file=conv-mockup-rcp\n",
       DRCP_ORIENTATION_COLLABORATION, 10004},
      {"user overlay without identity", "user.rcp", "ver=5\n", 0, 10007},
      {"user overlay without version", "user.rcp", "file=conv-rcp\n", 0, 10007},
      {"old user overlay", "user.rcp", "file=conv-rcp\nver=4\n", 0, 10008},
      {"user overlay of another program", "user.rcp", "file=other-rcp\nver=5\n", 0, 10009},
      {"user overlay in the form of a default", "user.rcp", "file=conv-ksr\nver=5\n", 0, 0},
  };
  // In the case "no mode overlay" the file "x" plays no part: the error comes from the mode, for
  // which no conv_mockup.rcp exists.
  for (const auto& c : cases) {
    SCOPED_TRACE(c.name);
    // The good default has to be written first, because some cases then replace conv.ksr itself.
    folder.write("conv.ksr", kDefault);
    folder.write(c.file, c.text);
    orientation = c.mode;
    dpgErrorClearLast();
    bool user = std::string(c.file) == "user.rcp";
    // The temporary recipe is closed at the end of this statement, before the error code is read.
    // For the case that succeeds, closing must therefore leave the code at 0 too.
    EXPECT_EQ(!open(user ? (folder.path + "user.rcp").c_str() : nullptr), c.error != 0);
    EXPECT_EQ(dpgErrorGetLastCode(), c.error);
  }
  orientation = DRCP_ORIENTATION_STANDARD;
  folder.write("conv.ksr", kDefault);
  EXPECT_FALSE(open("absent.rcp"));
  EXPECT_EQ(dpgErrorGetLastCode(), 10005);
  // With the default gone, opening fails with 10001 rather than the 10005 of an absent user
  // overlay.
  std::filesystem::remove(folder.path + "conv.ksr");
  EXPECT_FALSE(open());
  EXPECT_EQ(dpgErrorGetLastCode(), 10001);
}

TEST_F(drcpTest, WhatARecipeAsksForInVainIsToldOnceInAJob) {
  const struct {
    const char* line;
    const char* warning;  // null: jobs use the setting
    const char* taken;    // the value that a job then uses
  } cases[] = {
      {"adapter/outputShapes=1", "There is no setting \"adapter/outputShapes\": it is ignored",
       "1"},
      {"outputLink=1",
       "There is no setting \"outputLink\" (it is called \"adapter/outputLink\"): it is ignored",
       ""},
      {"adapter/outputLink =1",
       "There is no setting \"adapter/outputLink \" with a blank at its end: it is ignored", "1"},
      {"adapter/outputAnalytical=yes", "\"adapter/outputAnalytical=yes\" is no number: 0 is taken",
       "yes"},
      {"adapter/dglTolPerc=0,5", "\"adapter/dglTolPerc=0,5\" is no number: 0.05 % is taken", ""},
      {"adapter/dglTolPerc=-1", "\"adapter/dglTolPerc=-1\" is below 0: 0.05 % is taken", ""},
      {"adapter/dglTolPerc=0", nullptr, "0"},
      {"adapter/failErrorList=abc",
       "\"adapter/failErrorList=abc\" has no number of an error: it is ignored", ""},
      {"adapter/failErrorList=56405,11162", nullptr, "56405,11162"},
      {"adapter/failErrorList=", nullptr, ""},
      {"adapter/dglTolMax=-,5", "\"adapter/dglTolMax=-,5\" is no number: 0 is taken", ""},
      {"adapter/chordHeight=2,x", "\"adapter/chordHeight=2,x\" is no number: 2 is taken", "2,x"},
      {"adapter/funit=furlong",
       "\"adapter/funit=furlong\" is none of mm, cm, m, km, in, ft, yd, KSTEL_UNIT, Default: "
       "Default "
       "is taken",
       ""},
      {"adapter/scale=0", "\"adapter/scale=0\" is no number above 0: 1 is taken", ""},
      {"adapter/scale=-1", "\"adapter/scale=-1\" is no number above 0: 1 is taken", ""},
      {"adapter/scale=0,5", "\"adapter/scale=0,5\" is no number above 0: 1 is taken", ""},
      {"adapter/scale=.5", nullptr, ".5"},
      {"adapter/outputSided=7", "\"adapter/outputSided=7\" is none of 0, 1, 2: 1 is taken", "1"},
      {"lod/own/lodType3=5", "\"lod/own/lodType3=5\" is none of 0 to 4: 2 is taken", ""},
      {"adapter/rmSmallFeat=1", "No job does what \"adapter/rmSmallFeat=1\" asks for", "1"},
      {"adapter/rmSmallFeat=0", nullptr, "0"},
      {"adapter/attrFlag/My=1", nullptr, "1"},
      {"adapter/srcPath/0=/models", nullptr, "/models"},
      {"adapter/timeoutLong=60 s", nullptr, "60 s"},
      {"adapter/dglTolMin= +.5e-1mm", nullptr, " +.5e-1mm"},
      {"adapter/simpRepFilterOpt=3", nullptr, "3"},
      {"adapter/language=german", nullptr, "german"},
      {"adapter/language=Klingon",
       "\"adapter/language=Klingon\" is no known language: the system's is taken", ""},
      {"adapter/outputSided=", nullptr, ""},
  };
  for (const auto& c : cases) {
    SCOPED_TRACE(c.line);
    folder.write("user.rcp", std::string("file=*-rcp\nver=*\n") + c.line + "\n");
    const std::string path = std::string(c.line).substr(0, std::string(c.line).find('='));
    // "outputLink=1" has no '/', so its whole path is taken for the name of a node. No such node
    // exists, and drcpNodeText returns "" for null.
    const size_t slash = path.rfind('/');
    testing::internal::CaptureStderr();
    // The second opening has to be silent: the text captured over both must hold the warning once.
    for (int time = 0; time < 2; time++) {
      const Recipe recipe = open("user.rcp");
      dregNode* node =
          dregNodeGetCreateChildFromName(recipe->root, path.substr(0, slash).c_str(), false);
      EXPECT_STREQ(drcpNodeText(node, path.c_str() + slash + 1, ""), c.taken);
    }
    // Begins the next case as a new job. Called between the two openings, it would let the warning
    // appear twice.
    drcpWarnAgain();
    EXPECT_EQ(testing::internal::GetCapturedStderr(),
              c.warning ? "<unknown program> Warning: " + std::string(c.warning) + " in [" +
                              folder.path + "user.rcp]\n"
                        : "");
  }

  // The bare word "filter" is accepted without a warning, while a line with a blank in place of
  // "=" is reported.
  folder.write("user.rcp", "file=*-rcp\nver=*\nfilter\nadapter/dglTolMax 0.1\n");
  testing::internal::CaptureStderr();
  for (int time = 0; time < 2; time++) const Recipe recipe = open("user.rcp");
  EXPECT_EQ(testing::internal::GetCapturedStderr(),
            "<unknown program> Warning: The line \"adapter/dglTolMax 0.1\" has no \"=\" and sets "
            "nothing in [" +
                folder.path + "user.rcp]\n");
}

TEST_F(drcpTest, LostLettersAreToldOncePerJob) {
  const auto convert = [](const char* text) {
    return std::string(drcpOutputText(DPG_CHARSET_CP1252, DPG_CHARSET_UTF8, text));
  };
  for (int job = 0; job < 2; job++) {
    // Without this the second pass would expect a warning that was already given in the first.
    drcpWarnAgain();
    testing::internal::CaptureStderr();
    // Both spellings of the accented letter, one character or "e" with a combining accent, become
    // the single byte E9. The question mark that belongs to the text must not count as a lost
    // letter.
    for (const char* text : {"caf\u00E9?", "cafe\u0301?"}) EXPECT_EQ(convert(text), "caf\xE9?");
    EXPECT_EQ(testing::internal::GetCapturedStderr(), "");
    testing::internal::CaptureStderr();
    // This character has no place in CP1252, so '?' replaces it.
    for (int time = 0; time < 2; time++) EXPECT_EQ(convert("\u6B6F"), "?");
    const std::string said = testing::internal::GetCapturedStderr();
    EXPECT_NE(said.find("as in \"\u6B6F\""), std::string::npos) << said;
    // The first and the last "Warning" are at the same place, so the second conversion added none.
    EXPECT_EQ(said.find("Warning"), said.rfind("Warning"));
  }
}

TEST_F(drcpTest, Numbers) {
  // An integer ends at the point, so "1.5e2x" gives 1 but 150 as a double, and "-.25" gives 0
  // because no digit follows the sign. Text without a number gives 0; the default 99 is returned
  // just for the empty value. 99999999999 is too large for an int and becomes INT_MAX, yet fits a
  // double.
  const struct {
    const char* text;
    int integer;
    double real;
  } cases[] = {
      {"12mm", 12, 12},
      {" \t-7", -7, -7},
      {"+3", 3, 3},
      {"0.5", 0, 0.5},
      {"0,5", 0, 0},
      {"1.5e2x", 1, 150},
      {"-.25", 0, -.25},
      {"", 99, 99},
      {"yes", 0, 0},
      {"inf", 0, 0},
      {"nan", 0, 0},
      {"0x10", 0, 0},
      {"99999999999", INT_MAX, 99999999999.0},
  };
  Recipe recipe = open();
  for (const auto& c : cases) {
    SCOPED_TRACE(c.text);
    // The value is replaced in the open tree, so one recipe serves all cases.
    dregNodeSetCreateValue(recipe->adapter, "timeoutLong", c.text);
    // With assertions on, isListedDefault compares the default given here with the one in
    // settings.inc, so a different key may need a different default.
    EXPECT_EQ(drcpFileGetInteger(recipe->adapter, "timeoutLong", 99), c.integer);
    EXPECT_EQ(drcpFileGetDouble(recipe->adapter, "timeoutLong", 99), c.real);
    EXPECT_STREQ(drcpFileGetString(recipe->adapter, "timeoutLong", "default"), c.text);
  }
  EXPECT_EQ(drcpFileGetInteger(recipe->adapter, "timeoutShort", 99), 99);
  EXPECT_EQ(drcpFileGetDouble(nullptr, "timeoutLong", 1.5), 1.5);
  EXPECT_STREQ(drcpFileGetString(nullptr, "timeoutLong", "default"), "default");
}

TEST_F(drcpTest, UnitsAndAttributes) {
  folder.write("conv.ksr", kDefault + "adapter/attrFlag/Mass=3\nadapter/attrIcon/mass=7\n");
  Recipe recipe = open();
  EXPECT_EQ(drcpFileGetAttrFlag(recipe.get(), "MASS"), 3);
  EXPECT_EQ(drcpFileGetAttrIcon(recipe.get(), "Mass"), 7);
  EXPECT_EQ(drcpFileGetAttrFlag(recipe.get(), "Other"), 0);
  // No `funit` is set yet, and the empty name matches no unit.
  EXPECT_EQ(drcpFileGetUnitScale(recipe.get()), -1);
  // "KSTEL_UNIT" stands for `dpgUnit.abbreviation`. The expected 1 holds while that is "m", the
  // unit with a length of one metre.
  const std::pair<const char*, double> units[] = {{"yd", 0.9144}, {"mm", 0.001}, {"Default", -1},
                                                  {"mile", -1},   {"", -1},      {"KSTEL_UNIT", 1}};
  for (const auto& [name, metres] : units) {
    dregNodeSetCreateValue(recipe->adapter, "funit", name);
    EXPECT_EQ(drcpFileGetUnitScale(recipe.get()), metres) << name;
  }
}

TEST_F(drcpTest, AnOverlayBesideTheModelNamesNoFileFolderOrProgram) {
  const std::string models = folder.path + "models";
  folder.write("conv.ksr", kDefault +
                               "adapter/outputLink=1\nadapter/externalProcessPost=good\n"
                               "adapter/sourceOutputPath=/tmp/own\n");
  Recipe recipe = open();
  // Nothing has been written to "models" yet, and a missing overlay is no error.
  EXPECT_EQ(drcpFileOpenSourceOverlay(recipe.get(), models.c_str()), 0);

  // The overlay below includes this file. Its `outputSided` must not arrive, which shows that the
  // include is ignored.
  folder.write("models/more.rcp", "adapter/outputSided=1\n");
  // The file has no "ver" line and is still merged, whereas a user overlay without one is refused
  // with 10007. "ExternalProcessPost" is written with a capital E to check that a setting is also
  // recognized for refusal in another case.
  folder.write("models/kstel_overlay_recipe.rcp",
               "file=conv-rcp\nadapter/outputLink=2\nadapter/ExternalProcessPost=evil\n"
               "adapter/outputExternFormat=evil\nadapter/sourceOutputPath=/home\n"
               "adapter/sourceOutputRemove=3\nadapter/copyrightFile=/etc/passwd\n"
               "adapter/srcPath/0=/home\nadapter/addFilter=1\nadapter/somethingNew=1\n"
               "adapter/attrFlag/Mass=1\nlod/own/lodDist12=3\nfilter/a/b=0\n"
               "adapter/formName=${HOME}\n#include=" +
                   models + "/more.rcp\n");
  EXPECT_EQ(drcpFileOpenSourceOverlay(recipe.get(), models.c_str()), 1);
  EXPECT_TRUE(recipe->sourceOverlay);
  EXPECT_EQ(drcpFileGetInteger(recipe->adapter, "outputLink", 0), 2);
  EXPECT_EQ(drcpFileGetAttrFlag(recipe.get(), "Mass"), 1);
  EXPECT_TRUE(recipe->filter);
  // The text stays as written: the variable isn't replaced by its value.
  EXPECT_STREQ(drcpFileGetString(recipe->adapter, "formName", ""), "${HOME}");
  // Reads with drcpNodeText because "somethingNew" isn't in settings.inc. A path whose node
  // doesn't exist, as "adapter/srcPath" may not, gives "".
  const auto text = [&](const char* path) {
    const std::string node = std::string(path).substr(0, std::string(path).rfind('/'));
    dregNode* parent = dregNodeGetCreateChildFromName(recipe->root, node.c_str(), false);
    return drcpNodeText(parent, path + node.size() + 1, "");
  };
  EXPECT_STREQ(text("lod/own/lodDist12"), "3");
  // An ignored setting leaves the earlier value in place rather than emptying it.
  EXPECT_STREQ(text("adapter/externalProcessPost"), "good");
  EXPECT_STREQ(text("adapter/sourceOutputPath"), "/tmp/own");
  for (const char* path : {"outputExternFormat", "sourceOutputRemove", "copyrightFile", "srcPath/0",
                           "addFilter", "somethingNew", "outputSided"}) {
    EXPECT_STREQ(text((std::string("adapter/") + path).c_str()), "") << path;
  }

  // The recipe still holds the overlay merged before. Identity and version must be checked before
  // anything is merged, so `outputLink` stays 2 and doesn't become 3.
  folder.write("models/kstel_overlay_recipe.rcp", "file=other-rcp\nver=5\nadapter/outputLink=3\n");
  EXPECT_EQ(drcpFileOpenSourceOverlay(recipe.get(), models.c_str()), -1);
  EXPECT_EQ(dpgErrorGetLastCode(), 10010);
  folder.write("models/kstel_overlay_recipe.rcp", "file=conv-rcp\nver=4\nadapter/outputLink=3\n");
  EXPECT_EQ(drcpFileOpenSourceOverlay(recipe.get(), models.c_str()), -1);
  EXPECT_EQ(dpgErrorGetLastCode(), 10011);
  EXPECT_EQ(drcpFileGetInteger(recipe->adapter, "outputLink", 0), 2)
      << "a refused overlay changes nothing";

  // An empty file name switches the overlay off. The refused file still lies in the folder, so
  // looking at it would give -1 instead of 0.
  dregNodeSetCreateValue(recipe->adapter, "overlayFileName", "");
  EXPECT_EQ(drcpFileOpenSourceOverlay(recipe.get(), models.c_str()), 0);
}

TEST_F(drcpTest, NamesAreFilteredSplitAndCollected) {
  const std::string text = kDefault + "adapter/addFilter=1\nfilter/BOLT=0\nfilter/NUT=1\n" +
                           "split/PLATE=SHEET\nsplit/NUT=\n";
  folder.write("conv.ksr", text);
  Recipe recipe = open();
  // A value that begins with '0' leaves the node out, hence 1 for BOLT and 0 for NUT.
  EXPECT_EQ(drcpFileIsFiltered(recipe.get(), "bolt"), 1);
  EXPECT_EQ(drcpFileIsFiltered(recipe.get(), "NUT"), 0);
  EXPECT_STREQ(drcpFileSplitName(recipe.get(), "PLATE"), "SHEET");
  // An empty replacement means that the name stays as it is.
  EXPECT_STREQ(drcpFileSplitName(recipe.get(), "NUT"), "NUT");
  EXPECT_STREQ(drcpFileSplitName(recipe.get(), "NEW"), "NEW");
  // `addSplit` isn't set, so looking up NEW collected nothing, and closing must leave the file
  // unchanged.
  recipe.reset();
  EXPECT_EQ(folder.read("conv.ksr"), text) << "nothing new";

  recipe = open();
  // NEW is unknown, so it is collected with the value "1", which keeps the node. The next call
  // finds it as "new", and one line is appended, not two.
  EXPECT_EQ(drcpFileIsFiltered(recipe.get(), "NEW"), 0);
  EXPECT_EQ(drcpFileIsFiltered(recipe.get(), "new"), 0);
  recipe.reset();
  EXPECT_EQ(folder.read("conv.ksr"), text + "filter/NEW=1\n");
}

TEST_F(drcpTest, AnInstalledRecipeIsTrustedBelowTheFolderOfAJob) {
  // Both files have the same text, so a different result can come only from where they lie.
  for (const char* name : {"user.rcp", "jobs/user.rcp"}) {
    folder.write(name, "file=*-rcp\nver=*\nadapter/copyrightFile=/text\n");
  }
  // This folder lies below the one that is declared foreign, and yet the recipes of the
  // installation keep their settings that name files.
  const std::string installed = folder.path + "installed";
  std::filesystem::create_directory(installed);
  for (const char* name : {"conv.ksr", "user.rcp"}) {
    std::filesystem::rename(folder.path + name, installed + "/" + name);
  }
  setenv("KSTEL_CONV_RECIPE", installed.c_str(), 1);
  // Must come before the opening, since the settings are dropped while a recipe is merged. That is
  // why ending it before the checks makes no difference to `foreign`.
  drcpForeignFolderSet(folder.path);
  const std::string sent = folder.path + "jobs/user.rcp";
  const Recipe own = open("user.rcp"), foreign = open(sent.c_str());
  drcpForeignFolderSet("");
  EXPECT_STREQ(drcpFileGetString(own->adapter, "copyrightFile", ""), "/text");
  EXPECT_STREQ(drcpFileGetString(foreign->adapter, "copyrightFile", ""), "");
}

TEST_F(drcpTest, PathsAreSplitAndCollected) {
  const std::string text = kDefault + "adapter/addSplit=1\nsplit/Metal/Steel=hard/grey\n";
  folder.write("conv.ksr", text);
  // The first job doesn't know Metal/Tin and appends it with an empty value. The second finds that
  // line, returns the name itself and adds nothing, so the file is the same after both.
  for (int job = 0; job < 2; job++) {
    Recipe recipe = open();
    EXPECT_STREQ(drcpFileSplitName(recipe.get(), "Metal/Steel"), "hard/grey");
    EXPECT_STREQ(drcpFileSplitName(recipe.get(), "Metal/Tin"), "Metal/Tin");
    recipe.reset();
    EXPECT_EQ(folder.read("conv.ksr"), text + "split/Metal/Tin=\n");
  }
}

TEST_F(drcpTest, ValuesForcedOnTheProcessWin) {
  drcpGlobalSetValue("adapter/attrFlag/deep", "7");
  // The forced version appears in the tree, but the user's file with "ver=5" must still be
  // accepted and not refused as old.
  drcpGlobalSetValue("ver", "8");
  folder.write("user.rcp", "file=conv-rcp\nver=5\nadapter/attrFlag/deep=1\n");
  // Two openings show that forced values aren't used up by the first.
  for (int job = 0; job < 2; job++) {
    Recipe recipe = open("user.rcp");
    EXPECT_EQ(drcpFileGetInteger(recipe->root, "ver", 0), 8);
    EXPECT_EQ(drcpFileGetAttrFlag(recipe.get(), "deep"), 7);
  }
  // Forced values last as long as the process and would reach the tests that follow.
  drcpGlobalForgetValues();
  EXPECT_EQ(drcpFileGetAttrFlag(open("user.rcp").get(), "deep"), 1);

  folder.write("user.rcp", "file=conv-rcp\nver=5\nadapter/chordHeight=3\n");
  // A forced value that is no number is dropped in favour of the 3 from user.rcp, not the default
  // 0. The warning names "-Dr" where a file name would stand.
  drcpGlobalSetValue("adapter/chordHeight", "0,5");
  testing::internal::CaptureStderr();
  EXPECT_EQ(drcpFileGetDouble(open("user.rcp")->adapter, "chordHeight", 0), 3);
  EXPECT_THAT(testing::internal::GetCapturedStderr(),
              testing::HasSubstr("\"adapter/chordHeight=0,5\" is no number: 3 is taken in [-Dr]"));
  drcpGlobalForgetValues();
}

}  // namespace
