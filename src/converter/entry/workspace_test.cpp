// Tests jobs whose models are in workspaces.

#include "converter/test_host.h"

using testing::ElementsAre;
using testing::HasSubstr;
using testing::Not;
using testing::StartsWith;

namespace {

// Fixture whose models lie in models/shop instead of directly in models, so a job reaches them
// through a workspace that maps to the directory "shop". The tests describe servers, users and
// workspaces to the host as JSON, run jobs, and then compare messages, written files and recorded
// host calls.
class Workspaces : public HostRun {
 protected:
  // The base class must run first, because the loop moves files that have to exist in models
  // already. create_directories accepts an existing directory, so repeating it for each file does
  // no harm.
  void SetUp() override {
    HostRun::SetUp();
    for (const char* name : {"wedge.prt", "lid.prt", "frame.asm"}) {
      std::filesystem::create_directories(at("models/shop"));
      std::filesystem::rename(at(std::string("models/") + name),
                              at(std::string("models/shop/") + name));
    }
  }

  // Ends with a comma, so another member of the JSON object must follow it.
  static constexpr char kUsers[] = R"("users": {"ann": "secret"}, )";

  // Clears out first, so a file found there afterwards comes from this run. A test that needs a
  // file in out before the job starts must call start itself, as the last two tests do.
  int convert(const std::string& source, const std::string& options = "") {
    std::filesystem::remove_all(at("out"));
    const int status = start("-vm 1FF -vw9 -vl" + at("log") + " -Dradapter/haldenMethod 2 " +
                             options + " -p" + at("out") + " \"" + source + "\"");
    // Applies to failed conversions too. The wrong password in the tests, "secretly", contains the
    // right one, so this one search finds both.
    EXPECT_THAT(errors_ + output_ + folder_.read("log") + folder_.read("trace"),
                Not(HasSubstr("secret")));
    return status;
  }
};

TEST_F(Workspaces, OnServersAreEnteredAndLeftAgain) {
  // The conflict must appear among the messages, yet the status stays 0 and the product is
  // written.
  host(std::string("{") + kUsers + R"("workspaces": {"shop": {
         "server": "vault", "directory": "shop", "conflicts": {"checkout": "locked by ben"}}}})");
  EXPECT_EQ(convert("frame.asm:WkSp:shop:hdws:vault:user:ann:passwd:secret"), 0) << errors_;
  EXPECT_THAT(files("out"), testing::Contains("frame.kss")) << errors_;
  EXPECT_THAT(errors_, HasSubstr("returned conflict [locked by ben]"));

  std::vector<std::string> calls;
  for (const std::string& call : called("Zem")) {
    const std::string name = call.substr(0, call.find('('));
    // Keeps the calls about the server, and the retrieval of the model to show where it falls
    // among them. Other host calls may change without affecting this test.
    if (name.starts_with("ZemServer") || name == "ZemBrowserAuthenticate" ||
        name == "ZemMdlnameRetrieve") {
      calls.push_back(name);
    }
  }
  // Compares order and number, so a repeated or additional server call fails too. The server must
  // be unregistered only after the model has been retrieved.
  EXPECT_THAT(calls, ElementsAre("ZemBrowserAuthenticate", "ZemServerRegister", "ZemServerActivate",
                                 "ZemServerModelNameToAliasedURL", "ZemServerObjectsCheckout",
                                 "ZemServerconflictsDescriptionGet", "ZemMdlnameRetrieve",
                                 "ZemServerUnregister"));
}

TEST_F(Workspaces, TellWhyTheyStayClosed) {
  folder_.write("models/shop.pws", R"({"directory": "shop", "password": "secret"})");
  // Closes the "workspaces" object but has no comma at its end, because it is the last member of
  // the text given to the host.
  const std::string server = R"("workspaces": {"shop": {"server": "vault", "directory": "shop"},
                                               "KSHOP": {"server": "vault", "directory": "shop"},
                                               "desk": {"directory": "shop"}})";
  const struct {
    const char* name;
    const char* workspace;
    // Either empty or JSON members with a comma at the end, since the workspaces follow directly.
    std::string settings;
    const char* message;  // null if the model is converted
  } cases[] = {
      {"wrong password", "shop:hdws:vault:user:ann:passwd:secretly", kUsers, "The host refuses"},
      {"unknown server", "shop:hdws:cellar", "", "Failed to register Halden server \"cellar\""},
      {"password of nobody", "shop:hdws:cellar:passwd:secret", "", "Halden server \"cellar\""},
      {"not activated", "shop:hdws:vault", R"("answers": {"ZemServerActivate": -1}, )",
       "Failed to activate Halden server"},
      {"a name that begins like that of the session", "KSHOP:hdws:vault", "", nullptr},
      {"by name", "desk", "", nullptr},
      {"unknown name", "attic", "", "Bad Input to ZemWorkspaceRegister [attic]"},
      {"another one open", "desk", R"("answers": {"ZemWorkspaceRegister": -38}, )",
       "another one already registered"},
      {"package", "shop.pws:pws:passwd:secret", "", nullptr},
      {"package with a wrong password", "shop.pws:pws:passwd:secretly", "",
       "Failed to import portable workspace with error"},
      {"package whose password can't be given", "shop.pws:pws:passwd:secret",
       R"("answers": {"ZemServerImpexoptsAlloc": -1}, )", "Failed to create import options"},
      {"package whose password the host doesn't take", "shop.pws:pws:passwd:secret",
       R"("answers": {"ZemServerImpexoptsPasswordSet": -1}, )", "Failed to set the password"},
      {"no package", "none.pws:pws:", "", "file does not exists(none.pws)"},
      {"older product", "shop:mgws:cabinet", "", "mgws WorkSpace not currently supported"},
  };
  // Each row gives the host new settings, so a forced answer such as -1 for ZemServerActivate
  // doesn't reach the next row.
  for (const auto& c : cases) {
    SCOPED_TRACE(c.name);
    host("{" + c.settings + server + "}");
    EXPECT_EQ(convert(std::string("wedge.prt:WkSp:") + c.workspace), c.message ? 1 : 0) << errors_;
    // A failed job must leave nothing in out, not even part of a product.
    EXPECT_THAT(files("out"), testing::SizeIs(c.message ? 0 : 2));
    if (c.message) { EXPECT_THAT(errors_, HasSubstr(c.message)); }
  }
}

// The host can't close a workspace that it knows by name, and searches it before any folder.
TEST_F(Workspaces, NeverLendTheirModelsToOtherJobs) {
  host(R"({"workspaces": {"desk": {"directory": "shop"}}})");
  // Puts wedge.prt into the folder as well. The second job therefore names a file that exists, and
  // its error can only concern the open workspace.
  std::filesystem::copy(at("models/shop/wedge.prt"), at("models/wedge.prt"));
  // The same contents under a name that the workspace lacks, so the third job can be served from
  // the folder.
  model("own.prt", folder_.read("models/wedge.prt"));
  const std::string folder = at("models") + " " + at("out");
  // The three jobs must share one session, because the workspace stays open only as long as the
  // host runs.
  start("-EW CAD -CP -Dradapter/haldenMethod 2",
        "$SERVER$ hqn 1000\n$RUN$ wedge prt master_rep - wsname:desk " + at("out") +
            "\n$RUN$ wedge prt master_rep - " + folder + "\n$RUN$ own prt master_rep - " + folder +
            "\n");
  std::vector<std::string> answers;
  std::istringstream lines(output_);
  for (std::string line; std::getline(lines, line);) {
    const std::string word = line.substr(0, line.find(' '));
    if (word == "$DONE$" || word == "$ERROR$") answers.push_back(word);
  }
  // The third answer also shows that the session continues after an error.
  EXPECT_THAT(answers, ElementsAre("$DONE$", "$ERROR$", "$DONE$")) << output_ << errors_;
  EXPECT_THAT(errors_, HasSubstr("which an earlier job has left open"));
}

// The host can't open a workspace by its name a second time.
TEST_F(Workspaces, StayOpenWhenAPackageIsDamaged) {
  host(R"({"workspaces": {"desk": {"directory": "shop"}}})");
  // An unfinished JSON object, which makes the second job fail between two jobs that use "desk".
  folder_.write("models/damaged.pws", "{");
  std::string jobs = "$SERVER$ hqn 1000\n";
  for (const char* workspace : {"desk", "damaged.pws:pws:", "desk"}) {
    jobs +=
        "$RUN$ wedge prt master_rep - wsname:" + std::string(workspace) + " " + at("out") + "\n";
  }
  start("-EW CAD -CP -Dradapter/haldenMethod 2", jobs);
  EXPECT_THAT(output_, testing::ContainsRegex("DONE(.|\n)*ERROR(.|\n)*DONE")) << errors_;
}

// A server may give the packages of all its jobs the same name.
TEST_F(Workspaces, ComeFromThePackageOfTheirOwnJob) {
  std::string jobs = "$SERVER$ hqn 1000\n";
  // The size is the third measure of the box, the only difference between the two models. Both
  // packages and their directories have equal names.
  for (const std::string size : {"1", "2"}) {
    const std::string folder = "models/" + size + "/";
    folder_.write(folder + "job.pws", R"({"directory": "desk"})");
    folder_.write(folder + "desk/part.prt",
                  R"({"features": [{"id": 5, "type": 917}],
                      "solids": [{"id": 10, "feature": 5, "box": [1, 1, )" +
                      size + "]}]}");
    folder_.write(folder + "order.paj",
                  R"(<publish><input filename="part.prt" workspace="wsname:job.pws:pws:"/>
                     <output path=")" +
                      at("out/" + size) + R"("/></publish>)");
    // Runs each order twice in a row, giving the sequence 1, 1, 2, 2. The second run of a pair
    // should find its package open.
    for (int job = 0; job < 2; job++) jobs += "$JOB$ " + at(folder + "order.paj") + "\n";
  }
  EXPECT_EQ(start("-EW CAD -CP", jobs), 0) << errors_;
  EXPECT_FALSE(folder_.read("out/1/part.ol") == folder_.read("out/2/part.ol")) << errors_;
  // Four jobs, two imports. Comparing packages by name alone would give one import and equal
  // products; never reusing a package would give four.
  EXPECT_THAT(called("ZemServerWorkspaceImport"), testing::SizeIs(2)) << "one for each package";
}

TEST_F(Workspaces, GiveTheModelsOfPackagesBesideTheirProduct) {
  // Lists two of the three models in the workspace. The archive must hold these two and its
  // manifest, but not wedge.prt.
  folder_.write("out/pkgsync", "frame.asm\nlid.prt\n");
  host(R"({"workspaces": {"shop": {"server": "vault", "directory": "shop"}}})");
  start(
      "-EW CAD -CP -Dradapter/haldenMethod 2 -Dradapter/outputSource 1",
      "$SERVER$ hqn 1000\n$RUN$ frame asm master_rep - wsname:shop:hdws:vault " + at("out") + "\n");
  EXPECT_THAT(output_, HasSubstr("$DONE$ " + at("out/frame.kss"))) << errors_;
  const std::string command = "unzip -q " + at("out/frame.kso") + " -d " + at("sources");
  EXPECT_EQ(system(command.c_str()), 0);
  EXPECT_THAT(files("sources"), ElementsAre("frame.asm", "ksoa_manifest.xml", "lid.prt"));
}

// The host's own setting must be restored afterwards.
TEST_F(Workspaces, TakeFilesFromVaultsThatAreNear) {
  folder_.write("out/file_vaults.list", "north\n");
  host(R"({"options": {"replica_sites": "south"},
           "workspaces": {"shop": {"server": "vault", "directory": "shop"}}})");
  start("-Dradapter/haldenMethod 2 -p" + at("out") + " wedge.prt:WkSp:shop:hdws:vault");
  // The prefix includes the option's name, so changes to other options don't count. Exactly two
  // calls are expected: one sets the list for the job, the other puts back "south".
  EXPECT_THAT(called("ZemConfigoptSet(\"replica_sites\""),
              ElementsAre(HasSubstr("file_vaults.list"), HasSubstr("\"south\"")))
      << errors_;
}

}  // namespace
