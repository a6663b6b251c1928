// Tests how models are loaded into the host's session.

#include <sys/stat.h>

#include "converter/test_host.h"

using testing::ElementsAre;
using testing::HasSubstr;
using testing::IsEmpty;
using testing::Not;
using testing::SizeIs;

namespace {

// Fixture that runs the converter on files in "models" and looks at its exit status, its messages,
// the host calls and the files in "out".
class Loading : public HostRun {
 protected:
  // Empties "out" first, so that files("out") shows the results of this run alone. Tests that need
  // earlier results call start() themselves. The source is put in quotes because a form such as
  // "Graphics Rep" contains a space. The options are passed as they are, so they must bring their
  // own quotes.
  int convert(const std::string& source, const std::string& options = "",
              const std::string& environment = "") {
    std::filesystem::remove_all(at("out"));
    return start(options + " -p" + at("out") + " \"" + at("models/") + source + "\"", "",
                 environment);
  }
};

// BARE excludes component 41, which leaves one shape. The two names with "Rep" aren't defined in
// the model but still give both shapes. NONE doesn't exist, so the retrieval fails.
TEST_F(Loading, TakesTheRepresentationThatTheJobNames) {
  model("frame.asm", R"({
    "components": [{"id": 40, "model": "wedge.prt"}, {"id": 41, "model": "lid.prt"}],
    "representations": [{"id": 85, "name": "BARE", "rules": {"41": "exclude"}}]})");
  const struct {
    const char* form;
    size_t shapes;  // 0 if the job fails
  } cases[] = {{"BARE", 1}, {"Graphics Rep", 2}, {"Geometry Rep", 2}, {"NONE", 0}};
  for (const auto& c : cases) {
    SCOPED_TRACE(c.form);
    // The comparison doubles as the expected exit status: 1 if the job must fail, otherwise 0.
    EXPECT_EQ(convert(std::string("frame.asm:Form:") + c.form), c.shapes == 0) << errors_;
    // A successful job writes one file more than it has shapes: BARE gives 2 files, "Graphics Rep"
    // gives 3.
    EXPECT_THAT(files("out"), SizeIs(c.shapes == 0 ? 0 : c.shapes + 1));
    if (c.shapes == 0) { EXPECT_THAT(errors_, HasSubstr("simp-rep NONE")); }
  }
}

// The warning is meant for a user who names a representation for a part. In the second run the
// form is meant for the assembly, so the parts converted along with it must not cause the warning.
// readForm() checks for this with dvconCommandIsTopLevel().
TEST_F(Loading, SaysThatAPartIsTakenWhole) {
  EXPECT_EQ(convert("wedge.prt:Form:LIGHT"), 0) << errors_;
  EXPECT_THAT(errors_, HasSubstr("WEDGE.PRT is a part: it is converted as a whole, not in"));
  EXPECT_EQ(convert("frame.asm", "-Dradapter/outputLink 1 -Dradapter/formName \"Graphics Rep\""),
            0);
  EXPECT_THAT(errors_, Not(HasSubstr("is a part")));
}

// Opening a pipe to read normally blocks until someone opens it to write. Nobody does so here, so
// a converter that opened it like an ordinary file would hang this test.
TEST_F(Loading, DoesNotWaitForAPipe) {
  // mkfifo() fails if the path exists, so the ordinary file must go first.
  std::filesystem::remove(at("models/lid.prt"));
  ASSERT_EQ(mkfifo(at("models/lid.prt").c_str(), 0600), 0);
  EXPECT_EQ(convert("frame.asm"), 1);
  EXPECT_THAT(errors_, HasSubstr("lid.prt: can't be opened"));

  ASSERT_EQ(mkfifo(at("text").c_str(), 0600), 0);
  // The exit status isn't checked; what counts is that the run ends and reports both text files.
  convert("wedge.prt", "-Dradapter/outputMockup 700 -Dradapter/copyrightFile " + at("text") +
                           " -Dradapter/vdiMainIns " + at("text"));
  EXPECT_THAT(errors_, HasSubstr("Failed to load copyright file"));
  EXPECT_THAT(errors_, HasSubstr("Failed to load vdi insert file"));
}

TEST_F(Loading, LeavesTheHostItsOwnFolderOfPictures) {
  host(R"({"options": {"texture_path": "own"}})");
  EXPECT_EQ(convert("wedge.prt", "-Dradapter/useTexture 1 -Dradapter/modifyTexturePath 1"), 0);
  // Exactly two calls in this order: the first sets the model's folder, the second puts back the
  // host's own value.
  EXPECT_THAT(called("ZemConfigoptSet(\"texture_path\""),
              ElementsAre(HasSubstr("models"), HasSubstr("\"own\"")));
}

// The linked file of a component replaces the result of a job for the component alone.
TEST_F(Loading, WarnsOfStatesThatALargerProductReplaces) {
  // The state APART moves component 40 by 9 along the third axis. It is what the result of
  // frame.asm loses later.
  model("frame.asm", R"({"components": [{"id": 40, "model": "wedge.prt"}],
                         "explodes": [{"id": 1, "name": "APART", "moves": {"40": [0, 0, 9]}}]})");
  model("top.asm", R"({"components": [{"id": 1, "model": "frame.asm"}]})");
  const auto add = [this](const char* name) {  // to the folder with the earlier results
    return start("-Dradapter/outputAuthorState 1 -Dradapter/outputLink 1 -p" + at("out") + " " +
                 at("models/") + name);
  };
  EXPECT_EQ(add("frame.asm"), 0) << errors_;
  // The order matters. The first run of top.asm replaces the result of frame.asm that has states,
  // and must warn. The second run finds the replaced result, which has none, and must stay silent.
  for (const bool hasStates : {true, false}) {
    EXPECT_EQ(add("top.asm"), 0) << errors_;
    EXPECT_EQ(errors_.find("loses the states that it had") != std::string::npos, hasStates);
  }
}

// Minimum-memory mode must give the same result as the ordinary mode.
TEST_F(Loading, NeedsLittleMemoryWhenItIsAskedTo) {
  // lid.prt occurs twice, directly in top.asm and within frame.asm, so both modes must also agree
  // on a shared part below different assemblies.
  model("top.asm",
        R"({"components": [{"id": 1, "model": "frame.asm"}, {"id": 2, "model": "lid.prt"}]})");
  EXPECT_EQ(convert("top.asm", "-Dradapter/conversionMode 1 -Dradapter/outputAsciiED 1"), 0)
      << errors_;
  // Holds file names only; the comparison below doesn't look into the files.
  const std::vector<std::string> whole = files("out");
  EXPECT_EQ(convert("top.asm", "-Dradapter/conversionMode 2 -Dradapter/outputAsciiED 1"), 0)
      << errors_;
  EXPECT_EQ(files("out"), whole);
  // Shows that mode 2 really took the other way: it fetched top.asm through a representation and
  // never as a whole.
  EXPECT_THAT(called("ZemAssemblySimprepMdlnameRetrieve(\"top\""), Not(IsEmpty()));
  EXPECT_THAT(called("ZemMdlnameRetrieve(\"top\""), IsEmpty());
}

// The flexible component makes minimum-memory mode load the whole assembly after all.
TEST_F(Loading, NeedsNoFilesOfSuppressedComponents) {
  // The test writes no gone.prt. If the converter insisted on the files of suppressed components,
  // each of the three ways to load the assembly would fail.
  model("frame.asm", R"({
    "components": [{"id": 40, "model": "wedge.prt", "flexible": true},
                   {"id": 41, "model": "gone.prt", "suppressed": true}],
    "representations": [{"id": 85, "name": "ALL"}]})");
  const struct {
    const char *model, *options;
  } cases[] = {{"frame.asm", "-Dradapter/conversionMode 1"},
               {"frame.asm", "-Dradapter/conversionMode 2"},
               {"frame.asm:Form:ALL", ""}};
  for (const auto& c : cases) {
    EXPECT_EQ(convert(c.model, c.options), 0) << errors_;
    // One shape file, for wedge.prt; the suppressed component adds none.
    EXPECT_THAT(files("out"), ElementsAre("frame.kss", "frame.ol")) << c.model << c.options;
  }
}

// The job names frame.asm, but the host gets it out of the manufacturing model of the same name.
// The three files are the assembly's and those of its two shapes, as for a plain assembly.
TEST_F(Loading, TakesAnAssemblyFromItsManufacturingModel) {
  model("frame.mfg", R"({"components": [{"id": 1, "model": "frame.asm"}]})");
  EXPECT_EQ(convert("frame.asm"), 0) << errors_;
  EXPECT_THAT(called("ZemMfgAssemGet"), SizeIs(1));
  EXPECT_THAT(files("out"), SizeIs(3));
}

TEST_F(Loading, TriesAgainAndRegenerates) {
  // A list gives the answers of successive calls, after which the calls succeed. Retrieval thus
  // fails with -4 and -1 and succeeds the third time, which the 2 permitted retries just allow.
  // Regeneration also succeeds on its third call.
  host(R"({"answers": {"ZemMdlnameRetrieve": [-4, -1], "ZemSolidRegenerate": [-56, -56]}})");
  EXPECT_EQ(convert("frame.asm", "-Dradapter/retryOnRetrieveError 2 -Dradapter/regenerateModel 1"),
            0)
      << errors_;
  EXPECT_THAT(called("ZemMdlnameRetrieve"), SizeIs(3));
  EXPECT_THAT(called("ZemSolidRegenerate"), SizeIs(3));
  // A single number instead of a list answers all calls, so retrieval never succeeds.
  host(R"({"answers": {"ZemMdlnameRetrieve": -4}})");
  EXPECT_EQ(convert("frame.asm", "-Dradapter/retryOnRetrieveError 5000"), 1);
  // The first attempt plus at most 1000 retries, although the recipe asks for 5000.
  EXPECT_THAT(called("ZemMdlnameRetrieve"), SizeIs(1001)) << "a stranger's recipe can ask for more";
  host(R"({"answers": {"ZemSolidRegenerate": -56}})");
  convert("frame.asm", "-Dradapter/regenerateModel 1");
  // Regeneration has a limit of its own: it gives up after 10 calls and reports the last error.
  EXPECT_THAT(called("ZemSolidRegenerate"), SizeIs(10));
  EXPECT_THAT(errors_, HasSubstr("Regeneration failed with error -56 (0)"));
}

// The host runs in locale 3. Locale 5 has a name in the host's list, so the message can tell the
// user what to set. Neither 6 nor 7 is in the list, but 6 gets a message of its own, while 7 ends
// in the failed lookup of the name.
TEST_F(Loading, SaysWhenAModelIsInAnotherLanguage) {
  host(R"({"locale": 3, "locales": {"3": "french", "5": "german"}})");
  const std::string body = R"("features": [{"id": 5, "type": 917}],
                              "solids": [{"id": 10, "feature": 5, "box": [4, 3, 1]}])";
  const struct {
    const char* locale;
    const char* message;
  } cases[] = {{"5", "set ZEM_LANG to \"german\" (5,3,0)"},
               {"6", "uses generic multi-byte language locale"},
               {"7", "ZemLocaleLangVariableGet failed -4"}};
  for (const auto& c : cases) {
    SCOPED_TRACE(c.locale);
    model("text.prt", std::string("{\"locale\": ") + c.locale + ", " + body + "}");
    convert("text.prt");
    EXPECT_THAT(errors_, HasSubstr(c.message));
  }
}

// The listener prints the name and type it was given, which proves that both arguments arrive. It
// prints to standard output, so the test also shows where that text ends up.
TEST_F(Loading, TellsAnotherApplication) {
  const std::string names =
      "-Dradapter/notifyLoad 1 -Dradapter/externalTKAppName shop "
      "-Dradapter/notifyFuncName modelLoaded -Dradapter/externalTKTextDir / ";
  EXPECT_EQ(convert("frame.asm", names + "-Dradapter/externalTKDLL " LISTENER), 0) << errors_;
  EXPECT_THAT(output_, HasSubstr("loaded frame of type 1\n"));
  // Here the converter runs as a worker, which reads its request from the input and answers on
  // standard output. The listener's text must go to the error output instead, or it would mix with
  // answers such as "$DONE$".
  start("-EW CAD -CP " + names + "-Dradapter/externalTKDLL " LISTENER,
        "$RUN$ frame asm master_rep - " + at("models ") + at("out\n"));
  EXPECT_THAT(output_, HasSubstr("$DONE$ "));
  EXPECT_THAT(output_, Not(HasSubstr("loaded frame"))) << "a worker's parent reads answers alone";
  EXPECT_THAT(errors_, HasSubstr("loaded frame of type 1\n"));
  // A library that can't be loaded is reported, but the conversion still succeeds. The expected
  // text must match the message in dtarnLoadNotify() letter by letter.
  EXPECT_EQ(convert("frame.asm", names + "-Dradapter/externalTKDLL /none.so"), 0) << errors_;
  EXPECT_THAT(errors_, HasSubstr("Fauil to Invoke External TK DLL"));
}

// The listener raises SIGSEGV for names that begin with "x", hence the name of this model.
TEST_F(Loading, ACrashLeavesATraceback) {
  model("x.prt", "{}");
  EXPECT_EQ(convert("x.prt",
                    "-Dradapter/notifyLoad 1 -Dradapter/externalTKAppName shop "
                    "-Dradapter/notifyFuncName modelLoaded -Dradapter/externalTKTextDir / "
                    "-Dradapter/externalTKDLL " LISTENER,
                    // Otherwise the sanitizer installs its own signal handler.
                    "ASAN_OPTIONS=handle_segv=0"),
            255);
  EXPECT_THAT(errors_, HasSubstr("Received signal 11, terminating"));
  // The traceback must name the function in the foreign library, so that a crash can be traced to
  // it.
  EXPECT_THAT(folder_.read("models/traceback.log"), HasSubstr("\tmodelLoaded ("));
  // The notice is the last step of loading, so the crash comes before any result is written.
  EXPECT_THAT(files("out"), IsEmpty());
}

// Runs through three cases: the archive beside the usual results, the archive alone, and an
// archive that can't be written.
TEST_F(Loading, BringsTheModelsAlong) {
  EXPECT_EQ(convert("frame.asm", "-Dradapter/outputSource 1"), 0) << errors_;
  EXPECT_THAT(files("out"), testing::IsSupersetOf({"frame.kss", "frame.kso"}));
  const std::string command = "unzip -q " + at("out/frame.kso") + " -d " + at("sources");
  EXPECT_EQ(system(command.c_str()), 0);
  EXPECT_THAT(files("sources"), ElementsAre("frame.asm", "lid.prt", "wedge.prt"));

  // With all other output off, dtarnSessionSourceSave() sets the model to null after saving, and
  // the job ends successfully without a conversion.
  EXPECT_EQ(convert("frame.asm",
                    "-Dradapter/outputSource 1 -Dradapter/outputAssembly 0 "
                    "-Dradapter/outputShape 0 -Dradapter/outputSubComponent 0 "
                    "-Dradapter/outputDrawing 0"),
            0)
      << errors_;
  EXPECT_THAT(files("out"), ElementsAre("frame.kso"));

  // lid.prt is a file, so no folder can be made below it. The failed save ends the job before the
  // conversion, which is why "out" stays empty.
  EXPECT_EQ(convert("frame.asm", "-Dradapter/outputSource 1 -Dradapter/sourceOutputPath " +
                                     at("models/lid.prt/x")),
            1)
      << "the folder can't be made";
  EXPECT_THAT(files("out"), IsEmpty());
}

// Neither linked files nor drawings convert these models together with the top one.
TEST_F(Loading, BringsModelsAlongThatTheSearchPathsLeadTo) {
  // Builds a chain in which each model leads to the next: frame.asm, late.asm, bolt.prt, m6.prt.
  // The last three lie outside "models", so the converter finds them only through the two search
  // paths. Two components are marked as not loaded, and m6.prt isn't a component at all but the
  // part that bolt.prt inherits from.
  model("frame.asm", R"({"components": [{"id": 40, "model": "late.asm", "loaded": false}]})");
  model("plan.drw", R"({"models": ["frame.asm"],
                        "sheets": [{"name": "A", "size": 1, "width": 420, "height": 297}]})");
  folder_.write("shop/late.asm",
                R"({"components": [{"id": 1, "model": "bolt.prt", "loaded": false}]})");
  folder_.write("parts/bolt.prt",
                R"({"features": [{"id": 20, "type": 1238, "inherits": "m6.prt"}]})");
  folder_.write("parts/m6.prt", "{}");
  const std::string paths =
      " -Dradapter/srcPath/0 " + at("shop") + " -Dradapter/srcPath/1 " + at("parts");
  // The link setting also selects the file: "frame" with 1 is the assembly, "plan" with 0 is the
  // drawing. Each archive is unpacked into a folder named after its model, so the two lists can't
  // mix.
  for (const auto& [name, link] : {std::pair("frame", "1"), {"plan", "0"}}) {
    SCOPED_TRACE(name);
    convert(std::string(name) + (*link == '1' ? ".asm" : ".drw"),
            std::string("-Dradapter/outputSource 1 -Dradapter/outputLink ") + link + paths);
    const std::string archive = at("out/") + name + ".kso -d " + at(name);
    EXPECT_EQ(system(("unzip -q " + archive).c_str()), 0) << errors_;
    EXPECT_THAT(files(name),
                testing::IsSupersetOf({"bolt.prt", "frame.asm", "late.asm", "m6.prt"}));
  }
}

// The files of other systems get the content of wedge.prt, since only their extensions matter
// here. tooth.CATPart is marked as not loaded and must be found nevertheless.
TEST_F(Loading, FindsComponentsOfOtherSystems) {
  const std::string part = folder_.read("models/wedge.prt");
  for (const char* name : {"gear.sldprt", "tooth.CATPart"}) model(name, part);
  model("frame.asm", R"({"components": [
      {"id": 1, "model": "gear.sldprt"}, {"id": 2, "model": "gear.sldprt", "at": [0, 0, 50]},
      {"id": 3, "model": "tooth.CATPart", "loaded": false}]})");
  for (const char* mode : {"1", "2"}) {
    SCOPED_TRACE(mode);
    EXPECT_EQ(convert("frame.asm", std::string("-Dradapter/conversionMode ") + mode), 0) << errors_;
    EXPECT_THAT(errors_, Not(HasSubstr("aren't there")));
    // Three components but two shape files, because both places of gear.sldprt share one shape.
    EXPECT_THAT(files("out"), ElementsAre("frame.kss", "frame.ol", "frame_2.ol"));
    std::filesystem::remove_all(at("out"));
  }
}

}  // namespace
