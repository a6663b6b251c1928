#include <gmock/gmock.h>
#include <gtest/gtest.h>
#include <stdlib.h>
#include <sys/wait.h>

#include <filesystem>
#include <set>
#include <sstream>
#include <string>
#include <utility>

#include "host/standin/functions.h"
#include "host/standin/reference.h"
#include "platform/plat/test_folder.h"

using testing::HasSubstr;
using testing::Not;

namespace {

// A tetrahedron with a right angle: 40 * 30 * 20 / 6 = 4000.
const char kWedge[] = R"({
  "units": "mm",
  "points": [[0, 0, 0], [40, 0, 0], [0, 30, 0], [0, 0, 20]],
  "features": [{"id": 5, "type": 917, "name": "BODY"}],
  "faces": [
    {"id": 11, "feature": 5, "corners": [0, 2, 1]},
    {"id": 12, "feature": 5, "corners": [0, 1, 3]},
    {"id": 13, "feature": 5, "corners": [0, 3, 2]},
    {"id": 14, "feature": 5,
     "mesh": {"points": [[40, 0, 0], [0, 30, 0], [0, 0, 20]], "triangles": [[0, 1, 2]],
              "normals": [[0.38, 0.51, 0.77], [0.38, 0.51, 0.77], [0.38, 0.51, 0.77]]}}
  ]
})";

// The second component is turned by 90 degrees about z and raised by 50. The corner (40, 0, 0)
// goes to (0, 40, 50) and (0, 30, 0) to (-30, 0, 50), so both wedges together span -30 to 40, 0 to
// 40 and 0 to 70. Its model is spelt in capitals to show that case doesn't matter.
const char kFrame[] = R"({
  "components": [
    {"id": 40, "model": "wedge.prt"},
    {"id": 41, "model": "WEDGE.prt", "at": [0, 0, 50], "axes": [[0, 1, 0], [-1, 0, 0], [0, 0, 1]]}
  ]
})";

// Runs the host, with a small plug-in as the probe, on models in a temporary folder.
class Host : public testing::Test {
 protected:
  void SetUp() override {
    write("wedge.prt", kWedge);
    write("frame.asm", kFrame);
  }

  // Models and host.json go into the folder "models", but read() starts one level higher, where
  // the output, the errors and the trace are.
  void write(const std::string& name, const std::string& text) {
    folder_.write("models/" + name, text);
  }
  std::string read(const std::string& name) { return folder_.read(name); }

  // `options` are added to the host's options, which name the model.
  int run(const std::string& model, const std::string& options = "", const std::string& more = "") {
    // Both additions are pasted into the JSON text, so each has to begin with a comma. `options`
    // lands inside the options object and `more` behind it: the options `, "keep": "yes"` for
    // wedge.prt give {"options": {"probe": "wedge.prt", "keep": "yes"}}.
    write("host.json", "{\"options\": {\"probe\": \"" + model + "\"" + options + "}" + more + "}");
    return start(PROBE);
  }

  // Expects host.json to be written already. The names are appended to the path directly, so the
  // path has to end with a separator.
  int start(const std::string& plugin) {
    const std::string& at = folder_.path;
    std::string command = std::string(HOST) + " " + plugin + " --models " + at + "models --trace " +
                          at + "trace >" + at + "output 2>" + at + "errors";
    // This waits for the host to end. The shell empties both files before each run, so a test that
    // runs the host repeatedly sees the texts of the last run only.
    int status = system(command.c_str());
    output_ = read("output");
    errors_ = read("errors");
    // A run that a signal ended gives -1, or 128 plus the signal's number if the shell reports it.
    // Neither can be mistaken for the 0 or 1 that the tests expect.
    return WIFEXITED(status) ? WEXITSTATUS(status) : -1;
  }

  // The test framework makes a new fixture for each test, so files don't pass from one test to
  // another. Within a test they stay from run to run.
  const TestFolder folder_;
  std::string output_, errors_;
};

// Compares the whole output, so an additional line or another order fails too.
TEST_F(Host, StartsServesAndEndsAPlugIn) {
  EXPECT_EQ(run("wedge.prt"), 0);
  EXPECT_EQ(output_,
            "version 36, release 36\n"
            "started\n"
            "4 faces, volume 4000\n"
            "box 0 0 0 to 40 30 20\n"
            "outline 0 0 0 to 40 30 20\n"
            "terminated\n");
  EXPECT_EQ(errors_, "");
  EXPECT_THAT(read("trace"), HasSubstr("ZemMdlnameRetrieve(\"wedge\", 2) = 0, wedge.prt\n"));
}

// The one wedge counts once for each component: 2 * 4 faces and 2 * 4000 of volume.
TEST_F(Host, PlacesComponentsAndSharesTheirModel) {
  EXPECT_EQ(run("frame.asm"), 0);
  EXPECT_THAT(output_, HasSubstr("8 faces, volume 8000\n"
                                 "box -30 0 0 to 40 40 70\n"
                                 "outline -30 0 0 to 40 40 70\n"));
  EXPECT_THAT(output_, Not(HasSubstr("left")));
}

// The part is in millimetres, the assembly in inches.
TEST_F(Host, AnswersInTheUnitOfTheAssembly) {
  // All results are in centimetres, the unit of the outer assembly. The offset of 1 inch becomes
  // 2.54 and the 40 mm of the wedge become 4, so x runs from 2.54 to 6.54; z runs from 5 to 5 + 2.
  // The volume of 4000 cubic millimetres is 4 cubic centimetres.
  write("inner.asm",
        R"({"units": "inch", "components": [{"id": 7, "model": "wedge.prt", "at": [1, 0, 0]}]})");
  write("outer.asm",
        R"({"units": "cm", "components": [{"id": 8, "model": "inner.asm", "at": [0, 0, 5]}]})");
  EXPECT_EQ(run("outer.asm"), 0);
  EXPECT_THAT(output_, HasSubstr("4 faces, volume 4\n"
                                 "box 2.54 0 5 to 6.54 3 7\n"
                                 "outline 2.54 0 5 to 6.54 3 7\n"));
}

// Only the cube of 10 * 10 * 10 may arrive in the heir. The solid of the suppressed feature would
// add 5 * 5 * 50 = 1250 to the volume.
TEST_F(Host, InheritsOnlyWhatIsThere) {
  write("base.prt", R"({
      "features": [{"id": 5, "type": 917}, {"id": 6, "type": 917, "suppressed": true}],
      "solids": [{"id": 10, "feature": 5, "box": [10, 10, 10]},
                 {"id": 30, "feature": 6, "at": [0, 0, 10], "box": [5, 5, 50]}]})");
  write("heir.prt", R"({"features": [{"id": 20, "type": 1238, "inherits": "base.prt"}]})");
  EXPECT_EQ(run("heir.prt"), 0);
  EXPECT_THAT(output_, HasSubstr("6 faces, volume 1000\n"));
}

// The versions have to be compared as numbers, since "10" sorts before "2" as text. Version 2 is
// empty, so the volume shows which file was read.
TEST_F(Host, TakesTheNewestVersionOfAFile) {
  write("tip.prt.2", "{}");
  write("tip.prt.10", kWedge);
  EXPECT_EQ(run("TIP.prt"), 0);
  EXPECT_THAT(output_, HasSubstr("volume 4000"));
}

// A session has one version of each model, whether a component names it or not.
TEST_F(Host, LoadsTheVersionThatAComponentNamesOnce) {
  write("tip.prt.2", "{}");
  write("tip.prt.1", kWedge);
  const auto pair = [this](const char* first, const char* second) {
    write("pair.asm", std::string(R"({"components": [{"id": 1, "model": ")") + first +
                          R"("}, {"id": 2, "model": ")" + second + R"("}]})");
    return run("pair.asm");
  };
  EXPECT_EQ(pair("tip.prt.1", "tip.prt.1"), 0);
  EXPECT_THAT(output_, HasSubstr("8 faces, volume 8000"));
  // The second component names no version and gets the one that is loaded, although a newer file
  // exists. The eight faces prove it, because version 2 is empty.
  EXPECT_EQ(pair("tip.prt.1", "tip.prt"), 0);
  EXPECT_THAT(output_, HasSubstr("8 faces, volume 8000"));
  // In this order the name without a version comes first and loads version 2, so the demand for
  // version 1 contradicts it and the run fails.
  EXPECT_EQ(pair("tip.prt", "tip.prt.1"), 1);
  EXPECT_THAT(errors_, HasSubstr("tip.prt.2 is loaded already"));
}

// Each message has to lead to the place of the fault, with the file and mostly the path of the
// key. Some values are chosen for a near miss: 4294967297 is 2^32 + 1 and would become the valid
// id 1 if it were cut to 32 bits, "A.asm" is the assembly itself in another case, and the two
// instances differ in the case of a letter outside ASCII.
TEST_F(Host, NamesTheFileAndTheKeyOfAFault) {
  const struct {
    const char* name;
    const char* model;
    const char* text;
    const char* message;
  } cases[] = {
      {"missing file", "none.prt", nullptr, "none.prt: no such file"},
      {"missing component", "a.asm", R"({"components": [{"id": 7, "model": "none.prt"}]})",
       "none.prt: no such file"},
      {"component outside", "a.asm", R"({"components": [{"id": 7, "model": "../x.prt"}]})",
       "components[0].model names a file outside"},
      {"own component", "a.asm", R"({"components": [{"id": 7, "model": "A.asm"}]})",
       "is a component of itself"},
      {"no JSON", "a.prt", "{\"units\": ", "a.prt: parse error at line 1"},
      {"components of a part", "a.prt", R"({"components": []})", "a.prt: components belong in"},
      {"misspelt key", "a.prt", R"({"faces": [], "colr": 1})", "a.prt: colr is unknown"},
      {"deep misspelt key", "a.prt", R"({"features": [{"id": 1, "type": 2, "typ": 3}]})",
       "a.prt: features[0].typ is unknown"},
      {"wrong type", "a.prt", R"({"features": [{"id": "x", "type": 2}]})",
       "a.prt: features[0].id should be a whole number"},
      {"half an id", "a.prt", R"({"features": [{"id": 1.5, "type": 2}]})",
       "a.prt: features[0].id should be a whole number"},
      {"id that is too large", "a.prt", R"({"features": [{"id": 4294967297, "type": 2}]})",
       "a.prt: features[0].id should be a whole number up to 2147483647"},
      {"wrong point", "a.prt", R"({"points": [[0, 0, 0], [1, 0]]})",
       "a.prt: points[1] should be a list of 3"},
      {"unknown unit", "a.prt", R"({"units": "inches"})",
       "a.prt: units are unknown: inches; there are mm, "},
      {"colour in bytes", "a.prt", R"({"colour": [255, 0, 0]})",
       "a.prt: colour should be three numbers from 0 to 1"},
      {"corner that isn't there", "a.prt",
       R"({"points": [[0, 0, 0]], "faces": [{"id": 1, "corners": [0, 0, 1]}]})",
       "a.prt: faces[0].corners name a point"},
      {"plane that isn't there", "a.prt",
       R"({"notes": [{"id": 1, "plane": "BAS", "lines": ["x"]}]})",
       "a.prt: notes[0].plane names what isn't there: BAS"},
      {"circle in a list", "a.prt",
       R"({"solids": [{"id": 1, "extrusion": {"outline": [{"circle": [[0, 0], 4]}], "height": 2}}]})",
       "outline[0] is a circle: it stands alone, without a list"},
      {"members of one name", "a.prt", R"({"instances": {"GRÖSSE": {}, "Grösse": {}}})",
       "a.prt: the instances GRÖSSE and Grösse differ only in case"},
      {"id used twice", "a.prt", R"({"features": [{"id": 1, "type": 2}, {"id": 1, "type": 2}]})",
       "a.prt: features[1].id is used twice"},
  };
  for (const auto& c : cases) {
    SCOPED_TRACE(c.name);
    // The cases share one folder and mostly one file name, so each text replaces the one before.
    // The case without a text needs its file to be absent.
    if (c.text) write(c.model, c.text);
    EXPECT_EQ(run(c.model), 1);
    // The probe still runs and prints the negative status that it got; the reason is in the errors
    // of the host.
    EXPECT_THAT(output_, HasSubstr("status -"));
    EXPECT_THAT(errors_, HasSubstr(c.message));
  }
}

// The model has face 12 and a feature 40 that is a component. Parts of a reference that lie beyond
// the first component aren't looked up in this model: "40/7 dimension 3" is read although neither
// 7 nor the dimension exists here. A reference without a number of its own has the id -1.
TEST(Reference, NamesAnItemOrAComponent) {
  const TestFolder folder;
  host::JsonFile json(folder.write("a.json", "{}"));
  host::Model model;
  model.items[ZEM_ITEM_SURFACE][12] = {};
  model.items[ZEM_ITEM_FEATURE][40] = {};
  model.features.emplace_back().component = std::make_unique<host::Component>();
  const struct {
    const char* text;
    std::vector<int> path;
    int type, id;
  } cases[] = {
      {"face 12", {}, ZEM_ITEM_SURFACE, 12},
      {"solid", {}, ZEM_ITEM_SOLID_GEOMETRY, -1},
      {"40", {40}, ZEM_ITEM_COMPONENT_PATH, -1},
      {"40/7", {40, 7}, ZEM_ITEM_COMPONENT_PATH, -1},
      {"40/7 dimension 3", {40, 7}, ZEM_ITEM_DIMENSION, 3},
  };
  for (const auto& c : cases) {
    SCOPED_TRACE(c.text);
    const host::Reference read = host::readReference(c.text, json.top(), "on", model);
    EXPECT_EQ(read.path, c.path);
    EXPECT_EQ(read.type, c.type);
    EXPECT_EQ(read.id, c.id);
  }
  // In turn: nothing at all, a kind without a number, an item that the model lacks, a misspelt
  // kind, a number too many, a component that the model lacks, and a path that breaks off after
  // the slash.
  for (const char* text : {"", "face", "face 13", "fase 12", "face 12 13", "41 face 12", "40/"}) {
    SCOPED_TRACE(text);
    EXPECT_THROW(host::readReference(text, json.top(), "on", model), std::runtime_error);
  }
  // A path has at most as many components as the interface's record can hold.
  std::string deep = "40";
  // Counts from 1 because "40" is the first component. The path is then exactly full, and one more
  // component has to be refused.
  for (size_t i = 1; i < std::size(ZemAsmcomppath().ids); i++) deep += "/7";
  EXPECT_NO_THROW(host::readReference(deep, json.top(), "on", model));
  EXPECT_THROW(host::readReference(deep + "/7", json.top(), "on", model), std::runtime_error);
}

// The answers stand beside the options in host.json, so they go into the third argument. The first
// two runs show that a forced status reaches the plug-in, in the middle of its work and at its
// start; the last two show that a wrong function name and a misspelt word are refused instead of
// being ignored.
TEST_F(Host, AnswersAsTold) {
  EXPECT_EQ(run("wedge.prt", "", R"(, "answers": {"ZemMdlnameRetrieve": [-4]})"), 1);
  EXPECT_THAT(output_, HasSubstr("status -4"));
  EXPECT_EQ(run("wedge.prt", "", R"(, "answers": {"ZemRunmodeGet": -2})"), 1);
  EXPECT_THAT(errors_, HasSubstr("doesn't start: -1"));
  EXPECT_EQ(run("wedge.prt", "", R"(, "answers": {"ZemNoSuch": 0})"), 1);
  EXPECT_THAT(errors_, HasSubstr("there is no function ZemNoSuch"));
  EXPECT_EQ(run("wedge.prt", "", R"(, "answers": {"ZemMdlErase": ["absnt"]})"), 1);
  EXPECT_THAT(errors_, HasSubstr("should have numbers, \"idle\" or \"absent\""));
}

// The probe copes with the missing function and goes on, so the run still ends with 0. Only the
// warning tells of the absence, and it gives the name with the ending "_v".
TEST_F(Host, AFunctionThatIsAbsentFailsWithAWarning) {
  EXPECT_EQ(run("frame.asm", "", R"(, "answers": {"ZemAsmcompMdlGet": "absent"})"), 0);
  EXPECT_THAT(output_, HasSubstr("40 isn't loaded\n41 isn't loaded\n"));
  EXPECT_THAT(errors_, HasSubstr("ZemAsmcompMdlGet_v"));
}

// A record that is never given back is reported but doesn't change the exit status. The comparison
// is exact, so nothing else may have been kept.
TEST_F(Host, ReportsWhatWasKept) {
  EXPECT_EQ(run("wedge.prt", R"(, "keep": "yes")"), 0);
  EXPECT_EQ(errors_, "never given back: 1 of ZemHostDisplaydatecodeGet\n");
}

TEST(HostFunctions, AreAllServed) {
  host::Function* erase = host::findFunction("ZemMdlErase");
  // Takes the mark away and checks in the same step that it was set. The entry belongs to a table
  // that the whole process shares, so the mark and the number of calls are put back below, before
  // the table is checked.
  EXPECT_TRUE(std::exchange(erase->isServed, false));
  erase->calls = 2;
  EXPECT_EQ(host::reportFunctions(), "asked in vain: ZemMdlErase (2 calls)\n");
  erase->isServed = true;
  erase->calls = 0;

  for (const HostFunctionEntry& entry : host::functionTable()) {
    const std::string name = entry.name;
    // Only names with the ending "_v" are checked, and they are looked up without these two
    // characters: ZemAsmcompMdlGet_v is found as ZemAsmcompMdlGet.
    if (!name.ends_with("_v")) continue;
    EXPECT_TRUE(host::findFunction(name.substr(0, name.size() - 2))->isServed) << name;
  }
}

TEST_F(Host, FailsWithoutAWordAboutTheJobs) {
  EXPECT_EQ(run("wedge.prt", R"(, "silent": "yes")"), 1);
  EXPECT_THAT(errors_, HasSubstr("without a word"));
}

// Both jobs run in one process; the function fails at its first call, within the first job.
TEST_F(Host, TheConverterSurvivesEachFunctionThatFails) {
  const std::string& at = folder_.path;
  // The host is a child process and inherits both variables. They are set once, because the path
  // of the job file is the same in all runs.
  setenv("KSTEL_HOME", INSTALLATION, 1);
  setenv("KSTELTARNBATCHFILE", (at + "jobs").c_str(), 1);
  auto convert = [&](const std::string& settings) {
    write("host.json", settings);
    // Without this, files from an earlier run could pass for the result of a run that wrote
    // nothing.
    std::filesystem::remove_all(at + "out");
    folder_.write("jobs", "-p" + at + "out " + at + "models/frame.asm " + at + "models/wedge.prt");
    return start(PLUGIN);
  };
  // The run without faults gives the files that all later runs are compared with, so the test
  // stops here if it fails.
  ASSERT_EQ(convert("{}"), 0) << errors_;
  const std::string structure = read("out/wedge.kss");
  const std::string shape = read("out/wedge.ol");
  ASSERT_NE(shape, "");

  // Collects the functions that the jobs use, each once, from the trace of the good run. A name is
  // the part of a line before the bracket, without the indentation. Lines before the first
  // ZemMdlnameRetrieve are skipped, as they belong to the start of the plug-in, where a failure
  // would keep the jobs from running at all.
  std::set<std::string> functions;
  std::istringstream trace(read("trace"));
  bool isInJob = false;
  for (std::string line; std::getline(trace, line);) {
    std::string name = line.substr(0, line.find('('));
    name.erase(0, name.find_first_not_of(' '));
    isInJob |= name == "ZemMdlnameRetrieve";
    if (isInJob) functions.insert(name);
  }
  functions.erase("zem_term");
  functions.erase("ZemTrailfileCommentWrite");  // the host learns from it how the jobs went
  // If the trace changed its form, the set could be nearly empty and the loop below would pass
  // without testing much.
  EXPECT_GT(functions.size(), 40u);
  for (const std::string& function : functions) {
    SCOPED_TRACE(function);
    int status = convert("{\"answers\": {\"" + function + "\": [-1]}}");
    // The first job may fail or get by without the function, so both are right. Other values mean
    // that the process didn't end in order.
    EXPECT_TRUE(status == 0 || status == 1) << status;
    // A build with sanitizers reports faults in memory or undefined behaviour by these words, and
    // the latter needn't change the exit status.
    EXPECT_THAT(errors_, Not(HasSubstr("Sanitizer")));
    EXPECT_THAT(errors_, Not(HasSubstr("runtime error")));
    // The wedge is the second job. Its files have to be the same as in the good run, whatever
    // became of the assembly before it.
    EXPECT_EQ(read("out/wedge.kss"), structure) << errors_;
    EXPECT_EQ(read("out/wedge.ol"), shape) << errors_;
  }
}

}  // namespace
