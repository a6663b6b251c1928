// Runs the complete program: the host loads the plug-in, which gets its jobs from an argument file
// or from a parent process.

#include <gmock/gmock.h>
#include <gtest/gtest.h>
#include <stdlib.h>

#include <filesystem>
#include <map>
#include <set>
#include <sstream>
#include <string>

#include "converter/test_host.h"
#include "foundation/dfu/zip.h"
#include "platform/plat/test_locale.h"

namespace {

using testing::HasSubstr;
namespace fs = std::filesystem;

// The tests share one pattern: they write model files below models/, call run() with the options
// and jobs in one string, then check its return value, errors_ or output_, and the files left in a
// directory. Where a result must not depend on circumstances, a reference run fills a second
// directory and written() compares both as whole maps.
class Run : public HostRun {
 protected:
  // torn.asm is there for tests that need an assembly which is well formed itself but fails
  // because of a component: no test creates nowhere.prt.
  Run() { model("torn.asm", R"({"components": [{"id": 40, "model": "nowhere.prt"}]})"); }

  using HostRun::model;
  // This overload would hide the inherited one that writes a model, hence the using declaration
  // above. It merely builds the path and doesn't look for the file, so tests can also name models
  // that don't exist, such as missing.prt.
  std::string model(const std::string& name) const { return at("models/" + name); }

  // Returns the names and contents of the written files.
  std::map<std::string, std::string> written(const std::string& directory) const {
    // The map sorts by name, which is why tests can use ElementsAre with a fixed order. A dot
    // sorts before an underscore, so frame.ol comes before frame_2.ol.
    std::map<std::string, std::string> contents;
    for (const std::string& name : files(directory)) {
      contents[name] = folder_.read(directory + "/" + name);
    }
    return contents;
  }
};

TEST_F(Run, TheSecondJobIsAsCleanAsTheFirst) {
  // In this test and others the local name hides the inherited function at(). Names are appended
  // to the path directly, so it has to end with a slash.
  const std::string& at = folder_.path;
  EXPECT_EQ(run("-p" + at + "alone " + model("frame.asm")), 0) << errors_;
  EXPECT_FALSE(folder_.has("jobs")) << "the argument file is read once";
  const auto alone = written("alone");
  EXPECT_THAT(alone, testing::ElementsAre(testing::Key("frame.kss"), testing::Key("frame.ol"),
                                          testing::Key("frame_2.ol")));

  EXPECT_EQ(run("-p" + at + "both " + model("wedge.prt") + " " + model("frame.asm")), 0) << errors_;
  auto both = written("both");
  // Each erase() returns 1 if the file was there. The sum of 2 therefore proves that the first job
  // wrote both its files, and what remains must be exactly the three files of the second job.
  EXPECT_EQ(both.erase("wedge.kss") + both.erase("wedge.ol"), 2u);
  EXPECT_TRUE(both == alone);
}

TEST_F(Run, AFailedJobIsReportedAndTheNextOneRuns) {
  const std::string& at = folder_.path;
  // The job that succeeds comes last, behind two different failures: a job whose own file is
  // missing, and one whose component is missing. The run still returns 1, and lid's files are the
  // only ones in the directory.
  const std::string jobs = model("missing.prt") + " " + model("torn.asm") + " " + model("lid.prt");
  EXPECT_EQ(run("-p" + at + "out " + jobs), 1);
  EXPECT_THAT(errors_, HasSubstr("missing.prt"));
  EXPECT_THAT(errors_, HasSubstr("nowhere.prt"));
  EXPECT_THAT(written("out"),
              testing::ElementsAre(testing::Key("lid.kss"), testing::Key("lid.ol")));
}

TEST_F(Run, EmbeddedComponentsBecomePartOfTheirAssembly) {
  HostRun::model("desk.asm", R"({"components": [{"id": 40, "model": "frame.asm", "embedded": true},
                                                {"id": 41, "model": "wedge.prt"}]})");
  EXPECT_EQ(run("-Dradapter/conversionMode 0 -Dradapter/outputAsciiED 1 -p" + folder_.path +
                "out " + model("desk.asm")),
            0)
      << errors_;
  // The embedded frame.asm gets no structure file of its own. Its content has to show up in
  // desk.kss, which the checks below test by the bounding box and by the identifier of the other
  // component.
  EXPECT_THAT(files("out"), testing::ElementsAre("desk.kss", "desk.ol", "desk_2.ol"));
  const std::string structure = folder_.read("out/desk.kss");
  // The text stops after 0.06 on purpose of matching a prefix: further digits of the last number
  // are left open, while those of the first two extents must be printed exactly like this.
  EXPECT_THAT(structure, HasSubstr("bbox=\"0,0,0,0.040000003,0.030000001,0.06"));
  EXPECT_THAT(structure, HasSubstr("id=\"41\""));
  EXPECT_THAT(structure, testing::Not(HasSubstr("name=\"LID\""))) << "nothing places it";
}

TEST_F(Run, TheLogSaysWhichComponentsFinished) {
  host(R"({"answers": {"ZemSolidOutlineGet": [0, -1]}})");  // causes a warning
  const std::string jobs = "-vl" + folder_.path + "log -p" + folder_.path + "out ";
  EXPECT_EQ(run(jobs + model("frame.asm")), 0) << errors_;
  const std::string log = folder_.read("log");
  // The job names just frame.asm, so the lines for wedge.prt and lid.prt can only come from its
  // components.
  for (const char* name : {"wedge.prt", "lid.prt", "frame.asm"}) {
    EXPECT_THAT(log, HasSubstr(std::string(name) + " : COMPLETE\n"));
  }
  // The warning provoked above must not separate the word from its model: two successive lines
  // that start with COMPLETE, without a name before them, would mean that.
  EXPECT_THAT(log, testing::Not(HasSubstr("\nCOMPLETE\nCOMPLETE")));
}

// The picture of the texture is missing too, but that alone doesn't make a job fail.
TEST_F(Run, TheReasonOfAFailureIsTheErrorThatCausedIt) {
  model("crate.prt", R"({"solids": [{"id": 10, "box": [4, 4, 4], "appearance": {
    "texture": {"file": "none.bmp", "repeat": [4, 4]}}}]})");
  host(R"({"answers": {"ZemSurfaceTessellationGet": [-1]}})");
  EXPECT_EQ(run("-Dradapter/useTexture 1 -Dradapter/solidTessellationTextureInfoGet 0 -p" +
                folder_.path + "out " + model("crate.prt")),
            1);
  EXPECT_THAT(errors_, HasSubstr("failed for texture [none.bmp]"));
  EXPECT_THAT(errors_, HasSubstr("CRATE.PRT couldn't be converted: Failed to generate an"));
}

// A job with a broken model or recipe must leave no files.
TEST_F(Run, WhateverIsBrokenIsNamed) {
  const std::string& at = folder_.path;
  model("cut.prt", R"({"points": [[0, 0, 0], )");
  model("empty.prt", "");
  model("outside.asm",
        R"({"components": [{"id": 40, "model": "../models/../../etc/passwd.prt"}]})");
  // Two ways to be no usable recipe: the first has the expected kind of header but version 4, the
  // second has no header at all. The models in those rows are intact, so the error has to name the
  // recipe.
  model("old.rcp", "file=tarn2ks-rcp\nver=4\n");
  model("other.rcp", "no recipe at all");
  // The message is the part of errors_ that identifies the culprit, not the whole text. In the row
  // for the output below a file, lid.prt is a regular file that the path uses as a directory.
  const struct {
    const char* name;
    std::string job;
    const char* message;
  } cases[] = {
      {"cut model", "-p" + at + "out " + model("cut.prt"), "cut.prt"},
      {"empty model", "-p" + at + "out " + model("empty.prt"), "empty.prt"},
      {"component from outside", "-p" + at + "out " + model("outside.asm"), "outside.asm"},
      {"output below a file", "-p" + at + "models/lid.prt/out " + model("wedge.prt"),
       "lid.prt/out"},
      {"old recipe", "-r" + model("old.rcp") + " -p" + at + "out " + model("wedge.prt"), "old.rcp"},
      {"no recipe", "-r" + model("other.rcp") + " -p" + at + "out " + model("wedge.prt"),
       "other.rcp"},
      {"missing recipe", "-rnone.rcp -p" + at + "out " + model("wedge.prt"), "none.rcp"},
  };
  for (const auto& c : cases) {
    SCOPED_TRACE(c.name);
    EXPECT_NE(run(c.job), 0);
    EXPECT_THAT(errors_, HasSubstr(c.message));
    // The rows share the directory, so a file left by one row would also make the later ones fail
    // here.
    EXPECT_TRUE(written("out").empty());
  }
}

TEST_F(Run, AFullDiskFailsTheJobAndLeavesNothing) {
  const std::string& at = folder_.path;
  std::string points, faces;  // a strip of squares that needs more than a kilobyte
  // Point i is (i * i % 977, i, i * 37 % 101), for example (230, 100, 64) for i = 100. Its second
  // coordinate keeps all 400 points distinct. From i = 3 on, each point closes a face with its two
  // predecessors, so the first face has the corners 1, 2, 3 and the last 397, 398, 399.
  for (int i = 0; i < 400; i++) {
    const int x = i * i % 977;
    points += (i ? ", [" : "[") + std::to_string(x) + ", " + std::to_string(i) + ", " +
              std::to_string(i * 37 % 101) + "]";
    if (i < 3) continue;
    faces += (i > 3 ? ", " : "") + std::string("{\"id\": ") + std::to_string(i) +
             ", \"feature\": 5, \"corners\": [" + std::to_string(i - 2) + ", " +
             std::to_string(i - 1) + ", " + std::to_string(i) + "]}";
  }
  model("big.prt", "{\"points\": [" + points +
                       "], \"features\": [{\"id\": 5, \"type\": 917}], \"faces\": [" + faces +
                       "]}");
  // The third argument goes in front of the command in the shell. The limit holds for each file,
  // not for their sum, so big.ol exceeds it while the small files of lid.prt still fit. By default
  // the system ends a process that exceeds it with the signal SIGXFSZ; the message is only
  // possible if the program survives that.
  EXPECT_EQ(run("-p" + at + "out " + model("big.prt") + " " + model("lid.prt"), "", "ulimit -f 2;"),
            1);
  EXPECT_THAT(errors_, HasSubstr("big.ol]: File too large\n"));
  EXPECT_THAT(written("out"),
              testing::ElementsAre(testing::Key("lid.kss"), testing::Key("lid.ol")));
  const std::string request = "$RUN$ big prt master_rep - " + at + "models " + at + "out\n";
  // The same failure once more with a parent process: now the reason must arrive in the reply on
  // standard output, with the text of the system's error.
  EXPECT_EQ(run("-EW CAD -CP", "$SERVER$ hqn 1000\n" + request, "ulimit -f 2;"), 1);
  EXPECT_THAT(output_, testing::ContainsRegex("\\$ERROR\\$ .*big.ol\\]: File too large\n"));
}

// The parent process must be told the reason, whichever file couldn't be written.
TEST_F(Run, AWorkerSaysWhyItCouldNotWrite) {
  const std::string& at = folder_.path;
  // The request is left open at the output directory, so that both runs below can append a
  // different ending and the line break that completes it.
  const std::string request =
      "$SERVER$ hqn 1000\n$RUN$ lid prt master_rep - " + at + "models " + at;
  EXPECT_EQ(run("-EW CAD -CP", request + "models/lid.prt/out\n"), 1);
  EXPECT_THAT(output_, testing::ContainsRegex("\\$ERROR\\$ .*lid.prt/out\\]: Not a directory\n"));
  // A directory that has the name of the structure file lets the output directory itself be
  // usable, but opening that one file for writing fails.
  fs::create_directories(at + "out/lid.kss");
  EXPECT_EQ(run("-EW CAD -CP", request + "out\n"), 1);
  EXPECT_THAT(output_, testing::ContainsRegex("\\$ERROR\\$ .*out/lid.kss\\]: Is a directory\n"));
}

// The host loads the broken part only when the other one is converted. The texture that is missing
// there isn't the reason.
TEST_F(Run, AWorkerSaysWhichPartFailed) {
  model("cut.prt", "{");
  model("crate.prt", R"({"solids": [{"id": 10, "box": [4, 4, 4], "appearance": {
    "texture": {"file": "none.bmp", "repeat": [4, 4]}}}]})");
  model("pair.asm", R"({"components": [{"id": 40, "model": "crate.prt", "loaded": false},
                                       {"id": 41, "model": "cut.prt", "loaded": false}]})");
  const std::string& at = folder_.path;
  // Both parts have a defect, and crate.prt comes first in the assembly. The reply must
  // nevertheless name CUT.PRT, because a missing texture alone doesn't make a conversion fail.
  EXPECT_EQ(run("-EW CAD -CP -Dradapter/useTexture 1",
                "$SERVER$ hqn 1000\n$RUN$ pair asm master_rep - " + at + "models " + at + "out\n"),
            1);
  EXPECT_THAT(output_, HasSubstr("$ERROR$ Component CUT.PRT is missing: Failure to retrieve"));
}

TEST_F(Run, ProgramsGetStructureFilesAlone) {
  // With outputAssembly 0 the external program is skipped with a message. The run returns 0 and
  // the shape file is still written.
  EXPECT_EQ(run("-p" + folder_.path +
                "out -Dradapter/outputAssembly 0 "
                "-Dradapter/externalProcessPost /bin/false " +
                model("lid.prt")),
            0);
  EXPECT_THAT(errors_, HasSubstr("External process \"/bin/false\" will not be executed"));
  EXPECT_THAT(files("out"), testing::Contains("lid.ol"));
}

TEST_F(Run, TheRecipeForLevelsOfDetailWritesThem) {
  EXPECT_EQ(run("-Dradapter/outputAsciiOL 1 -rlevels.rcp -p" + folder_.path +
                "out " INSTALLATION "/../examples/bolt.prt"),
            0)
      << errors_;
  // This must be a copy: the map is a temporary that is gone after this statement, and a reference
  // into it would dangle. If bolt.ol is missing, the operator yields an empty string, and the
  // checks below fail instead of an exception being thrown.
  const std::string shape = written("out")["bolt.ol"];
  EXPECT_THAT(shape, HasSubstr("switchIn { 0 }\n"));
  // The bolt is drawn as a box at a distance from which it covers only a few pixels.
  EXPECT_THAT(shape, HasSubstr("switchOut { 3.49375 }\n"));
  // The second level has to begin exactly where the first one ends. A gap between the two
  // distances would make the bolt vanish, an overlap would draw it twice.
  EXPECT_THAT(shape, HasSubstr("switchIn { 3.49375 }\n"));
}

TEST_F(Run, OptionsForOtherViewersBringTheirRecipes) {
  const std::string& at = folder_.path;
  // Each option gets its own directory, so that the file found there can only come from that run.
  EXPECT_EQ(run("-mockup -p" + at + "scene " + model("lid.prt")), 0) << errors_;
  EXPECT_THAT(files("scene"), testing::Contains("lid.vdi"));
  EXPECT_EQ(run("-qavconnect -p" + at + "listing " + model("lid.prt")), 0) << errors_;
  EXPECT_THAT(files("listing"), testing::Contains("_ps"));
}

// The example contains a brass wheel of 32710 cubic millimetres, screws of one family table, and a
// jig on a hidden layer.
TEST_F(Run, TheRecipeForDetailsWritesWhatModelsSay) {
  EXPECT_EQ(run("-Dradapter/outputAsciiED 1 -Dradapter/outputAsciiOL 1 -rdetails.rcp -p" +
                folder_.path + "out " INSTALLATION "/../examples/pulley/pulley.asm"),
            0)
      << errors_;
  const auto files = written("out");
  EXPECT_EQ(files.size(), 8u);
  const std::string structure = files.at("pulley.kss");
  // The mass fits the wheel's volume: 32.71 cubic centimetres of brass at 8.5 grams each are 278.0
  // grams, or 0.2780 kg. Digits after that aren't compared.
  for (const char* text :
       {"name=\"LOAD\" value=\"250.000000\"", "name=\"LENGTH\" value=\"30.000000\"",
        "name=\"TORQUE\" value=\"4.500000\"", "name=\"JIG\" hide_self=\"true\" hide_child=\"true\"",
        "name=\"ZEM_MP_MASS  (kg)\" value=\"0.2780"}) {
    EXPECT_THAT(structure, HasSubstr(text));
  }
  EXPECT_THAT(files.at("pulley.ol"), HasSubstr("BRASS"));
}

TEST_F(Run, AHostWithADecimalCommaGetsTheSameFiles) {
  const std::string& at = folder_.path;
  const std::string job = "-Dradapter/outputAsciiED 1 -Dradapter/outputAsciiOL 1 -rdetails.rcp -p";
  // The leading space ends the -p option that comes before it in the command. The name hides the
  // function model(), which isn't needed here because the example lies in the installation.
  const std::string model = " " INSTALLATION "/../examples/pulley/pulley.asm";
  EXPECT_EQ(run(job + at + "expected" + model), 0) << errors_;
  const std::string locale = writeCommaLocale(folder_);
  // The reference was written before, without this locale. A number that passes through a function
  // depending on the locale would get a comma, as in 4,500000, or lose its decimals when read, and
  // the files would differ.
  EXPECT_EQ(run(job + at + "out" + model, "", locale), 0) << errors_;
  EXPECT_TRUE(written("out") == written("expected"));
}

// This must also work if the environment or the recipe selects the character set of a single
// language.
TEST_F(Run, NamesMayHaveLettersOfAllLanguages) {
  // No character set of a single language can hold these names together: ISO 8859-1 has no
  // Cyrillic letters, and Windows-1251 has neither ö nor ü nor ß. A conversion through either
  // would lose something.
  HostRun::model("größe.prt", R"({"parameters": {"ЦВЕТ": "grün"},
      "features": [{"id": 5, "type": 917}],
      "solids": [{"id": 10, "feature": 5, "box": [40, 30, 10]}]})");
  HostRun::model("жук.asm", R"({"components": [{"id": 40, "model": "größe.prt"}]})");
  const std::string job = "-Dradapter/outputAsciiED 1 -rdetails.rcp ";
  const auto convert = [&](const std::string& options, const std::string& environment) {
    // The space in at("out ") separates the directory from the model. All calls write to the same
    // directory, so the return value matters here: files of an earlier call are still there if a
    // run fails.
    EXPECT_EQ(run(job + options + " -p" + at("out ") + model("жук.asm"), "", environment), 0)
        << errors_;
    return written("out");
  };
  const auto expected = convert("", "");
  // In the name of the file, each Cyrillic letter becomes an at sign and its code point in four
  // hexadecimal digits: ж is 0436, у is 0443 and к is 043A. Inside the file the names keep their
  // letters, as the loop below checks.
  const std::string structure = expected.at("@0436@0443@043A.kss");
  for (const char* text : {"\"жук.asm\"", "\"größe.prt\"", R"(name="ЦВЕТ" value="grün")"}) {
    EXPECT_THAT(structure, HasSubstr(text));
  }
  // An empty LC_ALL or LC_CTYPE counts as unset, which lets LANG decide; otherwise a value
  // inherited from the tester's environment would win. The third row leaves the locale alone and
  // changes just the recipe's setting.
  const struct {
    const char *options, *environment;
  } cases[] = {
      {"", "LC_ALL= LC_CTYPE= LANG=C.UTF-8 KSTEL_UTF8_ENCODING=FALSE"},
      {"", "LC_ALL= LC_CTYPE= LANG=de_DE KSTEL_UTF8_ENCODING=FALSE"},
      {"-Dradapter/charSet ISO-8859-1", "KSTEL_UTF8_ENCODING=FALSE"},
      {"-Dradapter/charSet WIN-CP1251", "LC_ALL= LC_CTYPE= LANG=ru_RU KSTEL_UTF8_ENCODING=FALSE"},
  };
  for (const auto& c : cases) {
    SCOPED_TRACE(std::string(c.options) + c.environment);
    EXPECT_TRUE(convert(c.options, c.environment) == expected);
  }
}

// Without standard streams, messages must not get into the written files.
TEST_F(Run, AHostWithoutStandardStreamsGetsTheSameFiles) {
  const std::string& at = folder_.path;
  const std::string models = " " + model("torn.asm") + " " + model("frame.asm");
  EXPECT_EQ(run("-p" + at + "expected" + models), 1);
  // The shell closes descriptors 0 to 2 and then becomes the program. New files get the lowest
  // free descriptors, so an output file could become number 1 or 2 and receive messages. The
  // second sh merely fills $0, and env is needed because exec would take a variable assignment for
  // the name of a program. torn.asm comes first to provoke error messages.
  EXPECT_EQ(run("-p" + at + "out" + models, "", R"(sh -c 'exec "$@" <&- >&- 2>&-' sh env)"), 1);
  EXPECT_TRUE(written("out") == written("expected"));
}

// Only the user's own recipe may set the output path, not a recipe that came with the model.
TEST_F(Run, ARecipeBesideAModelCantMoveTheOutput) {
  const std::string text = "file=*-rcp\nver=*\nadapter/outPath=" + folder_.path + "elsewhere\n";
  model("own.rcp", text);
  // No -p is given in this test, because the output path has to come from the recipe.
  EXPECT_EQ(run("-r" + model("own.rcp") + " " + model("lid.prt")), 0) << errors_;
  EXPECT_THAT(written("elsewhere"), testing::Contains(testing::Key("lid.kss")));
  // The second half expects this directory to be empty, so the files of the first half have to go.
  fs::remove_all(folder_.path + "elsewhere");

  // The same text under this name is found beside the model without any option that mentions it.
  // The run must still succeed and merely ignore the path.
  model("kstel_overlay_recipe.rcp", text);
  EXPECT_EQ(run(model("lid.prt")), 0) << errors_;
  EXPECT_THAT(errors_, HasSubstr("Ignoring \"outPath\""));
  EXPECT_TRUE(written("elsewhere").empty());
}

TEST_F(Run, AWorkerAnswersEachRequestOfItsParent) {
  const std::string& at = folder_.path;
  // The first and third request are the same except for the directory, with a failure between
  // them. The last one has no line break at its end, which makes it unfinished.
  EXPECT_EQ(run("-EW CAD -DA me -CP -Dradapter/timeoutShort 30 -Dradapter/timeoutLong 300",
                "$SERVER$ hqn 1000\n"
                "$RUN$ frame asm master_rep - " +
                    at + "models " + at +
                    "one\n"
                    "$RUN$ missing prt master_rep - " +
                    at + "models " + at +
                    "one\n"
                    "$RUN$ frame asm master_rep - " +
                    at + "models " + at +
                    "two\n"
                    "$RUN$ lid prt master_rep - " +
                    at + "models " + at + "cut"),
            1)
      << errors_;
  EXPECT_THAT(output_, testing::StartsWith("WORKER2 me CAD$MSG$ file.encoding=UTF-8\n"));
  const size_t first = output_.find("$DONE$ " + at + "one/frame.kss\n");
  const size_t failed = output_.find("$ERROR$ ");
  const size_t second = output_.find("$DONE$ " + at + "two/frame.kss\n");
  // A text that isn't found has the position npos, the largest value, so these two comparisons
  // also fail if the first reply or the error is missing. They would pass without the second
  // reply, which is why that one needs the check of its own.
  EXPECT_LT(first, failed) << output_;
  EXPECT_LT(failed, second) << output_;
  EXPECT_NE(second, std::string::npos) << output_;
  // The text before the first reply belongs to the first request. The 300 is the value given as
  // timeoutLong, and not the 30 of timeoutShort.
  EXPECT_THAT(output_.substr(0, first), HasSubstr("$TIME$ 300 Loading frame.asm\n"));
  EXPECT_TRUE(written("one") == written("two"));
  EXPECT_TRUE(written("cut").empty()) << "the parent never finished that request";
}

// Instances of a family table are converted through job files. By default the output has the name
// of the family's file.
TEST_F(Run, AMemberThatReplacesAnotherTellsHowToKeepBoth) {
  const std::string& at = folder_.path;
  model("bolt.prt", R"({"instances": {"M4": {"solids": [{"id": 10, "box": [4, 4, 4]}]},
                                      "M6": {"solids": [{"id": 10, "box": [6, 6, 6]}]}}})");
  const auto convert = [&](const std::string& member, const std::string& options) {
    // The job file lies beside bolt.prt because its input names no directory. Each call overwrites
    // it.
    const std::string job =
        folder_.write("models/member.paj", "<publish><input filename=\"bolt.prt\" partname=\"" +
                                               member + "\" /></publish>");
    EXPECT_EQ(run(options + " -p" + at + "out -j " + job), 0) << errors_;
  };
  convert("M4", "");
  convert("M6", "");
  // M4 and M6 both become bolt in the same directory, so the second call replaces the files of the
  // first. The message names the member whose files were replaced.
  EXPECT_THAT(errors_, HasSubstr("of another model: m4.prt. Members of a family get files of their "
                                 "own with edNameAddPartName=1"));
  convert("M4", "-Dradapter/edNameAddPartName 1");
  EXPECT_THAT(errors_, testing::Not(HasSubstr("replaces")));
}

// Each kind of job must get its own reply and the same result as when it runs alone, whichever jobs
// ran before it.
TEST_F(Run, AWorkersDay) {
  const std::string& at = folder_.path;
  model("later.asm", R"({"components": [{"id": 40, "model": "wedge.prt", "loaded": false},
                                        {"id": 42, "model": "lid.prt", "loaded": false}]})");
  const auto jobFile = [&](const std::string& name, const std::string& input,
                           const std::string& output) {
    return folder_.write(name,
                         "<publish><input " + input + " /><output " + output + " /></publish>\n");
  };
  // This job brings its own recipe and output directory. Neither may affect the jobs after it,
  // which the comparison of "one" and "two" would reveal.
  const std::string plain =
      jobFile("jobs.d/plain.paj", "path=\"" + at + "models\" filename=\"frame.asm\"",
              "path=\"" + at + "plain\" rcpname=\"levels.rcp\"");
  const std::string secret =
      jobFile("jobs.d/secret.paj", "filename=\"a.asm\" workspace=\"wsname:x:hdws::passwd:s3cret\"",
              "path=\"" + at + "secret\"");
  // The file name has no closing quote, so the attribute runs to the end of the file. The reply
  // has to give the reason and the line.
  const std::string cut = folder_.write("jobs.d/cut.paj", "<publish><input filename=\"lid.prt />");
  folder_.write("pack/job.paj", "<publish><input filename=\"lid.prt\" /></publish>");
  folder_.write("pack/lid.prt", folder_.read("models/lid.prt"));
  // The archive gets a directory of its own, because the worker unpacks it there and puts
  // output.zip beside it. The other job files would disturb the exact list that is checked below.
  const std::string archive = at + "jobs.d/sent/job.zip";
  fs::create_directories(at + "jobs.d/sent");
  ASSERT_EQ(dfuZipCreate((at + "pack").c_str(), archive.c_str()), 0);

  const std::string run1 = "$RUN$ later asm master_rep - " + at + "models " + at;
  EXPECT_EQ(run("-EW CAD -CP -vl" + at + "log -vmdvcon 7fffffff",
                "$SERVER$ hqn 1000\n" + run1 + "one\n$JOB$ " + plain + "\n$JOB$ " + secret +
                    "\n$JOB$ " + archive + "\n$JOB$ " + cut + "\n$JOB$ " + at +
                    "none.paj\n$RUN$ missing prt\n" + run1 + "two\n$EXIT$\n"),
            1);
  std::string answers;
  std::istringstream lines(output_);
  for (std::string line; std::getline(lines, line);) {
    if (line.find("$DONE$") != 0 && line.find("$ERROR$") != 0) continue;
    // The folder's path is removed wherever it occurs, since a reply can contain it more than
    // once, as the one for cut.paj does. Without it the expected text is the same wherever the
    // test runs.
    for (size_t path; (path = line.find(at)) != std::string::npos;) line.erase(path, at.size());
    answers += line + "\n";
  }
  EXPECT_EQ(
      answers,
      "$DONE$ one/later.kss\n"
      "$DONE$ plain/frame.kss\n"
      "$ERROR$ No method of accessing Halden dataset - cannot convert [a.asm]. Probably file "
      "sync is not enabled on worker side.\n"
      "$DONE$ jobs.d/sent/output.zip\n"
      "$ERROR$ Failed to process job file [jobs.d/cut.paj]: Unexpected end of an attribute in file "
      "jobs.d/cut.paj on line 1\n"
      "$ERROR$ Failed to process job file [none.paj]: No such file or directory\n"
      "$ERROR$ Failed to find source file [missing.prt]\n"
      "$DONE$ two/later.kss\n");
  EXPECT_THAT(written("one"), testing::SizeIs(3));
  EXPECT_TRUE(written("one") == written("two"));
  EXPECT_THAT(written("jobs.d/sent"),
              testing::UnorderedElementsAre(testing::Key("job.zip"), testing::Key("output.zip"),
                                            testing::Key("job.paj"), testing::Key("lid.prt")));
  // Success is 1 here, whereas dfuZipCreate above reports it with 0.
  ASSERT_EQ(
      dfuUnzip((at + "jobs.d/sent/output.zip").c_str(), (at + "sent").c_str(), nullptr, nullptr),
      1);
  EXPECT_THAT(written("sent"),
              testing::UnorderedElementsAre(testing::Key("lid.kss"), testing::Key("lid.ol")));
  // The job file itself is among the texts: the test wrote the password into it, so it passes only
  // if the worker has removed it from there as well as kept it out of all messages.
  for (const std::string& text :
       {errors_, output_, folder_.read("log"), folder_.read("jobs.d/secret.paj")}) {
    EXPECT_THAT(text, testing::Not(HasSubstr("s3cret")));
  }
}

TEST_F(Run, SeveralFilesBecomeOneProduct) {
  const std::string& at = folder_.path;
  const std::string options = "-Dradapter/outputAsciiED 1 -p" + at + "out -oall ";
  EXPECT_EQ(run(options + model("wedge.prt") + " " + model("frame.asm")), 0) << errors_;
  const auto files = written("out");
  EXPECT_THAT(files, testing::UnorderedElementsAre(testing::Key("all.kss"), testing::Key("all.ol"),
                                                   testing::Key("all_2.ol")));
  EXPECT_THAT(files.at("all.kss"), HasSubstr("name=\"frame\""));
  // The product needs all its models. One missing file fails it as a whole, and neither a partial
  // product nor an empty one may take the place of the files from the first run.
  EXPECT_EQ(run(options + model("wedge.prt") + " " + model("missing.prt")), 1);
  EXPECT_TRUE(written("out") == files) << "the earlier one stays";
}

// The converter changes the spelling of file names, and the product must refer to its models by the
// new names.
TEST_F(Run, AProductHasItsModelsHoweverTheyAreSpelt) {
  model("Plate.prt", folder_.read("models/lid.prt"));
  model("ver.prt.2", folder_.read("models/lid.prt"));
  model("ver.prt.3", folder_.read("models/lid.prt"));
  model("Block.prt", R"({"instances": {"LONG": {"solids": [{"id": 10, "box": [80, 30, 10]}]}}})");
  // The string starts with the output directory, so that the runs below can put "-p" and a
  // different parent directory in front. Of ver.prt, version 2 is requested although version 3
  // exists, and Block.prt is requested as its instance LONG.
  const std::string jobs = "out -oall -Dradapter/outputAsciiED 1 " + model("Plate.prt") + " " +
                           model("ver.prt.2") + " " + model("Block.prt:Part:LONG");
  EXPECT_EQ(run("-p" + at(jobs)), 0) << errors_;
  EXPECT_THAT(folder_.read("out/all.kss"), testing::Not(HasSubstr("component_proxy")));

  EXPECT_EQ(run("-Dradapter/outputLink 1 -p" + at("linked/" + jobs)), 0) << errors_;
  const std::string product = folder_.read("linked/out/all.kss");
  // Expected are lower case for Plate, no version for ver, and the name of the family's file for
  // the instance of Block. The reference in the product and the file on disk must agree on each.
  for (const char* name : {"plate.kss", "ver.kss", "block.kss"}) {
    EXPECT_THAT(product, HasSubstr("file_name=\"" + std::string(name) + "\""));
    EXPECT_THAT(files("linked/out"), testing::Contains(name));
  }
}

TEST_F(Run, WhatIsSaidOfOneOccurrenceHoldsForNoOther) {
  HostRun::model("top.asm", R"({
      "components": [{"id": 1, "model": "frame.asm"}, {"id": 2, "model": "frame.asm"}],
      "overrides": [{"on": "2/40 face 10", "colour": [1, 0, 0]}]})");
  // The nesting of the identifiers is the path to an occurrence: 1/40 and 2/40 are the same
  // component of frame.asm, reached through different parents, and get different serial numbers.
  HostRun::model("serials.xml", R"(<kss_properties><comp>
      <comp id="1"><comp id="40"><propertygroup name="Order"><property name="Serial" value="A1"/>
      </propertygroup></comp></comp>
      <comp id="2"><comp id="40"><propertygroup name="Order"><property name="Serial" value="B2"/>
      </propertygroup></comp></comp></comp></kss_properties>)");
  EXPECT_EQ(run("-Dradapter/outputAsciiED 1 -Dradapter/outputAsciiOL 1 -attrxml " +
                model("serials.xml") + " -p" + at("out ") + model("top.asm")),
            0)
      << errors_;
  const std::string structure = folder_.read("out/top.kss");
  EXPECT_THAT(structure, testing::AllOf(HasSubstr("\"A1\""), HasSubstr("\"B2\"")));
  int painted = 0;
  for (const std::string& name : files("out")) {
    const std::string red = "Dff0000";  // part of the appearance's name
    // The comparison counts as 0 or 1, so the sum is the number of shape files with the red
    // appearance. Were the colour applied to a shape that both occurrences share, no file would be
    // left to show the other one unpainted.
    painted += name.ends_with(".ol") && folder_.read("out/" + name).find(red) != std::string::npos;
  }
  EXPECT_EQ(painted, 1) << "only the second occurrence has the colour";
}

TEST_F(Run, ShapesNameTheFacesThatAStateColours) {
  HostRun::model("top.asm", R"({
      "components": [{"id": 1, "model": "lid.prt"}],
      "looks": [{"id": 2, "name": "RED", "overrides": [{"on": "1 face 10", "colour": [1, 0, 0]}]}],
      "combined": [{"id": 3, "name": "SHOP", "look": "RED"}]})");
  EXPECT_EQ(run("-Dradapter/outputAuthorState 1 -Dradapter/outputAsciiOL 1 -p" + at("out ") +
                model("top.asm")),
            0)
      << errors_;
  // Face 10 appears as A10 in both files. The state can only colour the face if the shape carries
  // the same name for it.
  EXPECT_THAT(folder_.read("out/top.ksa"), HasSubstr("A10"));
  EXPECT_THAT(folder_.read("out/top.ol"), HasSubstr("\"A10\""));
}

// The process may open so few files that it would soon fail if jobs didn't close theirs.
TEST_F(Run, AWorkerStaysAsFreshAsAtFirst) {
  const std::string& at = folder_.path;
  EXPECT_EQ(run("-p" + at + "alone " + model("frame.asm") + " " + model("lid.prt")), 0) << errors_;
  const std::string place = " master_rep - " + at + "models " + at;
  const std::string good[] = {"frame asm" + place + "out", "lid prt" + place + "out"};
  const std::string bad[] = {"missing prt" + place + "out", "torn asm" + place + "out",
                             "frame asm" + place + "models/lid.prt/out"};
  std::string requests = "$SERVER$ hqn 1000\n", expected;
  // Every tenth request fails, and i / 10 % 3 takes turns among the causes: 10 is torn.asm, 20 the
  // impossible directory, 30 the missing part. Of the others, odd numbers convert lid.prt and even
  // ones frame.asm. That makes 270 letters D and 30 letters E.
  for (int i = 1; i <= 300; i++) {
    const bool fails = i % 10 == 0;
    requests += "$RUN$ " + (fails ? bad[i / 10 % 3] : good[i % 2]) + "\n";
    expected += fails ? 'E' : 'D';
  }
  // With 20 descriptors, even one that is left open by each job would exhaust the limit long
  // before the 300th request.
  EXPECT_EQ(run("-EW CAD -CP", requests, "ulimit -n 20;"), 1);
  std::string answers;
  // The replies are reduced to one letter each, in their order. A lost, doubled or swapped reply
  // thus shows up as a difference between two short strings.
  for (size_t i = 0; (i = output_.find('$', i)) != std::string::npos; i++) {
    if (output_.compare(i, 8, "$ERROR$ ") == 0) answers += 'E';
    if (output_.compare(i, 7, "$DONE$ ") == 0) answers += 'D';
  }
  EXPECT_EQ(answers, expected) << errors_;
  EXPECT_TRUE(written("out") == written("alone"));
}

TEST_F(Run, AWorkerLivesWhenNobodyReadsItsMessages) {
  const std::string& at = folder_.path;
  const std::string request = "$RUN$ lid prt master_rep - " + at + "models " + at + "out\n";
  folder_.write("jobs", "-EW CAD -CP");
  folder_.write("input", "$SERVER$ hqn 1000\n" + request);
  // The order of redirections matters: standard error goes to the pipe first, and only then
  // standard output to the file. The reader, true, ends at once, and the pause gives it time to do
  // so, so that writing a message meets a broken pipe. The status is that of true, which is why
  // the reply in the file is the real test.
  const std::string command = "cd " + at +
                              " && { sleep 0.2; KSTEL_HOME=" INSTALLATION
                              " KSTELTARNBATCHFILE=jobs " HOST " " PLUGIN
                              " <input 2>&1 >output; } | true";
  ASSERT_EQ(system(command.c_str()), 0);
  EXPECT_THAT(folder_.read("output"), HasSubstr("$DONE$ " + at + "out/lid.kss\n"));
}

// No request is sent here, and a worker that finds nothing more to read must end with 0 rather
// than report a failure.
TEST_F(Run, AWorkerEndsWithItsParent) { EXPECT_EQ(run("-EW CAD -CP"), 0) << errors_; }

TEST_F(Run, ModelsThatTheHostKeepsAreErasedByItsMacros) {
  host(R"({"answers": {"ZemMdlEraseAll": -1}})");
  const std::string jobs = model("wedge.prt") + " " + model("frame.asm") + " " + model("lid.prt");
  EXPECT_EQ(run("-p" + folder_.path + "out " + jobs), 0) << errors_;
  EXPECT_THAT(errors_, HasSubstr("Error:56321: Failed to erase"));
  EXPECT_THAT(written("out"), testing::Contains(testing::Key("lid.kss")));
}

// The host returns any model in session that has the requested name.
TEST_F(Run, AModelThatStaysInSessionIsNotTakenForAnother) {
  const std::string& at = folder_.path;
  std::string other = folder_.read("models/wedge.prt");
  // Changing one number gives a model with the same name but another shape. If the file had no 40,
  // find() would return npos and replace() would throw.
  other.replace(other.find("40"), 2, "77");
  model("other/wedge.prt", other);
  model("other/box.asm", R"({"components": [{"id": 40, "model": "wedge.prt"}]})");
  const std::string first = "-p" + at + "out " + model("wedge.prt") + " ";
  EXPECT_EQ(run(first), 0) << errors_;
  const std::string shape = written("out")["wedge.ol"];

  // With both ways of erasing blocked, the first wedge.prt stays in session. The next two jobs,
  // one that converts the other wedge.prt directly and one that uses it as a component, must fail
  // rather than get the wrong shape.
  host(R"({"answers": {"ZemMdlEraseAll": -1, "ZemMacroLoad": -1}})");
  EXPECT_EQ(run(first + model("other/wedge.prt") + " " + model("other/box.asm")), 1);
  EXPECT_THAT(errors_, HasSubstr("The host refused a macro (-1)"));
  EXPECT_THAT(errors_, HasSubstr("The host still holds another WEDGE.PRT"));
  EXPECT_THAT(errors_, HasSubstr("The host still holds another model WEDGE.PRT"));
  EXPECT_THAT(written("out"),
              testing::ElementsAre(testing::Key("wedge.kss"), testing::Pair("wedge.ol", shape)));

  model("other/order.xml", R"(<request><reqinfo/><model><reqaction name="KSTEL"/>
      <src><location name="wedge.prt"/></src></model></request>)");
  // The third way to reach the model is a request file, whose location is relative to its own
  // directory.
  EXPECT_EQ(run(first + at + "models/other/order.xml"), 1);
  EXPECT_THAT(errors_, HasSubstr("The host still holds another wedge.prt"));
  EXPECT_EQ(written("out")["wedge.ol"], shape);

  // The same must hold if the host can't list its models.
  host(R"({"answers": {"ZemMdlEraseAll": -1, "ZemSessionMdlList": -1}})");
  EXPECT_EQ(run(first + model("other/wedge.prt")), 1);
  EXPECT_THAT(errors_, HasSubstr("The host still holds another WEDGE.PRT"));
  EXPECT_EQ(written("out")["wedge.ol"], shape);

  host(R"({"answers": {"ZemMdlEraseAll": -1}})");
  // Here the macro isn't refused, so the first model can be removed and the other one is really
  // converted. The changed shape below proves it.
  EXPECT_EQ(run(first + model("other/wedge.prt")), 0) << errors_;
  EXPECT_NE(written("out")["wedge.ol"], shape);
}

TEST_F(Run, ARunThatIsCutShortCountsWhatNeverRan) {
  // The missing model must come first: its error is the one in the abort list, and the two good
  // models behind it are the jobs that the message counts.
  const std::string jobs = model("missing.prt") + " " + model("lid.prt") + " " + model("wedge.prt");
  const std::string abort = "-Dradapter/batchAbortErrorList 11095 -p" + folder_.path + "out ";
  EXPECT_EQ(run(abort + jobs), 1);
  EXPECT_THAT(errors_, HasSubstr("The run was cut short: 2 jobs never ran"));
}

TEST_F(Run, AWorkerSurvivesARequestForARepository) {
  const std::string& at = folder_.path;
  const std::string place = " prt master_rep - " + at + "models " + at;
  // The return value isn't checked, as two of the three requests are meant to fail. What counts is
  // that the last one, an ordinary request, is still answered.
  run("-EW CAD -CP", "$SERVER$ hqn 1000\n$RUN$ lid" + place + "out:RepDB:db\n$RUN$ lid" + place +
                         "out:RepDB:db:RepPrj:p\n$RUN$ lid" + place + "out\n");
  const size_t failed = output_.find("$ERROR$ ");
  const size_t done = output_.find("$DONE$ " + at + "out/lid.kss\n");
  EXPECT_NE(done, std::string::npos) << output_ << errors_;
  // The search for the second error starts behind the first one. If there were no error at all,
  // npos + 1 wraps to 0, the search finds nothing again and the comparison fails as intended.
  EXPECT_LT(output_.find("$ERROR$ ", failed + 1), done) << output_;
}

TEST_F(Run, NamesAreTakenAsLinuxHasThem) {
  const std::string& at = folder_.path;
  const std::string wedge = folder_.read("models/wedge.prt");
  for (const char* name : {"bolt.prt.3", "rev:2/x:1.prt", "sub/Deck.prt"}) model(name, wedge);
  const struct {
    const char* name;
    const char* model;
    const char* output;
  } cases[] = {
      {"a version", "bolt.prt.3", "bolt.kss"},
      {"a model that has versions only", "bolt.prt", "bolt.kss"},
      {"colons", "rev:2/x:1.prt", "x_1.kss"},
      {"doubled slashes and capitals", "/sub//Deck.prt", "deck.kss"},
  };
  for (const auto& c : cases) {
    SCOPED_TRACE(c.name);
    EXPECT_EQ(run("-p" + at + "out//below " + model(c.model)), 0) << errors_;
    EXPECT_THAT(written("out/below"), testing::Contains(testing::Key(c.output)));
    // Two rows expect the same bolt.kss, so the files of one must not be there for the next.
    fs::remove_all(at + "out");
  }

  const std::string place = " prt master_rep - " + at + "models " + at + "out\n";
  // The string place starts with the type, so the second request has the name "bolt.prt.3" and the
  // type "prt". Both spellings must lead to bolt.kss, hence the search for a second reply behind
  // the first.
  EXPECT_EQ(
      run("-EW CAD -CP", "$SERVER$ hqn 1000\n$RUN$ bolt" + place + "$RUN$ bolt.prt.3" + place), 0)
      << errors_;
  const size_t first = output_.find("$DONE$ " + at + "out/bolt.kss\n");
  EXPECT_NE(output_.find("$DONE$ " + at + "out/bolt.kss\n", first + 1), std::string::npos)
      << output_;
}

TEST_F(Run, NamesThatDifferInCapitalsAreDifferentModels) {
  const std::string& at = folder_.path;
  std::string large = folder_.read("models/lid.prt");
  large.replace(large.find("40"), 2, "77");
  EXPECT_EQ(run("-p" + at + "alone " + model("lid.prt")), 0) << errors_;
  const std::string small = written("alone")["lid.ol"];

  model("LID.prt", large);
  model("both.asm", R"({"components": [{"id": 1, "model": "LID.prt"},
                                       {"id": 2, "model": "lid.prt"}]})");
  const std::string jobs = model("LID.prt") + " " + model("lid.prt") + " " + model("both.asm");
  EXPECT_EQ(run("-p" + at + "out " + jobs), 0) << errors_;
  auto files = written("out");
  EXPECT_TRUE(files["lid.ol"] == small);
  // A missing file would give an empty string, which also differs from the small shape. Only the
  // second condition proves that LID.ol was written.
  EXPECT_TRUE(files["LID.ol"] != small && !files["LID.ol"].empty());
  // The shapes of the assembly are numbered in the order of its components, so the first must be
  // that of LID.prt and the second that of lid.prt.
  EXPECT_TRUE(files["both.ol"] == files["LID.ol"]);
  EXPECT_TRUE(files["both_2.ol"] == small);
}

TEST_F(Run, ARepresentationMayChangeOneOfSeveralOccurrences) {
  HostRun::model("top.asm", R"({
      "components": [{"id": 1, "model": "frame.asm"}, {"id": 2, "model": "frame.asm"}],
      "representations": [{"id": 85, "name": "BARE", "rules": {"1/41": "exclude"}}]})");
  EXPECT_EQ(run("-Dradapter/formName BARE -p" + at("out ") + model("top.asm")), 0) << errors_;
  EXPECT_THAT(errors_ + output_, testing::Not(HasSubstr("Warning")));
}

TEST_F(Run, ModelsMayHaveCapitalsInTheirExtensions) {
  model("pin.Prt", folder_.read("models/lid.prt"));
  model("Sub.ASM", R"({"components": [{"id": 1, "model": "pin.Prt"},
                                      {"id": 2, "model": "pin.Prt"}]})");
  // There is no file sub.asm, so the third component has to find Sub.ASM in spite of its spelling.
  // All three then lead to the same pin, and one structure file and one shape are enough.
  model("top.asm", R"({"components": [{"id": 1, "model": "Sub.ASM"}, {"id": 2, "model": "Sub.ASM"},
                                      {"id": 3, "model": "sub.asm"}]})");
  EXPECT_EQ(run("-p" + folder_.path + "out " + model("top.asm")), 0) << errors_;
  EXPECT_EQ(written("out").size(), 2u);

  // Now a different shape exists whose name differs from pin.Prt in capitals alone. The two must
  // stay apart, which gives the assembly a second shape file.
  model("PIN.prt", folder_.read("models/wedge.prt"));
  model("both.asm", R"({"components": [{"id": 1, "model": "Sub.ASM"}, {"id": 2, "model": "pin.Prt"},
                                       {"id": 3, "model": "PIN.prt"}]})");
  EXPECT_EQ(run("-p" + folder_.path + "both " + model("both.asm")), 0) << errors_;
  EXPECT_THAT(files("both"), testing::ElementsAre("both.kss", "both.ol", "both_2.ol"));
}

// Searches find models by this attribute, whichever way the product was written.
TEST_F(Run, AModelHasOneNameInAllFiles) {
  model("web.prt", R"({"solids": [{"id": 10, "box": [40, 30, 10]}],
      "instances": {"SHORT": {"solids": [{"id": 10, "box": [9, 30, 10]}]}}})");
  model("top.asm", R"({"components": [{"id": 1, "model": "lid.prt"}, {"id": 2, "model": "web.prt"},
                                      {"id": 3, "model": "web.prt", "instance": "SHORT"}]})");
  for (const std::string setting :
       {"conversionMode 0", "conversionMode 1", "conversionMode 2", "outputLink 1"}) {
    // The settings write different sets of files. Names in files left by the previous setting
    // would be counted again.
    fs::remove_all(at("out"));
    EXPECT_EQ(run("-Dradapter/outputAsciiED 1 -Dradapter/attrFlag/TARN_MODEL 1 -Dradapter/" +
                  setting + " -p" + at("out ") + model("top.asm")),
              0)
        << errors_;
    // A multiset keeps duplicates: web.prt must occur twice, once for the generic model and once
    // for its instance SHORT. It also sorts the names, so it doesn't matter which file holds
    // which.
    std::multiset<std::string> names;
    for (const auto& [file, text] : written("out")) {
      const std::string start = "name=\"TARN_MODEL\" value=\"";
      for (size_t i = text.find(start); i != std::string::npos; i = text.find(start, i)) {
        i += start.size();
        names.insert(text.substr(i, text.find('"', i) - i));
      }
    }
    EXPECT_THAT(names, testing::ElementsAre("lid.prt", "top.asm", "web.prt", "web.prt")) << setting;
  }
}

TEST_F(Run, NothingRunsAfterAWrongOption) {
  // The model is intact, so the 1 can only come from the option.
  EXPECT_EQ(run("-x " + model("lid.prt")), 1);
  EXPECT_THAT(errors_, HasSubstr("unrecognised parameter -x"));
}

}  // namespace
