// Tests what a user sees of a conversion: the host and its plug-in, followed by `contents --run`.

#include <gmock/gmock.h>
#include <gtest/gtest.h>
#include <stdlib.h>
#include <sys/wait.h>

#include <chrono>
#include <string>
#include <vector>

#include "platform/plat/test_folder.h"

namespace {

using testing::AllOf;
using testing::HasSubstr;
using testing::Not;

class Contents : public testing::Test {
 protected:
  // Runs `command`, passes its output to `contents --run` and returns the exit status of the
  // latter.
  int follow(const std::string& command) {
    const std::string line = "cd " + folder_.path + " && { " + command +
                             "; echo \"exit status $?\"; } 2>&1 | " CONTENTS
                             " --run >output 2>errors";
    const int status = system(line.c_str());
    output_ = folder_.read("output");
    errors_ = folder_.read("errors");
    return WIFEXITED(status) ? WEXITSTATUS(status) : -1;
  }

  int convert(const std::string& model, const std::string& options = "") {
    folder_.write("jobs", "-p" + folder_.path + "out " + options + " " + folder_.path + model);
    return follow("KSTEL_HOME=" INSTALLATION " KSTELTARNBATCHFILE=jobs " HOST " " PLUGIN);
  }

  const TestFolder folder_;
  std::string output_, errors_;
};

// On the page, the name of its file precedes each example.
TEST_F(Contents, TheExamplesOfThePageAboutModelsConvert) {
  std::ifstream stream(DOCS "/models.md");
  const std::string page(std::istreambuf_iterator<char>(stream), {});
  const std::string start = "`:\n\n```json\n";
  std::vector<std::string> names;
  for (size_t at = 0; (at = page.find(start, at)) != std::string::npos;) {
    const size_t name = page.rfind('`', at - 1) + 1;
    const size_t text = at + start.size();
    names.push_back(page.substr(name, at - name));
    folder_.write(names.back(), page.substr(text, page.find("```", text) - text));
    at = text;
  }
  EXPECT_EQ(names.size(), 11u);
  for (const std::string& name : names) {
    if (name == "host.json") continue;
    EXPECT_EQ(convert(name), 0) << errors_;
  }
  EXPECT_EQ(convert("frame.asm"), 0) << errors_;
  EXPECT_THAT(output_, AllOf(HasSubstr("wedge.prt       3          4  40 x 30 x 20  frame.ol\n"),
                             HasSubstr("1 part in 3 places, 12 triangles")));
  EXPECT_THAT(errors_, HasSubstr("Processing wedge.prt\n"));
}

TEST_F(Contents, TheOutputHasTheNameThatThePlugInGaveIt) {
  folder_.write("Deck.prt", R"({"points": [[0, 0, 0], [1, 0, 0], [0, 1, 0]],
      "features": [{"id": 1, "type": 917}], "faces": [{"id": 2, "feature": 1, "corners": [0, 1, 2]}]})");
  EXPECT_EQ(convert("Deck.prt"), 0) << errors_;
  EXPECT_THAT(output_, testing::StartsWith(folder_.path + "out/deck.kss\n"));
  EXPECT_THAT(output_, HasSubstr(", 0 warnings\n"));
}

TEST_F(Contents, EveryKindOfResultShowsItsParts) {
  folder_.write("block.prt", R"({"solids": [{"id": 10, "box": [40, 30, 10]}]})");
  folder_.write("frame.asm", R"({"components": [{"id": 41, "model": "block.prt"},
      {"id": 42, "model": "block.prt", "at": [0, 0, 50]}]})");
  const struct {
    const char* recipe;
    const char* structure;
    const char* row;
    const char* files;
    const char* others;
  } cases[] = {
      {"light.rcp", "frame.kss", "2         12  40 x 30 x 10  frame.ksg\n", "2 files", ""},
      {"oldest.rcp", "frame.ed", "2         12  40 x 30 x 10  frame.ol\n", "2 files", ""},
      {"scenes.rcp", "frame.vdi", "2         12  40 x 30 x 10  frame.bgf\n", "3 files",
       "out/_ps, "},
  };
  for (const auto& c : cases) {
    SCOPED_TRACE(c.recipe);
    EXPECT_EQ(convert("frame.asm", std::string("-r") + c.recipe), 0) << errors_;
    EXPECT_THAT(output_,
                AllOf(HasSubstr(c.structure), HasSubstr(std::string("block.prt       ") + c.row),
                      HasSubstr("1 part in 2 places, 24 triangles"), HasSubstr(c.files),
                      HasSubstr(c.others)));
  }
}

TEST_F(Contents, APackageShowsItsPartsAndLongOnesTheirWholeLength) {
  folder_.write("rail.prt", R"({"solids": [{"id": 10, "box": [12345, 30.25, 1000]}]})");
  EXPECT_EQ(convert("rail.prt", "-Dradapter/outputKsz 1"), 0) << errors_;
  EXPECT_THAT(output_, AllOf(testing::StartsWith(folder_.path + "out/rail.ksz\n"),
                             HasSubstr("12  12345 x 30.25 x 1000  rail.ol\n"),
                             HasSubstr("1 part in 1 place, 12 triangles, ")));
  for (const char* recipe : {"oldest.rcp", "scenes.rcp"}) {
    EXPECT_EQ(convert("rail.prt", std::string("-Dradapter/outputKsz 1 -r") + recipe), 0) << errors_;
    EXPECT_THAT(output_, HasSubstr("12  12345 x 30.25 x 1000  rail."));
  }
  for (const auto& [settings, files] :
       {std::pair("outputAssembly 0", "1 file"),
        {"outputQAVConnect 1 -Dradapter/outputKStel 0", "2 files"}}) {
    SCOPED_TRACE(settings);
    EXPECT_EQ(convert("rail.prt", std::string("-Dradapter/outputKsz 1 -Dradapter/") + settings), 0);
    EXPECT_THAT(output_, HasSubstr(std::string("out/rail.ksz, 1 kB in ") + files));
    EXPECT_THAT(errors_, Not(HasSubstr("rail.ksz")));
  }
}

TEST_F(Contents, AShapeFileByItselfIsListedOrTellsItsFault) {
  folder_.write("block.prt", R"({"solids": [{"id": 10, "box": [40, 30, 10]}]})");
  const auto list = [this](const std::string& files = "block.ol") {
    return system(
        ("cd " + folder_.path + "out && " CONTENTS " " + files + " >output 2>errors").c_str());
  };
  EXPECT_EQ(convert("block.prt", "-r exact.rcp"), 0) << errors_;
  EXPECT_EQ(list(), 0) << folder_.read("out/errors");
  EXPECT_THAT(folder_.read("out/output"), HasSubstr(" mm, 6 exact surfaces\n"));
  for (const char* options : {"", "-Dradapter/outputAsciiOL 1"}) {
    SCOPED_TRACE(options);
    EXPECT_EQ(convert("block.prt", options), 0) << errors_;
    EXPECT_EQ(list(), 0) << folder_.read("out/errors");
    EXPECT_EQ(folder_.read("out/output"), "block.ol: 12 triangles, 40 x 30 x 10 mm\n");
  }
  const std::string text = folder_.read("out/block.ol");
  folder_.write("out/block.ol", text.substr(0, text.size() / 2));
  EXPECT_NE(list(), 0);
  EXPECT_THAT(folder_.read("out/errors"), HasSubstr("\" on line "));

  EXPECT_EQ(convert("block.prt", "-rlight.rcp -olight"), 0) << errors_;
  EXPECT_NE(list("light.ksg block.ol"), 0);
  EXPECT_THAT(folder_.read("out/errors"), HasSubstr("\" on line "));
}

// Also with parts in their own files, with text files, and with annotations, which don't count as
// part of the size.
TEST_F(Contents, EverySettingShowsTheSameParts) {
  folder_.write("block.prt", R"({"solids": [{"id": 10, "box": [40, 30, 10]}],
      "planes": {"BASE": {"id": 70}},
      "notes": [{"id": 1, "plane": "BASE", "lines": ["far away"], "at": [0, 500, 0]}]})");
  folder_.write("pair.asm", R"({"components": [{"id": 41, "model": "block.prt"},
      {"id": 42, "model": "block.prt", "at": [0, 0, 50]}]})");
  folder_.write("frame.asm", R"({"components": [{"id": 41, "model": "pair.asm"},
      {"id": 42, "model": "pair.asm", "at": [0, 0, 100]}]})");
  for (const char* options :
       {"", "-Dradapter/outputLink 1", "-Dradapter/outputAsciiOL 1", "-Dradapter/outputAsciiED 1",
        "-Dradapter/outputKStel 0 -Dradapter/outputMockup 600", "-rannotations.rcp",
        "-rannotations.rcp -Dradapter/outputAsciiOL 1"}) {
    SCOPED_TRACE(options);
    EXPECT_EQ(convert("frame.asm", options), 0) << errors_;
    EXPECT_THAT(output_, AllOf(HasSubstr("4         12  40 x 30 x 10  "),
                               HasSubstr("1 part in 4 places, 48 triangles")));
  }
}

// Parts with files of their own, which a conversion of the top level alone doesn't write.
TEST_F(Contents, LinkedFilesAreFollowedOrMissed) {
  folder_.write("block.prt", R"({"solids": [{"id": 10, "box": [40, 30, 10]}]})");
  folder_.write("pair.asm", R"({"components": [{"id": 41, "model": "block.prt"},
      {"id": 42, "model": "block.prt", "at": [0, 0, 50]}]})");
  folder_.write("frame.asm", R"({"components": [{"id": 41, "model": "pair.asm"},
      {"id": 42, "model": "pair.asm", "at": [0, 0, 100]}]})");
  for (const auto& [recipe, missing] : {std::pair("light.rcp", "pair.kss"),
                                        {"oldest.rcp", "pair.ed"},
                                        {"scenes.rcp", "pair.vdi"}}) {
    SCOPED_TRACE(recipe);
    const std::string options = std::string("-Dradapter/outputLink 1 -r") + recipe;
    EXPECT_EQ(convert("frame.asm", "-d 1 " + options), 0) << errors_;
    EXPECT_THAT(output_,
                HasSubstr(std::string("Linked files that aren't there: ") + missing + "\n"));
    EXPECT_EQ(convert("frame.asm", options), 0) << errors_;
    EXPECT_THAT(output_, AllOf(HasSubstr("4         12  40 x 30 x 10  block."),
                               HasSubstr("1 part in 4 places, 48 triangles")));
  }
}

// Each scene names its shapes without their folder.
TEST_F(Contents, ScenesInSortedFoldersHaveTheirOwnShapes) {
  folder_.write("models/a/block.prt", R"({"solids": [{"id": 10, "box": [40, 30, 10]}]})");
  folder_.write("models/b/knob.prt", R"({"solids": [{"id": 10, "cone": [9, 0, 9]}]})");
  folder_.write("frame.asm", R"({"components": [{"id": 41, "model": "block.prt", "loaded": false},
      {"id": 42, "model": "knob.prt", "loaded": false}]})");
  const std::string options =
      "-Dradapter/outputKStel 0 -Dradapter/outputMockup 700 "
      "-Dradapter/outputLink 1 -Dradapter/outPathAddMockup 1 -Dradapter/srcPath/0 " +
      folder_.path + "models/...";
  EXPECT_EQ(convert("frame.asm", options), 0) << errors_;
  const std::string triangles = output_.substr(output_.find("2 parts in 2 places"));
  EXPECT_EQ(convert("frame.asm", "-Dradapter/outPathAddSource 1 " + options), 0) << errors_;
  EXPECT_THAT(output_, AllOf(HasSubstr("  ../a/geometry/block.bgf"),
                             HasSubstr(triangles.substr(0, triangles.find(" triangles")))));
}

// The bodies of one shape can be at different places.
TEST_F(Contents, AMergedShapeHasTheSizeOfTheWhole) {
  folder_.write("block.prt", R"({"solids": [{"id": 10, "box": [40, 30, 10]}]})");
  folder_.write("pair.asm", R"({"components": [{"id": 1, "model": "block.prt"},
      {"id": 2, "model": "block.prt", "at": [10, 0, 50], "axes": [[0, 1, 0], [-1, 0, 0], [0, 0, 1]]}]})");
  folder_.write("frame.asm",
                R"({"components": [{"id": 41, "model": "pair.asm", "embedded": true}]})");
  for (const char* options : {"", "-Dradapter/outputAsciiOL 1"}) {
    SCOPED_TRACE(options);
    EXPECT_EQ(convert("frame.asm", std::string("-Dradapter/conversionMode 0 ") + options), 0);
    EXPECT_THAT(output_, HasSubstr("24  60 x 40 x 60  frame.ol\n"));
  }
}

TEST_F(Contents, NamesAreReadableWhateverTheFilesHold) {
  folder_.write("träger.prt", R"({"solids": [{"id": 10, "box": [40, 30, 10]}]})");
  folder_.write("größe.asm", R"({"components": [{"id": 41, "model": "träger.prt"}]})");
  for (const char* recipe : {"", "-roldest.rcp", "-rscenes.rcp"}) {
    for (const char* names : {"", " -Dradapter/encodeFileNames 0 -Dradapter/outputLink 1"}) {
      SCOPED_TRACE(std::string(recipe) + names);
      EXPECT_EQ(convert("größe.asm", std::string(recipe) + names), 0) << errors_;
      EXPECT_THAT(output_, AllOf(HasSubstr("\nträger.prt "), HasSubstr("place, 12 triangles")));
    }
  }
}

TEST_F(Contents, FilesThatNoStructureNamesAreListedToo) {
  folder_.write("block.prt", R"({"solids": [{"id": 10, "box": [40, 30, 10]}]})");
  folder_.write("frame.asm", R"({"components": [{"id": 41, "model": "block.prt"}]})");
  std::filesystem::last_write_time(
      folder_.write("out/older.txt", ""),
      std::filesystem::file_time_type::clock::now() - std::chrono::hours(1));
  EXPECT_EQ(convert("frame.asm", "-Dradapter/outputAssembly 0"), 0) << errors_;
  EXPECT_THAT(output_, testing::StartsWith(folder_.path + "out/frame.ol, "));
  EXPECT_EQ(convert("frame.asm", "-Dradapter/outputSource 1"), 0) << errors_;
  EXPECT_THAT(output_, testing::StartsWith("Also written: frame.kso, "));
  EXPECT_EQ(convert("frame.asm", "-qavconnect"), 0) << errors_;
  EXPECT_THAT(output_, HasSubstr("out/_ps, "));
  EXPECT_THAT(output_, HasSubstr(" in 2 files, "));
}

TEST_F(Contents, FilesOfAnotherRunArentListed) {
  folder_.write("block.prt", R"({"solids": [{"id": 10, "box": [40, 30, 10]}]})");
  folder_.write("frame.asm", R"({"components": [{"id": 41, "model": "block.prt"}]})");
  folder_.write("other", "-p" + folder_.path + "out " + folder_.path + "block.prt");
  folder_.write("jobs", "-p" + folder_.path + "out " + folder_.path + "frame.asm");
  const std::string run = " KSTEL_HOME=" INSTALLATION " " HOST " " PLUGIN;
  EXPECT_EQ(follow("KSTELTARNBATCHFILE=other" + run + " >log 2>&1; KSTELTARNBATCHFILE=jobs" + run),
            0);
  EXPECT_TRUE(folder_.has("out/block.kss"));
  EXPECT_THAT(output_, testing::StartsWith(folder_.path + "out/frame.kss\n")) << errors_;
}

TEST_F(Contents, DrawingsAreListedForOldViewersToo) {
  folder_.write("block.prt", R"({"solids": [{"id": 10, "box": [40, 30, 10]}]})");
  folder_.write("plan.drw", R"({"models": ["block.prt"],
      "sheets": [{"name": "PLAN", "size": 99, "width": 420, "height": 297}]})");
  for (const char* version : {"1500", "500"}) {
    EXPECT_EQ(convert("plan.drw", std::string("-Dradapter/outputDXFDrawing 4 ") +
                                      "-Dradapter/outputKStel " + version),
              0);
    EXPECT_THAT(output_, HasSubstr("1 drawing, ")) << errors_;
  }
}

TEST_F(Contents, AResultThatLacksSomethingIsntWhole) {
  folder_.write("a.drw", "");
  EXPECT_EQ(follow("echo 'Output file: a.drw'; echo 'tarn2ks Error:56001: no face'"), 1);
  EXPECT_THAT(output_, HasSubstr(", 1 error, 0 warnings\n"));
}

TEST_F(Contents, AResultStaysOneWhenTheHostIsEndedBehindIt) {
  const std::string name = folder_.path + "a.kss";
  folder_.write("log", "Output file: " + name + "\nodd\n");
  EXPECT_EQ(follow("cat log; until [ -s errors ]; do sleep 0.01; done; echo >a.kss; (exit 143)"),
            1);
  EXPECT_EQ(errors_,
            "odd\nThe run didn't come to its end, but its result is there: " + name + "\n");
}

// The files of an earlier conversion are replaced before the program runs.
TEST_F(Contents, AJobThatFailsBehindItsResultTellsOfIt) {
  folder_.write("block.prt", R"({"solids": [{"id": 10, "box": [40, 30, 10]}]})");
  EXPECT_EQ(convert("block.prt", "-Dradapter/externalProcessPost /bin/false"), 1);
  EXPECT_THAT(errors_,
              HasSubstr("The job failed after it had written its files, so these are there: " +
                        folder_.path + "out/block.kss\n"));
  EXPECT_EQ(
      convert("block.prt", "-Dradapter/outputKsz 1 -Dradapter/externalProcessPost /bin/false"), 1);
  EXPECT_THAT(errors_, HasSubstr("The model wasn't converted\n"));
}

TEST_F(Contents, ARefusedModelComesWithTheReason) {
  folder_.write("block.prt", R"({"color": [1, 0, 0]})");
  folder_.write("frame.asm", R"({"components": [{"id": 41, "model": "block.prt"}]})");
  EXPECT_EQ(convert("frame.asm"), 1);
  EXPECT_THAT(errors_, HasSubstr("block.prt: color is unknown\n  in component 41 of "));
  EXPECT_EQ(output_, "");
}

TEST_F(Contents, AHostThatCrashesHasConvertedNothing) {
  folder_.write("log", "Output file: /nowhere/a.kss\nLoading a.prt : COMPLETE\n");
  EXPECT_EQ(follow("cat log; sh -c 'kill -SEGV $$'"), 1);
  EXPECT_THAT(errors_, HasSubstr("Loading a.prt\n"));
  EXPECT_THAT(errors_, Not(HasSubstr("COMPLETE")));
}

TEST_F(Contents, AHostThatCantSayWhyItEndedIsSpokenFor) {
  const std::pair<const char*, const char*> cases[] = {
      {"/bin/sh -c 'kill -KILL $$'", "The host was ended: Killed\n"},
      {"/nowhere/host", "Can't start /nowhere/host: No such file or directory\n"},
  };
  for (const auto& [host, reason] : cases) {
    SCOPED_TRACE(host);
    const std::string line = "cd " + folder_.path + " && " CONTENTS " --run " + host + " 2>errors";
    EXPECT_EQ(WEXITSTATUS(system(line.c_str())), 1);
    EXPECT_EQ(folder_.read("errors"), std::string(reason) + "The model wasn't converted\n");
  }
}

TEST_F(Contents, TheHostEndsWithWhoeverStartedIt) {
  for (const auto& [signal, status] : {std::pair("TERM", 143), {"KILL", 137}}) {
    SCOPED_TRACE(signal);
    folder_.write("script", R"(rm -f pid
        )" CONTENTS R"( --run /bin/sh -c 'echo $$ >pid; exec sleep 60' 2>errors &
        until [ -s pid ]; do sleep 0.05; done
        kill -)" + std::string(signal) +
                                R"( $!; wait $!; status=$?
        for i in $(seq 200); do
          grep -q 'State:.[^Z]' /proc/$(cat pid)/status 2>/dev/null || exit $status
          sleep 0.05
        done
        kill $(cat pid))");
    const int ended = system(("cd " + folder_.path + " && sh script 2>/dev/null").c_str());
    EXPECT_EQ(WEXITSTATUS(ended), status) << folder_.read("errors");
  }
}

TEST_F(Contents, ALongStageShowsItsTime) {
  if (!hasTerminals()) GTEST_SKIP() << "no terminals here";
  folder_.write("log", R"({ printf 'Loading a.prt : '
      for i in $(seq 400); do ! grep -q 'prt, ' screen || break; sleep 0.05; done; } | )" CONTENTS
                       " --run");
  const std::string line = "cd " + folder_.path + " && script -qfc 'sh log' screen >/dev/null";
  EXPECT_NE(system(line.c_str()), -1);
  EXPECT_THAT(folder_.read("screen"), testing::ContainsRegex("Loading a.prt, [1-9][0-9]* s"));
}

// A message needn't say to which part it refers, so the stage must remain visible above it.
TEST_F(Contents, ATerminalKeepsTheStagesThatHadMessages) {
  if (!hasTerminals()) GTEST_SKIP() << "no terminals here";
  folder_.write("log",
                "Processing a.prt : COMPLETE\nProcessing b.prt : tarn2ks Warning: odd\n"
                "tarn2ks Warning: odder\nCOMPLETE\n");
  const std::string line =
      "cd " + folder_.path + " && script -qfc '" CONTENTS " --run <log' screen >/dev/null";
  EXPECT_NE(system(line.c_str()), -1);
  const std::string screen = folder_.read("screen");
  EXPECT_THAT(screen, HasSubstr("\033[KProcessing b.prt\r\ntarn2ks Warning: odd\r\n"));
  EXPECT_THAT(screen, Not(HasSubstr("Processing a.prt\r\n")));
}

// With some options the plug-in prints times and percentages. They must neither hide the stages nor
// swallow messages.
TEST_F(Contents, StampsAndPercentagesDontHideTheStages) {
  folder_.write("log",
                "[0.125] Loading a.prt : 7%\b\b12%\b\b\btarn2ks Warning: odd\nCOMPLETE\n"
                "[0.250] Output file: " +
                    folder_.path + "log\nmore\n");
  EXPECT_EQ(follow("cat log"), 0);
  EXPECT_EQ(errors_, "[0.125] Loading a.prt\ntarn2ks Warning: odd\nmore\n");
  EXPECT_THAT(output_, AllOf(HasSubstr("log, 1 kB, "), HasSubstr(", 1 warning\n")));
}

}  // namespace
