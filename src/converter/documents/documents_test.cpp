// Tests a server's worker that converts models to documents of other CAD systems, and such
// documents to models.

#include "converter/test_host.h"

using testing::HasSubstr;
using testing::IsEmpty;
using testing::Not;

namespace {

// Each test moves the models into a workspace folder, describes the host's behaviour in JSON, runs
// the worker on one job file, and then checks the worker's answers, the recorded calls of the host
// and the files left in the folder.
class Documents : public HostRun {
 protected:
  // The base class's set-up must come first, because rename throws an exception if a model isn't
  // there yet.
  void SetUp() override {
    HostRun::SetUp();
    std::filesystem::create_directories(at("models/shop"));
    for (const char* name : {"wedge.prt", "lid.prt", "frame.asm"}) {
      std::filesystem::rename(at(std::string("models/") + name),
                              at(std::string("models/shop/") + name));
    }
    // The name "gear_model" contains the word "model" although its extension says that it is a
    // part. A test below depends on this.
    for (const char* name : {"gear", "gear_model"}) {
      model(std::string("shop/") + name + ".CATPart", "a document");
    }
  }

  // Both arguments are pasted into JSON text. `settings` follows the "imports" entry, so it must
  // start with a comma unless it is empty; `conflicts` is the inside of an object of its own and
  // must not.
  void host(const std::string& settings = "", const std::string& conflicts = "") const {
    HostRun::host(
        R"({"workspaces": {"shop": {"server": "vault", "directory": "shop", "conflicts": {)" +
        conflicts + R"(}}}, "imports": {"gear.CATPart": "wedge.prt",
                         "gear_model.CATPart": "wedge.prt"})" +
        settings + "}");
  }

  // Runs a job that converts `name` from one type to another. Returns the worker's output.
  std::string convert(const std::string& name, const std::string& from, const std::string& to,
                      const std::string& more = "") {
    // `more` ends up after the output element, so it must consist of complete XML elements.
    folder_.write("job.xml",
                  "<?xml version=\"1.0\"?>\n<publish><input workspace=\"shop:hdws:vault\" "
                  "filename=\"" +
                      name + "\" typename=\"" + from + "\"/><output path=\"" + at("out") +
                      "\" typename=\"" + to + "\"/>" + more + "</publish>\n");
    // `options_` follows the number 2 directly, so it must start with a space.
    start("-EW CAD -CP -Dradapter/haldenMethod 2" + options_,
          "$SERVER$ hqn 1000\n$JOB$ " + at("job.xml") + "\n");
    return output_;
  }

  // Further options for the worker's command line. They stay in force for all later jobs of the
  // same test.
  std::string options_;
};

// An assembly becomes a CATProduct in the workspace, while the viewable file goes to the output
// folder as usual. The empty input type shows up as NONE in the first message.
TEST_F(Documents, AreMadeFromModels) {
  host();
  const std::string answers = convert("frame.asm", "", "CATIAV5");
  EXPECT_THAT(answers,
              HasSubstr("$MSG$ Processing with MQXB, InputType[NONE], OutputType[CATIAV5]"));
  EXPECT_THAT(answers, HasSubstr("$DONE$ " + at("out/frame.kss"))) << errors_;
  // The document contains the call that wrote it, so its text proves which model and which format
  // were passed.
  EXPECT_THAT(folder_.read("models/shop/frame.CATProduct"),
              HasSubstr("ZemIntf3DFileWrite(frame.asm, 16"));
  EXPECT_EQ(called("ZemServerObjectsCheckin").size(), 1u);
}

// With these settings parts are converted by requests of their own, which must not make documents.
TEST_F(Documents, AreMadeOfTheProductAlone) {
  for (const char* setting : {"outputLink 1", "conversionMode 2"}) {
    SCOPED_TRACE(setting);
    host();
    // Replaces the setting of the previous round, so that each one is tested alone.
    options_ = std::string(" -Dradapter/") + setting;
    EXPECT_THAT(convert("frame.asm", "", "CATIAV5"), HasSubstr("$DONE$ ")) << errors_;
    // The file wedge.ol proves that the component was converted, but the host wrote only one
    // document, that of the assembly.
    EXPECT_EQ(called("ZemIntf3DFileWrite").size(), 1u);
    EXPECT_TRUE(folder_.has("out/wedge.ol"));
  }
}

// The message has the name of the document, gear, not that of wedge.prt, from which the host takes
// the model.
TEST_F(Documents, BecomeModels) {
  host();
  const std::string answers = convert("gear.CATPart", "CATIAV5", "TARN");
  EXPECT_THAT(answers, HasSubstr("$MSG$ Uploading Lumo CAD document [gear]")) << errors_;
  EXPECT_THAT(answers, HasSubstr("$DONE$ "));
}

// The parent process gets a structure file for each job, which shows nothing here.
TEST_F(Documents, LeaveTheResultOfTheirModelAsItIs) {
  host();
  const std::string dummy = R"(<mqxb createdummy="true"/>)";
  EXPECT_THAT(convert("wedge.prt", "", "CATIAV5", dummy),
              HasSubstr("$DONE$ " + at("out/wedge.kss")));
  // The real conversion takes over the plain name from the placeholder, so there is no wedge_2.kss
  // yet.
  EXPECT_THAT(convert("wedge.prt", "", ""), HasSubstr("$DONE$ " + at("out/wedge.kss"))) << errors_;
  ASSERT_THAT(files("out"), testing::ElementsAre("wedge.kss", "wedge.ol"));
  const std::string before = folder_.read("out/wedge.kss");
  for (int round = 0; round < 2; round++) {  // the second placeholder replaces the first one
    EXPECT_THAT(convert("wedge.prt", "", "CATIAV5", dummy),
                HasSubstr("$DONE$ " + at("out/wedge_2.kss")))
        << errors_;
    EXPECT_THAT(files("out"), testing::ElementsAre("wedge.kss", "wedge.ol", "wedge_2.kss"));
    EXPECT_EQ(folder_.read("out/wedge.kss"), before);
  }
}

TEST_F(Documents, AreOfTheKindOfTheirExtension) {
  host();
  EXPECT_THAT(convert("gear_model.CATPart", "CATIAV5", "TARN"), HasSubstr("$DONE$ ")) << errors_;
  const std::vector<std::string> calls = called("ZemIntfimportSourceTypeGet");
  ASSERT_EQ(calls.size(), 1u);
  EXPECT_THAT(calls[0], HasSubstr(", 19)"));  // a part, no file of the type "model"
}

// Each case converts the same assembly and differs only in what the host answers or what the
// request adds.
TEST_F(Documents, TellTheServerWhatWentWrong) {
  const struct {
    const char* name;
    const char* settings;
    const char* conflicts;
    const char* more;
    const char* message;
    bool isDone;
  } cases[] = {
      {"check-in", "", R"("checkin": "wedge is locked")", "", "With Conflict [wedge is locked]",
       false},
      {"up to date", R"(, "answers": {"ZemIntf3DFileWrite": -12})", "", "",
       "CATIA Image is up to date", true},
      {"publishing", R"(, "publishing": {"error": -5, "sources": {"frame.asm": ["lid.prt"]}})", "",
       "",
       "Mqxb Publishing Failed with Error [Source Checked Out] for following problematic source = "
       "Assembly(frame.asm) [Components = lid.prt, ]",
       false},
      {"a test of the server", "", "", R"(<automatedtest mqxbflags="6"/>)",
       "Failed to CheckIn workspace in MQXB Conversion [err=-1]", false},
      {"a document without content", "", "", R"(<mqxb createdummy="true"/>)", "$DONE$", true},
  };
  for (const auto& c : cases) {
    SCOPED_TRACE(c.name);
    host(c.settings, c.conflicts);
    const std::string answers = convert("frame.asm", "", "CATIAV5", c.more);
    EXPECT_THAT(answers, HasSubstr(c.message)) << errors_;
    EXPECT_THAT(answers, HasSubstr(c.isDone ? "$DONE$ " : "$ERROR$ ZRL Creation Failed"));
    // The two failing cases without settings fail at the check-in, when the document is already
    // written, so the checkout must be undone. The case "publishing" has settings and fails
    // earlier.
    if (!c.isDone && !*c.settings) {
      EXPECT_THAT(called("ZemServerMultiobjectsUndocheckout"), Not(IsEmpty()));
    }
  }
}

}  // namespace
