// Simulates a user who runs the plug-in's commands.

#include "converter/test_host.h"

using testing::ElementsAre;
using testing::HasSubstr;
using testing::IsEmpty;

namespace {

// Runs the commands in a scripted host and checks messages, output files and the calls that
// reached the host. Typically a test writes models and recipes, passes `host` a JSON description
// with the open model, the commands and the user's answers, and then calls `start`. The commands
// take their answers from "inputs" in order, so each prompt needs its own entry: a null cancels
// the prompt and an empty string is an empty line. Commands of one run share the chosen recipe and
// output path, so their order matters. TARNOA and TARN2KS exist only if KSTEL_TARNPLUGIN_TEST is
// set to a nonzero number.
class Commands : public HostRun {};

TEST_F(Commands, PublishTheModelThatTheUserLooksAt) {
  // Only Output Path asks for something, so one input serves three commands. The answer is kept
  // and goes to both publishes as their -p argument.
  host(R"({"current": "frame.asm", "commands": ["Output Path", "Publish", "Publish"],
           "inputs": [")" +
       at("out") + R"("]})");
  EXPECT_EQ(start(), 0) << errors_;
  // These are the files of a single publish, as KeepTheSessionWhenPublishingFails also shows. The
  // second publish therefore replaces files and adds none.
  EXPECT_THAT(files("out"), ElementsAre("frame.kss", "frame.ol", "frame_2.ol"));
  EXPECT_THAT(errors_, HasSubstr("Publish completed OK"));
  EXPECT_THAT(called("ZemMdlErase"), IsEmpty()) << "the user's models stay";
  // The job must take the model from the session. Retrieving it by name could convert something
  // other than what the user has open.
  EXPECT_THAT(called("ZemMdlnameRetrieve"), IsEmpty());
}

TEST_F(Commands, PublishTheSourcesToo) {
  // The source must be written both beside the usual output and when that output is turned off.
  for (const char* settings : {"", "adapter/outputKStel=0\nadapter/outputAssembly=0\n"}) {
    SCOPED_TRACE(settings);
    // No output path is chosen in this test, so Publish passes no -p and the recipe's outPath
    // decides.
    model("mine.rcp", std::string("file=tarn2ks-rcp\nver=5\nadapter/outputSource=1\n") + settings +
                          "adapter/outPath=" + at("out") + "\n");
    host(R"({"current": "frame.asm", "commands": ["Recipe File", "Publish"], "inputs": [")" +
         at("models/mine.rcp") + R"("]})");
    EXPECT_EQ(start(), 0) << errors_;
    EXPECT_TRUE(folder_.has("out/frame.kso")) << errors_;
    EXPECT_EQ(called("ZemMdlnameBackup").size(), 1u);
    // Without this, a frame.kso left by the first pass would satisfy the check in the second.
    std::filesystem::remove_all(at("out"));
  }
}

// The user may have unsaved changes in his models, so they must remain in session.
TEST_F(Commands, KeepTheSessionWhenPublishingFails) {
  // The first Output Path picks a folder that can't be created, which makes the first Publish
  // fail. The second Output Path replaces it, and the same session publishes again.
  host(R"({"current": "frame.asm", "commands": ["Output Path", "Publish", "Output Path", "Publish"],
           "inputs": ["/proc/none", ")" +
       at("out") + R"("]})");
  start();
  EXPECT_THAT(errors_, HasSubstr("Publish completed - "));
  // Publish resets the error counts and compares the failure count with its value before the job.
  // So the earlier failure must not turn this result into one with errors.
  EXPECT_THAT(errors_, HasSubstr("Publish completed OK"));
  EXPECT_THAT(files("out"), ElementsAre("frame.kss", "frame.ol", "frame_2.ol"));
  EXPECT_THAT(called("ZemMdlErase"), IsEmpty());
}

// Whatever a user publishes first, his next result is that of a new session.
TEST_F(Commands, LeaveTheSessionAsItWas) {
  // The model late.prt is the only one marked as not loaded. A publish of top.asm has to load it,
  // and must erase it again before the next publish.
  model("sub.asm", R"({"components": [{"id": 1, "model": "lid.prt"}]})");
  model("late.prt", R"({"solids": [{"id": 10, "box": [7, 7, 7]}]})");
  model("top.asm",
        R"({"components": [{"id": 40, "model": "wedge.prt"}, {"id": 41, "model": "sub.asm"},
                                      {"id": 42, "model": "late.prt", "loaded": false}]})");
  model("steps.asm", R"({
    "components": [{"id": 40, "model": "wedge.prt"}, {"id": 41, "model": "lid.prt"}],
    "representations": [{"id": 1, "name": "BARE", "rules": {"41": "exclude"}}],
    "steps": [{"id": 100, "type": "assemble", "components": ["40"], "representation": "BARE"}]})");
  const struct {
    const char *model, *settings;
  } cases[] = {{"top.asm", "adapter/outputLink=1\nadapter/conversionMode=2\n"},
               {"top.asm", "adapter/outputAuthorState=1\n"},
               {"steps.asm", "adapter/outputAuthorState=1\n"}};
  // The outPath comes last because each recipe appends its own folder and a line break, and
  // further settings can follow.
  const std::string head = "file=tarn2ks-rcp\nver=5\nadapter/outputAsciiED=1\nadapter/outPath=";
  const auto results = [this](const std::string& folder) {
    std::vector<std::string> texts;
    for (const std::string& name : files(folder))
      texts.push_back(folder_.read(folder + "/" + name));
    return texts;
  };
  // Each case publishes with next.rcp alone and keeps the texts. It then publishes with first.rcp
  // and next.rcp in one session and expects the same texts from the second publish.
  for (const auto& c : cases) {
    SCOPED_TRACE(std::string(c.model) + " " + c.settings);
    std::filesystem::remove_all(at("out"));
    // The first recipe writes to a folder of its own, so that "out" holds nothing but the results
    // of next.rcp.
    model("first.rcp", head + at("one") + "\n" + c.settings);
    model("next.rcp", head + at("out") + "\n");
    const std::string current = std::string(R"({"current": ")") + c.model + R"(", "commands": [)";
    host(current + R"("Recipe File", "Publish"], "inputs": [")" + at("models/next.rcp") + "\"]}");
    EXPECT_EQ(start(), 0) << errors_;
    const std::vector<std::string> alone = results("out");
    std::filesystem::remove_all(at("out"));
    host(current + R"("Recipe File", "Publish", "Recipe File", "Publish"], "inputs": [")" +
         at("models/first.rcp") + "\", \"" + at("models/next.rcp") + "\"]}");
    EXPECT_EQ(start(), 0) << errors_;
    EXPECT_EQ(results("out"), alone);
    const bool hasLate = c.model == std::string("top.asm");
    // For top.asm, two publishes each load late.prt and erase it, which makes 2 calls. With
    // steps.asm everything is in session already, so nothing may be erased.
    EXPECT_EQ(called("ZemMdlErase").size(), hasLate ? 2u : 0u)
        << "what publishing loads goes again";
  }
}

TEST_F(Commands, AskAgainAndKeepWhatWasChosenBefore) {
  model("mine.rcp", "file=tarn2ks-rcp\nver=5\nadapter/outPath=" + at("mine") + "\n");
  // The first Recipe File takes two inputs, because it asks again after none.rcp isn't found. The
  // two nulls cancel the second Recipe File and the first Output Path. The two empty lines answer
  // the last two prompts. None of these four may change the choice of mine.rcp.
  host(R"({"current": "wedge.prt",
           "commands": ["Recipe File", "Recipe File", "Output Path", "Recipe File", "Output Path",
                        "Publish"],
           "inputs": ["none.rcp", ")" +
       at("models/mine.rcp") + R"(", null, null, "", ""]})");
  EXPECT_EQ(start(), 0) << errors_;
  EXPECT_THAT(errors_, HasSubstr("Unable to find recipe [none.rcp]"));
  EXPECT_THAT(errors_, HasSubstr("Enter recipe file name [" + at("models/mine.rcp") + "]"));
  // As long as no output path is chosen, the prompt offers the outPath of the chosen recipe.
  EXPECT_THAT(errors_, HasSubstr("Enter output path [" + at("mine") + "]"));
  EXPECT_THAT(files("mine"), ElementsAre("wedge.kss", "wedge.ol"));
}

TEST_F(Commands, SayWhatCannotBePublished) {
  model("cut.sec", "{}");
  // The first two cases are refused before a job starts, so they give no "Publish completed" line.
  // In the third the job runs and fails, because the host answers a call with -1.
  const struct {
    const char* name;
    std::string settings;
    const char* message;
  } cases[] = {
      {"nothing", "", "No current model to Publish"},
      {"another type", R"("current": "cut.sec",)", "not a supported Tarn file type"},
      {"a failure", R"("current": "wedge.prt", "answers": {"ZemSolidSurfaceVisit": -1},)",
       "Publish completed - "},
  };
  for (const auto& c : cases) {
    SCOPED_TRACE(c.name);
    // The settings end with a comma, or are empty, so that "commands" can follow them directly.
    host("{" + c.settings + R"("commands": ["Publish"]})");
    start();
    EXPECT_THAT(errors_, HasSubstr(c.message));
    EXPECT_THAT(errors_, testing::Not(HasSubstr("completed OK")));
  }
}

// The command TARNOA runs a whole command line inside a running host.
TEST_F(Commands, RunCommandLines) {
  // The first line is rejected for its option, the second converts two parts, and the third
  // converts one component of the open assembly.
  host(R"({"current": "frame.asm", "options": {"adapter_mode": "no"},
           "commands": ["TARNOA", "TARNOA", "TARNOA"],
           "inputs": ["-x", "-p)" +
       at("one") + " " + at("models/lid.prt") + " " + at("models/wedge.prt") + R"(", "-p)" +
       at("two") + R"( frame.asm:Part::SubComp:41"]})");
  start("", "", "KSTEL_TARNPLUGIN_TEST=1");
  EXPECT_THAT(errors_, HasSubstr("unrecognised parameter -x"));
  EXPECT_THAT(files("one"), ElementsAre("lid.kss", "lid.ol", "wedge.kss", "wedge.ol")) << errors_;
  EXPECT_THAT(files("two"), ElementsAre("lid.kss", "lid.ol")) << errors_;
  EXPECT_THAT(called("ZemMdlErase"), IsEmpty());
  // Each command line changes this option for its own duration. The user's value must come back
  // three times, also after the line that failed.
  EXPECT_THAT(called("ZemConfigoptSet(\"adapter_mode\", \"no\")"), testing::SizeIs(3));
  // The totals grow over the session: 0 + 2 + 1 jobs. The rejected line has no job, but a run that
  // fails as a whole counts as one failure. The later lines compare with that count, so they still
  // succeed.
  EXPECT_THAT(called("ZemTrailfileCommentWrite").back(), HasSubstr("finished, 3 jobs, 1 failed"));
}

// A component that only replaces others is converted with the complete assembly.
TEST_F(Commands, PublishAllComponentsAfterAJobForSomeOfThem) {
  model("part.asm", R"({"components": [{"id": 7, "model": "wedge.prt"}],
                        "representations": [{"id": 85, "name": "BARE"}]})");
  model("whole.asm", R"({"components": [{"id": 7, "model": "wedge.prt"},
                                        {"id": 8, "model": "lid.prt", "substitute": true}]})");
  model("mine.rcp",
        "file=tarn2ks-rcp\nver=5\nadapter/outputAuthorState=1\n"
        "adapter/convSubstituteRep=1\nadapter/outPath=" +
            at("out") + "\n");
  // The chosen recipe is for Publish; TARNOA passes on only what is typed. Its job for the
  // representation BARE runs in between, to show that Publish doesn't inherit that selection.
  host(
      R"({"current": "whole.asm", "commands": ["Recipe File", "TARNOA", "Publish"], "inputs": [")" +
      at("models/mine.rcp") + R"(", "-p)" + at("other") + R"( part.asm:Form:BARE"]})");
  start("", "", "KSTEL_TARNPLUGIN_TEST=1");
  EXPECT_THAT(files("other"), testing::Contains("part.kss")) << errors_;
  // The second .ol file shows that the substitute lid.prt was converted along with wedge.prt.
  EXPECT_THAT(files("out"), testing::IsSupersetOf({"whole.ol", "whole_2.ol"})) << errors_;
}

// An assembly that occurs twice may show other components in each place.
TEST_F(Commands, PublishEachOccurrenceAsTheUserSeesIt) {
  model("sub.asm", R"({"components": [{"id": 3, "model": "lid.prt"}]})");
  model("mine.rcp",
        "file=tarn2ks-rcp\nver=5\nadapter/outputAsciiED=1\nadapter/outPath=" + at("out") + "\n");
  // With "9" the rule is "9/3", which hides the lid in occurrence 9 and leaves it in 1. Swapping
  // them shows that the result doesn't depend on which occurrence comes first.
  for (const std::string hidden : {"9", "1"}) {
    SCOPED_TRACE(hidden);
    model("top.asm", R"({
      "components": [{"id": 9, "model": "sub.asm"}, {"id": 1, "model": "sub.asm"}],
      "representations": [{"id": 5, "name": "LIGHT", "rules": {")" +
                         hidden + R"(/3": "exclude"}}]})");
    host(R"({"current": "top.asm", "representation": "LIGHT",
             "commands": ["Recipe File", "Publish"], "inputs": [")" +
         at("models/mine.rcp") + R"("]})");
    EXPECT_EQ(start(), 0) << errors_;
    const std::string result = folder_.read("out/top.kss");
    // The structure lists the part, the assembly with it, and the assembly without it.
    const std::string whole = hidden == "9" ? "1" : "9";
    EXPECT_THAT(result, HasSubstr("index=\"1\" id=\"" + whole + "\""));
    EXPECT_THAT(result, HasSubstr("index=\"2\" id=\"" + hidden + "\""));
  }
}

// A recipe can name a representation, which is meant for models that the job itself loads.
TEST_F(Commands, PublishWhatTheUserSeesAndNotWhatTheRecipeNames) {
  model("top.asm", R"({
    "components": [{"id": 40, "model": "wedge.prt"}, {"id": 41, "model": "lid.prt"}],
    "representations": [{"id": 5, "name": "LIGHT", "rules": {"41": "exclude"}}]})");
  model("mine.rcp",
        "file=tarn2ks-rcp\nver=5\nadapter/formName=LIGHT\nadapter/outPath=" + at("out") + "\n");
  const std::string rest =
      R"("commands": ["Recipe File", "Publish"], "inputs": [")" + at("models/mine.rcp") + "\"]}";
  // The user sees both components here, although the recipe names LIGHT, which excludes 41. Both
  // parts must be written, and a message must tell him so.
  host(R"({"current": "top.asm", )" + rest);
  EXPECT_EQ(start(), 0) << errors_;
  EXPECT_THAT(files("out"), ElementsAre("top.kss", "top.ol", "top_2.ol"));
  EXPECT_THAT(errors_, HasSubstr("with all components, and not in LIGHT"));
  host(R"({"current": "top.asm", "representation": "LIGHT", )" + rest);
  EXPECT_EQ(start(), 0) << errors_;
  // Now the user's view and the recipe agree. "OK" requires that there are no warnings either.
  EXPECT_THAT(errors_, HasSubstr("Publish completed OK"));
}

// The job makes the host show the exploded view of a combined state, and activates a step.
TEST_F(Commands, ShowTheUserHisExplodedViewAgain) {
  // The closing brace is left out, so that the second run can append steps to the same
  // description.
  const std::string states = R"({
    "components": [{"id": 40, "model": "wedge.prt"}, {"id": 41, "model": "lid.prt"}],
    "views": [{"id": 1, "name": "FRONT", "scale": 5}],
    "sections": [{"id": 7, "name": "CUT", "at": [0, 0, 2]}],
    "explodes": [{"id": 90, "name": "A", "moves": {"41": [0, 0, 30]}},
                 {"id": 91, "name": "B", "moves": {"41": [0, 0, 60]}}],
    "combined": [{"id": 1, "name": "REST", "default": true, "active": true},
                 {"id": 2, "name": "OPEN", "view": "FRONT", "section": "CUT", "explode": "B"}])";
  model("mine.rcp", "file=tarn2ks-rcp\nver=5\nadapter/outputAuthorState=1\nadapter/outPath=" +
                        at("out") + "\n");
  host(R"({"current": "top.asm", "explode": "A", "commands": ["Recipe File", "Publish"],
           "inputs": [")" +
       at("models/mine.rcp") + R"("]})");
  model("top.asm", states + "}");
  EXPECT_EQ(start(), 0) << errors_;
  EXPECT_THAT(errors_, HasSubstr("Publish completed OK"));
  // This must stop the test, because `back` is undefined for an empty list.
  ASSERT_THAT(called("ZemExpldstateActivate"), testing::Not(IsEmpty()));
  // The combined state OPEN uses explode B (91), but the user had A (90) on screen. So the last
  // activation must be that of 90.
  EXPECT_THAT(called("ZemExpldstateActivate").back(), HasSubstr("90"));

  model("top.asm",
        states + R"(, "steps": [{"id": 200, "type": "assemble", "components": ["41"]}]})");
  // The host and recipe of the first run are used again; only the model has changed.
  EXPECT_EQ(start(), 0) << errors_;
  EXPECT_THAT(errors_, HasSubstr("No step of TOP.ASM was active"));
  // A warning alone prevents "OK" but is no failure, so `start` still returns 0.
  EXPECT_THAT(errors_, HasSubstr("0 Errors 1 Warnings"));
}

// Settings on a command line are meant for its own jobs.
TEST_F(Commands, PublishWithoutTheSettingsOfAnEarlierCommandLine) {
  host(
      R"({"current": "wedge.prt", "commands": ["Output Path", "TARNOA", "Publish"], "inputs": [")" +
      at("out") + R"(", "-Dradapter/outputShape 0 -p)" + at("other") + R"( lid.prt"]})");
  start("", "", "KSTEL_TARNPLUGIN_TEST=1");
  // The setting on the command line leaves out lid.ol here. The wedge.ol below shows that Publish
  // works without that setting, and its folder shows that the typed -p didn't replace the chosen
  // path.
  EXPECT_THAT(files("other"), ElementsAre("lid.kss")) << errors_;
  EXPECT_THAT(files("out"), ElementsAre("wedge.kss", "wedge.ol")) << errors_;
}

TEST_F(Commands, TheButtonOfBatchesPublishesToo) {
  host(R"({"current": "frame.asm", "commands": ["Output Path", "TARN2KS", "TARN2KS"],
           "inputs": [")" +
       at("out") + R"("]})");
  EXPECT_EQ(start("", "", "KSTEL_TARNPLUGIN_TEST=1"), 0) << errors_;
  EXPECT_THAT(files("out"), ElementsAre("frame.kss", "frame.ol", "frame_2.ol"));
  // The button must publish and return. The batch loop of the same name would end the host.
  EXPECT_THAT(called("zem_term"), IsEmpty());
  EXPECT_THAT(called("ZemMdlErase"), IsEmpty());
}

TEST_F(Commands, ThatNeverComeToAJobSayHowTheyWent) {
  EXPECT_EQ(start("-rnone.rcp wedge.prt"), 1);
  EXPECT_THAT(errors_, HasSubstr("Failed to locate recipe file [none.rcp]"));
  EXPECT_THAT(errors_, testing::Not(HasSubstr("without a word")));
  // Asking for help runs no job either, yet it isn't a failure.
  EXPECT_EQ(start("-h"), 0) << errors_;
}

// The user's models must be unchanged afterwards, and the session must contain no others.
TEST_F(Commands, ChangeNoModelOfTheUserForAnOrder) {
  // Each order names a source part and wants the result to be called order.prt, which requires the
  // source to be renamed in session.
  for (const char* name : {"lid", "wedge"}) {
    model(std::string(name) + ".xml",
          std::string(R"(<request><reqinfo></reqinfo><model><reqaction name="KSTEL"/><src>)") +
              R"(<location name=")" + name + R"(.prt"/></src><dst><location name="order.prt"/></dst>
                 </model></request>)");
  }
  // The part lid.prt is open, so its order must be refused. The part wedge.prt isn't, so its order
  // can be carried out.
  host(R"({"current": "lid.prt", "commands": ["TARNOA", "TARNOA"], "inputs": ["-p)" + at("one") +
       " " + at("models/lid.xml") + R"(", "-p)" + at("two") + " " + at("models/wedge.xml") +
       R"("]})");
  start("", "", "KSTEL_TARNPLUGIN_TEST=1");
  EXPECT_THAT(errors_, HasSubstr("Somebody works on [lid]"));
  EXPECT_THAT(files("one"), IsEmpty());
  EXPECT_THAT(files("two"), ElementsAre("order.kss", "order.ol")) << errors_;
  EXPECT_THAT(called("ZemMdlRename"), testing::SizeIs(1));
  // The loaded wedge is erased under its new name, and the user's lid isn't touched.
  EXPECT_THAT(called("ZemMdlErase"), ElementsAre(HasSubstr("order")));
}

}  // namespace
