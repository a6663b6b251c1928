// Tests the output folder after jobs that succeed, fail or are killed. It must only contain
// complete results.

#include <gmock/gmock.h>
#include <gtest/gtest.h>
#include <signal.h>
#include <stdlib.h>
#include <sys/wait.h>

#include <filesystem>
#include <map>
#include <string>

#include "foundation/dfu/zip.h"
#include "platform/plat/test_folder.h"

namespace {

using testing::HasSubstr;
using testing::IsEmpty;
using testing::Key;
using testing::UnorderedElementsAre;
namespace fs = std::filesystem;
using Files = std::map<std::string, std::string>;  // content by name

// GoogleTest builds a new fixture for each test, so the four source models, the job file, the log
// and the folder "out" start afresh. The helpers write models as JSON text, `run` converts one of
// them in a separate process, and `written` takes a snapshot of the results. Tests compare such
// snapshots, so a difference in a file's content counts as much as a missing or additional file.
class Results : public testing::Test {
 protected:
  // The parts have different sizes, so their shapes can't be mistaken for each other. The assembly
  // comes with three shapes, which is why the tests below expect further shape names to start at
  // number 4.
  void SetUp() override {
    writePart("wedge.prt", 40);
    writePart("lid.prt", 30);
    writePart("pin.prt", 5);
    writeAssembly("frame.asm", {"wedge.prt", "lid.prt", "pin.prt"});
  }

  // Writes a tetrahedron with one corner at the origin and one at distance `size` on each axis.
  // For 40 the points are (0,0,0), (40,0,0), (0,40,0) and (0,0,40). Only two of its sides are
  // declared as faces: 11 in the plane z = 0 and 12 in the plane y = 0. Tests that paint a face
  // refer to the id 11.
  void writePart(const std::string& name, int size) {
    // The number is spliced into the JSON text between raw string literals, so the brackets around
    // each use belong to the literals before and after it.
    const std::string s = std::to_string(size);
    folder_.write("models/" + name, R"({"points": [[0, 0, 0], [)" + s + ", 0, 0], [0, " + s +
                                        ", 0], [0, 0, " + s + R"(]],
        "features": [{"id": 5, "type": 917}],
        "faces": [{"id": 11, "feature": 5, "corners": [0, 2, 1]},
                  {"id": 12, "feature": 5, "corners": [0, 1, 3]}]})");
  }
  // Writes an assembly that lists `parts` in the given order. The parts needn't exist, which lets
  // a test refer to a missing file.
  void writeAssembly(const std::string& name, const std::vector<std::string>& parts) {
    std::string components;
    for (const std::string& part : parts) {
      // The id is 40 plus the length of the text so far, not the number of components. For
      // wedge.prt, lid.prt and pin.prt the ids are 40, 72 and 104, since each of the first two
      // entries adds 32 characters. They are distinct and ascending, but change with the length of
      // earlier names. Only the first is sure to be 40, and the path "41/40" in a later test
      // relies on that.
      components += (components.empty() ? "" : ", ") + std::string("{\"id\": ") +
                    std::to_string(40 + components.size()) + ", \"model\": \"" + part + "\"}";
    }
    folder_.write("models/" + name, "{\"components\": [" + components + "]}");
  }

  // Converts a model from the folder "models" into the folder "out". No signal is ignored by the
  // host's process. Returns its status.
  int run(const std::string& model, const std::string& options = "",
          const std::string& environment = "") {
    // The job file has one line with the options, the output folder and the model. Each call
    // overwrites it, so this function can't be used for jobs that run at the same time. Options of
    // the test come first, and `folder_.path` must end with a slash for these paths to work.
    folder_.write("jobs",
                  options + " -p" + folder_.path + "out " + folder_.path + "models/" + model);
    // "exec" replaces the shell, so its status shows a signal that ended the host.
    const int status =
        system(("cd " + folder_.path +
                " && exec env --default-signal KSTEL_HOME=" INSTALLATION " KSTELTARNBATCHFILE=" +
                folder_.path + "jobs " + environment + " " HOST " " PLUGIN " >log 2>&1 </dev/null")
                   .c_str());
    // The log is read even if the job failed or was killed, because the assertions print it and
    // many tests search it for messages. It holds the output of the latest job only, as the shell
    // truncates the file each time.
    log_ = folder_.read("log");
    // This is the wait status of `system`, not a plain exit code. It is 0 only if the host ended
    // normally with code 0, so both a failure and a signal give another value.
    return status;
  }

  // Returns all written files, including hidden ones.
  Files written() const {
    Files files;
    // A job that fails early may leave no output folder at all, and the iterator below would throw
    // for a missing folder. Such a job counts as one without results.
    if (!folder_.has("out")) return files;
    for (const auto& entry : fs::recursive_directory_iterator(folder_.path + "out")) {
      // Folders are left out, so an empty folder that remains isn't visible in the map. A test
      // that cares about this must look for it itself.
      if (entry.is_directory()) continue;
      // Names are relative to "out" and include subfolders, as in "sub/vice.kss". Equal maps
      // therefore mean the same tree of files with the same contents.
      const std::string name = fs::relative(entry.path(), folder_.path + "out");
      files[name] = folder_.read("out/" + name);
    }
    return files;
  }

  const TestFolder folder_;
  // Output of the latest job, set by `run`. An assertion about messages must come before the next
  // call.
  std::string log_;
};

// Kills the job before each of its changes to a folder and before each lock.
TEST_F(Results, AJobThatIsKilledLeavesTheEarlierResultOrTheNewOne) {
  ASSERT_EQ(run("frame.asm"), 0) << log_;
  const Files before = written();
  // Both sizes, the number of parts and their order change. A mixture of old and new files then
  // equals neither `before` nor `after`, even where the file names are the same.
  writePart("wedge.prt", 41);
  writePart("lid.prt", 31);
  writeAssembly("frame.asm", {"lid.prt", "wedge.prt"});
  ASSERT_EQ(run("frame.asm"), 0) << log_;
  const Files after = written();
  ASSERT_THAT(after, UnorderedElementsAre(Key("frame.kss"), Key("frame.ol"), Key("frame_2.ol")));

  for (const int number : {SIGKILL, SIGTERM, SIGINT, SIGHUP}) {
    // SIGKILL and SIGTERM are tried at each step from 1 until a job gets through. For SIGINT and
    // SIGHUP the count starts at 4 and stops at 6, so only steps 5 and 6 are tried, which keeps
    // the test short.
    const bool everywhere = number == SIGKILL || number == SIGTERM;
    bool killed = true;
    int step = everywhere ? 0 : 4;
    int kept = 0;
    while (killed && (everywhere || step < 6)) {
      // The step is advanced inside this trace message, so the loop depends on it. The first job
      // of a signal that is tried everywhere is killed at step 1.
      SCOPED_TRACE("signal " + std::to_string(number) + ", step " + std::to_string(++step));
      fs::remove_all(folder_.path + "out");
      // Each attempt starts from the complete earlier result, whatever the previous attempt left
      // behind.
      for (const auto& [name, content] : before) folder_.write("out/" + name, content);
      const int status =
          run("frame.asm", "",
              "ASAN_OPTIONS=verify_asan_link_order=0 LD_PRELOAD=" KILL_AT " KILL_BY=" +
                  std::to_string(number) + " KILL_AT=" + std::to_string(step));
      // Status 0 means that the job finished before it reached the given step, so there are no
      // more places to try. The loop then ends after the checks below.
      killed = status != 0;
      // A job that fails for another reason also has a status other than 0 and would keep the loop
      // running. This limit ends it.
      ASSERT_LT(step, 100);
      // A process can handle the other signals and tidy up before it ends. So the folder must
      // already hold exactly one of the two results, without any remains.
      if (number != SIGKILL) {
        const Files files = written();
        EXPECT_TRUE(files == before || files == after) << log_;
      } else if (folder_.has("out/frame.kss")) {
        // Nothing can run after SIGKILL, so unfinished files may remain and are ignored here. The
        // rest must be complete as soon as the structure file is there. If that is missing, the
        // state is judged only after the next job.
        Files files = written();
        std::erase_if(files,
                      [](const auto& file) { return file.first.starts_with(".unfinished"); });
        EXPECT_TRUE(files == before || files == after);
      }

      // The next job must remove the remains, whatever it converts.
      if (number == SIGKILL) {
        // The next job converts a model that has nothing to do with the assembly. It must still
        // bring the folder back to one of the two complete results.
        EXPECT_EQ(run("pin.prt"), 0) << log_;
        Files files = written();
        // Each call returns 1 if the name was there, so the sum 2 proves that the job has written
        // both of its files. Erasing them leaves what belongs to the assembly.
        EXPECT_EQ(files.erase("pin.kss") + files.erase("pin.ol"), 2u);
        EXPECT_TRUE(files == before || files == after);
        // Counts the steps after which the earlier result came back. More than two are expected
        // below, as a test in which the new result won each time would not show that the old one
        // can be restored.
        kept += files == before;
      }
    }
    // The last attempt is the one that succeeds. With all steps tried, more than 8 means that at
    // least eight jobs were killed before it. With SIGINT and SIGHUP, going beyond 5 means that
    // the job at step 5 was killed.
    EXPECT_GT(step, everywhere ? 8 : 5) << "the job was never killed";
    EXPECT_TRUE(number != SIGKILL || kept > 2);
  }
}

// The killed jobs leave an incomplete package, and the models that were gathered for it.
TEST_F(Results, TheNextJobClearsWhatAKilledOneGathered) {
  // The host gets a temporary folder of its own through TEMP, so whatever is left in it must come
  // from these jobs.
  const std::string temporary = folder_.path + "temporary";
  fs::create_directories(temporary);
  const std::string options = "-Dradapter/outputKsz 1 -Dradapter/outputSource 1";
  bool killed = true;
  // Steps 4, 13, 22 and so on are a sample, since a job that also packs files takes many more
  // steps. As above, the first job that survives ends the loop.
  for (int step = 4; killed; step += 9) {
    SCOPED_TRACE("step " + std::to_string(step));
    killed =
        run("frame.asm", options,
            "TEMP=" + temporary +
                " ASAN_OPTIONS=verify_asan_link_order=0 LD_PRELOAD=" KILL_AT " KILL_BY=9 KILL_AT=" +
                std::to_string(step)) != 0;
    ASSERT_LT(step, 200);
    // This job has none of the packing options, yet it must clear the temporary folder that the
    // killed job has used.
    EXPECT_EQ(run("pin.prt", "", "TEMP=" + temporary), 0) << log_;
    EXPECT_TRUE(fs::is_empty(temporary));
    // The output folder isn't emptied between the rounds, so remains of any earlier round would
    // show up here too. Hidden files are listed as well, because the iterator doesn't skip them.
    for (const auto& entry : fs::directory_iterator(folder_.path + "out")) {
      EXPECT_THAT(entry.path().filename(),
                  testing::AnyOf("pin.kss", "pin.ol", "frame.ksz", "frame.kso"));
    }
  }
  // The last job of the loop wasn't killed, so its package must exist. Without this check, the
  // test would also pass if no package were ever made.
  EXPECT_TRUE(folder_.has("out/frame.ksz"));
}

// One part gets another size and the other can't be found. If the job had replaced anything before
// it failed, the new size would make the difference visible. The log must not announce an output
// file either.
TEST_F(Results, AFailedJobLeavesTheEarlierResult) {
  ASSERT_EQ(run("frame.asm"), 0) << log_;
  const Files before = written();
  writePart("wedge.prt", 41);
  writeAssembly("frame.asm", {"wedge.prt", "nowhere.prt"});
  EXPECT_NE(run("frame.asm"), 0);
  EXPECT_TRUE(written() == before);
  EXPECT_THAT(log_, testing::Not(HasSubstr("Output file: ")));
}

// The model frame_2.asm has a name that collides with the numbered shapes of frame.asm, whose
// second shape is called frame_2.ol. Neither model may take over a file of the other.
TEST_F(Results, ModelsKeepTheirShapesToThemselves) {
  writeAssembly("frame_2.asm", {"pin.prt"});
  ASSERT_EQ(run("frame.asm"), 0) << log_;
  const Files frame = written();
  ASSERT_EQ(run("frame_2.asm"), 0) << log_;
  const Files both = written();
  EXPECT_THAT(both, testing::IsSupersetOf(frame));
  // The second assembly has a single part, so it adds one structure file and one shape.
  EXPECT_EQ(both.size(), frame.size() + 2);

  // Each model keeps its file names when it is converted again.
  ASSERT_EQ(run("frame_2.asm"), 0) << log_;
  ASSERT_EQ(run("frame.asm"), 0) << log_;
  // The order of the two jobs is reversed here, so the names must not depend on which model was
  // converted last.
  EXPECT_TRUE(written() == both);

  // Another model with the same output name replaces the first result, and a message says so.
  writePart("frame.prt", 7);
  ASSERT_EQ(run("frame.prt"), 0) << log_;
  EXPECT_THAT(log_, HasSubstr("frame.kss replaces the result of another model: frame.asm"));
  // Of the six files, the four of frame.asm disappear, namely its structure and three shapes. The
  // two of frame.prt take their place: 6 - 4 + 2 = 4.
  EXPECT_EQ(written().size(), 4u);
  EXPECT_FALSE(both.count("frame_4.ol"));
  // The new shape doesn't reuse a name of the result that it replaces. Numbers up to 3 belonged to
  // the assembly, so the next is 4.
  EXPECT_THAT(written(), testing::Contains(Key("frame_4.ol")));
}

// Earlier versions let several models share a shape file, so both structure files name
// "frame_2.ol".
TEST_F(Results, ASharedShapeStaysWithTheModelOfItsName) {
  writeAssembly("frame_2.asm", {"pin.prt"});
  ASSERT_EQ(run("frame_2.asm"), 0) << log_;
  const Files second = written();
  ASSERT_THAT(second, UnorderedElementsAre(Key("frame_2.kss"), Key("frame_2.ol")));
  fs::remove_all(folder_.path + "out");
  ASSERT_EQ(run("frame.asm"), 0) << log_;
  // Copying the files of frame_2.asm over those of frame.asm gives the shared state: the copied
  // frame_2.ol replaces the second shape of frame.asm, while both structure files still name it.
  for (const auto& [name, content] : second) folder_.write("out/" + name, content);

  writeAssembly("frame.asm", {"wedge.prt", "lid.prt"});
  ASSERT_EQ(run("frame.asm"), 0) << log_;
  EXPECT_THAT(written(), testing::IsSupersetOf(second));
  // The two shapes of the shorter assembly are frame.ol and frame_3.ol. Number 2 is skipped
  // because it stays with frame_2.asm, although the structure of frame.asm named it too.
  EXPECT_THAT(written(), UnorderedElementsAre(Key("frame.kss"), Key("frame.ol"), Key("frame_3.ol"),
                                              Key("frame_2.kss"), Key("frame_2.ol")));
}

// If there is no structure file that can be read again, a list stores to which model the shapes
// belong.
TEST_F(Results, WithoutAStructureFileAModelKeepsItsNamesToo) {
  for (const std::string options : {"-Dradapter/outputAssembly 0", "-Dradapter/outputKStel 700"}) {
    SCOPED_TRACE(options);
    fs::remove_all(folder_.path + "out");
    writeAssembly("frame.asm", {"wedge.prt", "lid.prt", "pin.prt"});
    ASSERT_EQ(run("frame.asm"), 0) << log_;
    // A normal result with shapes 1 to 3 comes first. The jobs with `options` must not touch it,
    // so their own shapes get the numbers 4 to 6.
    const Files whole = written();
    ASSERT_EQ(run("frame.asm", options), 0) << log_;
    const Files before = written();
    EXPECT_THAT(before, testing::IsSupersetOf(whole));
    EXPECT_THAT(before, testing::AllOf(testing::Contains(Key("frame_4.ol")),
                                       testing::Contains(Key("frame_6.ol"))));
    ASSERT_EQ(run("frame.asm", options), 0) << log_;
    EXPECT_TRUE(written() == before);
    EXPECT_THAT(log_, testing::Not(HasSubstr("replaces")));

    writePart("pin.prt", 6);
    // Now the model needs one shape instead of three. Its first name, frame_4.ol, is used again
    // with new content and the others are removed, while the normal result stays as it was. This
    // only works if the job knows which shapes are its own.
    writeAssembly("frame.asm", {"pin.prt"});
    ASSERT_EQ(run("frame.asm", options), 0) << log_;
    EXPECT_THAT(written(), testing::IsSupersetOf(whole));
    EXPECT_NE(written()["frame_4.ol"], before.at("frame_4.ol"));
    EXPECT_FALSE(written().count("frame_5.ol"));
    // The next round expects the original part, and only the assembly is written again at its
    // start.
    writePart("pin.prt", 5);
  }

  // Shapes of other models must remain, even if the model would have the same structure file.
  const std::string onlyShapes = "-Dradapter/outputAssembly 0";
  writePart("frame.prt", 7);
  fs::remove_all(folder_.path + "out");
  ASSERT_EQ(run("frame.prt", onlyShapes), 0) << log_;
  // At this point frame.asm contains only pin.prt from the loop above, so each model has one
  // shape. The part was first and has frame.ol, which leaves frame_2.ol to the assembly.
  ASSERT_EQ(run("frame.asm", onlyShapes), 0) << log_;
  const Files both = written();
  EXPECT_THAT(both, testing::AllOf(testing::Contains(Key("frame.ol")),
                                   testing::Contains(Key("frame_2.ol"))));
  ASSERT_EQ(run("frame.prt", onlyShapes), 0) << log_;
  EXPECT_TRUE(written() == both);
}

// All listings have the same file name, so a new one replaces the first together with its shapes.
TEST_F(Results, AnotherListingTakesTheShapesOfTheFirstAlong) {
  const std::string options = "-Dradapter/outputKStel 0 -Dradapter/outputQAVConnect 1";
  ASSERT_EQ(run("frame.asm", options), 0) << log_;
  const Files frame = written();
  // The listing has the fixed name "_ps", while its shapes are named after the model. The superset
  // leaves room for the hidden list of shapes, which the exact comparison further down names.
  EXPECT_THAT(frame, testing::IsSupersetOf({Key("_ps"), Key("frame.gbf"), Key("frame_3.gbf")}));
  ASSERT_EQ(run("frame.asm", options), 0) << log_;
  EXPECT_TRUE(written() == frame);
  EXPECT_THAT(log_, testing::Not(HasSubstr("replaces")));
  ASSERT_EQ(run("pin.prt", options), 0) << log_;
  EXPECT_THAT(log_, HasSubstr("out/_ps replaces the result of another model: frame.asm"));
  EXPECT_THAT(written(), UnorderedElementsAre(Key("_ps"), Key("pin.gbf"), Key("._ps.shapes")));

  const std::string linked = options + " -Dradapter/outputLink 1";
  // With linked files, one job writes several listings to the same name, so it has to warn that
  // only the last remains. An output folder for each name avoids the clash, and the loop below
  // expects no warning then, with or without a package.
  ASSERT_EQ(run("frame.asm", linked), 0) << log_;
  EXPECT_THAT(log_, HasSubstr("out/_ps: only the last listing stays"));
  for (const char* package : {"", " -Dradapter/outputKsz 1"}) {
    ASSERT_EQ(run("frame.asm", linked + " -Dradapter/outPathAddOutName 1" + package), 0) << log_;
    EXPECT_THAT(log_, testing::Not(HasSubstr("listing stays")));
  }
}

// Each job must use its own file names and refer to its own models, whichever job is first.
TEST_F(Results, JobsThatRunAtOnceInOneFolderGetAlong) {
  writeAssembly("frame_2.asm", {"pin.prt", "lid.prt"});
  std::string command = "export TEMP=" + folder_.path + "; cd $TEMP; ";
  const int kRounds = 10;
  // Two jobs run at once in each round and share the temporary folder, but each round has an
  // output folder of its own. Repeating this gives a clash of the two more chances to happen.
  for (int round = 0; round < kRounds; round++) {
    for (const char* model : {"frame.asm", "frame_2.asm"}) {
      const std::string jobs = "jobs" + std::to_string(round) + model;
      folder_.write(jobs, "-Dradapter/outputSource 1 -p" + folder_.path + "out" +
                              std::to_string(round) + " " + folder_.path + "models/" + model);
      // The shell runs each job in the background together with its "|| echo", so a failure leaves
      // a mark in the file "failed". The final "wait" returns 0 whatever the jobs returned, so the
      // status of `system` alone wouldn't show it. Both jobs append to one log, as truncating
      // would lose lines.
      command += "KSTEL_HOME=" INSTALLATION " KSTELTARNBATCHFILE=" + folder_.path + jobs +
                 " " HOST " " PLUGIN " </dev/null >>log 2>&1 || echo failed >>failed & ";
    }
    command += "wait; ";
  }
  ASSERT_EQ(system(command.c_str()), 0);
  EXPECT_FALSE(folder_.has("failed")) << folder_.read("log");
  for (int round = 0; round < kRounds; round++) {
    const std::string out = folder_.path + "out" + std::to_string(round);
    // The archive is unpacked into a subfolder of `out` only after this count, as that folder
    // would be a tenth entry.
    EXPECT_EQ(std::distance(fs::directory_iterator(out), {}), 9)
        << "2 structures, 5 shapes, 2 archives";
    const std::string models = out + "/models";
    ASSERT_EQ(dfuUnzip((out + "/frame.kso").c_str(), models.c_str(), nullptr, nullptr), 1);
    EXPECT_FALSE(fs::exists(models + "/frame_2.asm")) << "gathered by another job";
  }
}

// The component's model isn't in the host's session, so it is converted after the others.
TEST_F(Results, AComponentThatIsNotLoadedBelongsToTheProduct) {
  // The nested assembly gives lid.prt a colour, and the product uses the same part once more
  // directly. So the part is needed in two places with different looks.
  folder_.write("models/sub.asm", R"({"components": [
      {"id": 1, "model": "lid.prt", "colour": [0, 0, 1]}, {"id": 2, "model": "pin.prt"}]})");
  writeAssembly("frame.asm", {"pin.prt", "sub.asm", "lid.prt"});
  const std::string options = "-Dradapter/outputAsciiED 1";
  ASSERT_EQ(run("frame.asm", options), 0) << log_;
  const Files loaded = written();
  std::string text = folder_.read("models/frame.asm");
  // Sub.asm isn't loaded, but contains lid.prt.
  for (const std::string name : {"\"sub.asm\"", "\"lid.prt\""}) {
    // Adds the flag right after the model name, which stands once in the text. The rest of the
    // file, including the ids, stays the same, so the result must equal that of the loaded product
    // in names and contents.
    text.replace(text.find(name), name.size(), name + ", \"loaded\": false");
  }
  folder_.write("models/frame.asm", text);
  ASSERT_EQ(run("frame.asm", options), 0) << log_;
  EXPECT_TRUE(written() == loaded) << written()["frame.kss"];

  // A component without a file counts as missing, even if the current folder has a file of that
  // name or an earlier job has converted it.
  ASSERT_EQ(run("sub.asm"), 0) << log_;
  // `run` changes to this folder before it starts the host, so the copy lies in the host's current
  // folder. The previous job has also left sub.kss in the output. Neither may stand in for the
  // missing file.
  folder_.write("sub.asm", folder_.read("models/sub.asm"));
  fs::remove(folder_.path + "models/sub.asm");
  EXPECT_NE(run("frame.asm", options), 0);
  EXPECT_THAT(log_, HasSubstr("The file of component SUB.ASM wasn't found"));
  ASSERT_EQ(run("frame.asm", options + " -Dradapter/failErrorList 0"), 0) << log_;
  EXPECT_THAT(written()["frame.kss"], testing::Not(HasSubstr("sub.kss")));
}

// The recipe says whether a job fails when a component is missing, however late that shows.
TEST_F(Results, AComponentThatTheHostRefusesLaterCanBeLeftOut) {
  // A single brace is not valid JSON. The file exists, so the problem shows only when the host
  // tries to retrieve the component, not when the product is loaded.
  folder_.write("models/sub.asm", "{");
  folder_.write("models/frame.asm", R"({"components": [
      {"id": 1, "model": "pin.prt"}, {"id": 2, "model": "sub.asm", "loaded": false}]})");
  for (const std::string options :
       {"-Dradapter/conversionMode 1", "-Dradapter/conversionMode 2", "-Dradapter/outputLink 1"}) {
    SCOPED_TRACE(options);
    fs::remove_all(folder_.path + "out");
    EXPECT_NE(run("frame.asm", options), 0);
    EXPECT_THAT(log_, HasSubstr("Error:56403: Component SUB.ASM is missing: Failure to retrieve"));
    EXPECT_THAT(written(), IsEmpty());
    // The message is the same as for the failing job, but with failErrorList 0 the rest of the
    // product is converted and the status is 0.
    EXPECT_EQ(run("frame.asm", options + " -Dradapter/failErrorList 0"), 0) << log_;
    EXPECT_THAT(log_, HasSubstr("Error:56403: Component SUB.ASM is missing: Failure to retrieve"));
    EXPECT_THAT(written(), testing::Contains(Key("frame.kss")));
    // A linked file of the component is there, since the product refers to it.
    EXPECT_EQ(written().contains("sub.kss"), options.ends_with("outputLink 1"));
  }
}

// The rule for "41/7" reaches through the unloaded pair.asm to the part in it. The state must
// refer to alternate shape 9, the id of LOW in the part, and not to 6, the id of SMALL in the
// product.
TEST_F(Results, StatesShowPartsOfUnloadedAssembliesInTheirRepresentations) {
  folder_.write("models/nut.prt", R"({"solids": [{"id": 10, "box": [9, 9, 9]}], "representations":
    [{"id": 9, "name": "LOW", "changes": {"solids": [{"id": 10, "box": [9, 9, 1]}]}}]})");
  folder_.write("models/pair.asm", R"({"components": [{"id": 7, "model": "nut.prt"}]})");
  folder_.write("models/top.asm", R"({
    "components": [{"id": 41, "model": "pair.asm", "loaded": false}],
    "representations": [{"id": 6, "name": "SMALL", "rules": {"41/7": {"representation": "LOW"}}}]})");
  ASSERT_EQ(run("top.asm", "-rstates.rcp"), 0) << log_;
  EXPECT_THAT(written().at("top.ksa"), HasSubstr("alternate_shape_source=\"9\""));
}

// In CAD a drawing is usually called like the assembly that it shows.
TEST_F(Results, ADrawingAndItsAssemblyLeaveEachOtherAlone) {
  folder_.write("models/frame.drw", R"({"models": ["frame.asm"],
      "sheets": [{"name": "VIEWS", "size": 99, "width": 420, "height": 297}]})");
  folder_.write("models/frame_2.drw", folder_.read("models/frame.drw"));
  // The models of each case are converted in the listed order and share one output folder. The
  // first gets the plain name and the second a number. Since frame_2 is then taken, the drawing
  // frame_2.drw becomes frame_2_2.
  const struct {
    const char* options;
    std::vector<const char*> models;
    std::vector<std::string> results;  // in the order of `models`
  } cases[] = {
      {"-Dradapter/outputDrawing 1",
       {"frame.asm", "frame.drw", "frame_2.drw"},
       {"frame.kss", "frame_2.kss", "frame_2_2.kss"}},
      {"-Dradapter/convDrawingModels 1",
       {"frame.drw", "frame.asm", "frame_2.drw"},
       {"frame.kss", "frame_2.kss", "frame_2_2.kss"}},
      {"-Dradapter/convDrawingModels 1 -Dradapter/outputLink 1",
       {"frame.asm", "frame.drw"},
       {"frame.kss", "frame_2.kss"}},
      {"-Dradapter/convDrawingModels 1 -Dradapter/outputKsz 1",
       {"frame.drw", "frame.asm"},
       {"frame.ksz", "frame_2.ksz"}},
      {"-Dradapter/convDrawingModels 1 -Dradapter/outPathAddOutName 1",
       {"frame.asm", "frame.drw"},
       {"frame/frame.kss", "frame_2/frame_2.kss"}},
      {"-Dradapter/convDrawingModels 1 -Dradapter/outputKStel 0 -Dradapter/outputMockup 700",
       {"frame.asm", "frame.drw"},
       {"frame.vdi", "frame_2.vdi"}},
      {"-Dradapter/outputDrawing 1 -Dradapter/outputKStel 700",
       {"frame.drw", "frame.asm"},
       {"frame.ed", "frame_2.ed"}},
  };
  for (const auto& c : cases) {
    SCOPED_TRACE(c.options);
    fs::remove_all(folder_.path + "out");
    Files before;
    // Each model keeps its names when it is converted again.
    for (const bool isAgain : {false, true}) {
      for (size_t i = 0; i < c.models.size(); i++) {
        ASSERT_EQ(run(c.models[i], c.options), 0) << log_;
        // The line break is part of the search, so a longer name that only begins like the
        // expected one doesn't match.
        EXPECT_THAT(log_, HasSubstr("out/" + c.results[i] + "\n"));
        EXPECT_THAT(log_, testing::Not(HasSubstr("replaces")));
        const Files after = written();
        // In the first round each job may only add files, and those of the earlier jobs keep their
        // contents. In the second round the number of files must stay the same, which shows that
        // no model has moved to a new name.
        if (isAgain) {
          EXPECT_EQ(after.size(), before.size());
        } else {
          EXPECT_THAT(after, testing::IsSupersetOf(before));
        }
        before = after;
      }
    }
  }

  // A name that somebody has chosen is used as it is.
  ASSERT_EQ(run("frame.drw", "-Dradapter/outputDrawing 1 -oframe"), 0) << log_;
  EXPECT_THAT(log_, HasSubstr("out/frame.kss\n"));
}

// The product frame.asm and its part frame.prt would both be called frame.kss. The product keeps
// that name, so the part becomes frame_2.kss with the shape frame_2.ol, and the product has to
// refer to the changed name.
TEST_F(Results, StructureFilesOfOneJobNeverShareAName) {
  writePart("frame.prt", 7);
  writeAssembly("frame.asm", {"frame.prt", "pin.prt"});
  const std::string options = "-Dradapter/outputLink 1 -Dradapter/outputAsciiED 1";
  ASSERT_EQ(run("frame.asm", options), 0) << log_;
  const Files files = written();
  EXPECT_THAT(files, UnorderedElementsAre(Key("frame.kss"), Key("frame_2.kss"), Key("frame_2.ol"),
                                          Key("pin.kss"), Key("pin.ol")));
  EXPECT_THAT(files.at("frame.kss"), HasSubstr("name=\"lib_frame.prt\" file_name=\"frame_2.kss\""));
  EXPECT_THAT(files.at("frame_2.kss"), HasSubstr("shape_source file_name=\"frame_2.ol\""));
}

// Each assembly contains another instance of the same family table.
TEST_F(Results, LinkedFilesOfOtherModelsStay) {
  // The two instances have the same sections but differ in length, 80 and 40. Both are stored in
  // bolt.prt and so ask for the name bolt.kss, although their contents differ.
  folder_.write("models/bolt.prt", R"({
      "solids": [{"id": 10, "box": [4, 4, 20]}],
      "instances": {"BOLT_L": {"solids": [{"id": 10, "box": [4, 4, 80]}]},
                    "BOLT_M": {"solids": [{"id": 10, "box": [4, 4, 40]}]}}})");
  for (const std::string member : {"BOLT_L", "BOLT_M"}) {
    folder_.write(
        "models/with_" + member + ".asm",
        R"({"components": [{"id": 1, "model": "bolt.prt", "instance": ")" + member + "\"}]}");
  }
  const std::string options = "-Dradapter/outputLink 1 -Dradapter/outputAsciiED 1";
  ASSERT_EQ(run("with_BOLT_L.asm", options), 0) << log_;
  const Files first = written();
  ASSERT_THAT(first, testing::Contains(Key("bolt.kss")));
  ASSERT_EQ(run("with_BOLT_M.asm", options), 0) << log_;
  const Files both = written();
  EXPECT_THAT(both, testing::IsSupersetOf(first));
  // The first assembly already uses bolt.kss for BOLT_L. Overwriting it would put the wrong bolt
  // into that product, so BOLT_M gets a file with a number.
  EXPECT_THAT(both.at("with_bolt_m.kss"), HasSubstr("file_name=\"bolt_2.kss\""));
  EXPECT_THAT(both.at("bolt_2.kss"), HasSubstr("name=\"bolt_m.prt\""));

  // Each model keeps its file names when it is converted again.
  for (const char* model : {"with_BOLT_M.asm", "with_BOLT_L.asm"}) {
    // The assembly that came second is now converted first. It must find bolt_2.kss again instead
    // of claiming the plain name.
    ASSERT_EQ(run(model, options), 0) << log_;
    EXPECT_TRUE(written() == both) << model;
    EXPECT_THAT(log_, testing::Not(HasSubstr("replaces")));
  }
}

// A product that paints a face of a linked file finds it by its id, whoever wrote the file last.
TEST_F(Results, LinkedFilesKeepTheFacesThatOtherProductsPaint) {
  // Component 41 is the assembly, 40 its first part wedge.prt, and 11 the face in the plane z = 0
  // of that part.
  folder_.write("models/top.asm", R"({"components": [{"id": 41, "model": "frame.asm"}],
    "overrides": [{"on": "41/40 face 11", "colour": [0, 0, 1]}]})");
  const std::string options = "-Dradapter/outputLink 1 -Dradapter/outputAsciiOL 1";
  // The second job writes wedge.ol without knowing that another product paints the face. The id
  // must be in the file all the same, or the link from top.asm would point to nothing.
  for (const char* model : {"top.asm", "frame.asm"}) {
    ASSERT_EQ(run(model, options), 0) << log_;
    EXPECT_THAT(written().at("wedge.ol"), HasSubstr("\"A11\"")) << model;
  }
}

// Only representations refer to some of the model's shapes.
TEST_F(Results, AModelWithStatesKeepsItsNamesToo) {
  // The copy goes into the existing folder of models. Without an option to overwrite, it throws if
  // a file of the example has the name of a model from `SetUp`.
  fs::copy(INSTALLATION "/../examples/vice", folder_.path + "models", fs::copy_options::recursive);
  const std::string options = "-rstates.rcp -osub/vice -Dradapter/outputAsciiED 1";
  ASSERT_EQ(run("vice.asm", options), 0) << log_;
  const Files before = written();
  // The shape vice_6.ol is named by an alternate source. A repeated job must also count such names
  // as its own, or its shapes would get new numbers.
  EXPECT_THAT(before.at("sub/vice.kss"),
              HasSubstr("<alternate_shape_source id=\"1\" file_name=\"vice_6.ol\""));
  ASSERT_EQ(run("vice.asm", options), 0) << log_;
  EXPECT_TRUE(written() == before);
}

// A representation can show a sub-assembly in one of its own, even if that isn't in memory.
TEST_F(Results, RepresentationsReachIntoSubAssemblies) {
  folder_.write("models/nut.prt", R"({"solids": [{"id": 10, "box": [9, 9, 9]}], "representations":
    [{"id": 9, "name": "LOW", "changes": {"solids": [{"id": 10, "box": [9, 9, 1]}]}}]})");
  folder_.write("models/pair.asm", R"({
    "components": [{"id": 7, "model": "nut.prt"}, {"id": 8, "model": "pin.prt"}],
    "representations": [{"id": 5, "name": "HALF",
                         "rules": {"7": {"representation": "LOW"}, "8": "exclude"}}]})");
  // The sub-assembly is tried both in memory and not, each time in three conversion modes. The
  // result must be the same six times: component 8 is hidden, because HALF excludes it.
  for (const char* loaded : {"false", "true"}) {
    folder_.write("models/top.asm",
                  std::string(R"({"components": [{"id": 41, "model": "pair.asm", "loaded": )") +
                      loaded + R"(}], "representations": [
      {"id": 6, "name": "SMALL", "rules": {"41": {"representation": "HALF"}}}]})");
    for (const char* mode : {"0", "1", "2"}) {
      SCOPED_TRACE(std::string("loaded ") + loaded + ", mode " + mode);
      ASSERT_EQ(run("top.asm", "-rstates.rcp -Dradapter/conversionMode " + std::string(mode)), 0)
          << log_;
      EXPECT_THAT(written().at("top.ksa"), HasSubstr("<component id=\"8\">\n"
                                                     "          <visible self=\"false\""));
    }
  }

  // An attribute for one occurrence makes the job load that sub-assembly with the product.
  const std::string before = written().at("top.ksa");
  folder_.write("serial.xml", R"(<kss_properties><comp><comp id="41"><comp id="7">
    <propertygroup name="Order"><property name="Serial" value="A1"/></propertygroup>
    </comp></comp></comp></kss_properties>)");
  ASSERT_EQ(run("top.asm",
                "-rstates.rcp -Dradapter/conversionMode 2 -attrxml " + folder_.path + "serial.xml"),
            0)
      << log_;
  EXPECT_EQ(written().at("top.ksa"), before);
}

// Alone, INNER would show pair.asm without its lid, component 7. The outer rule for "4/5" asks for
// NO PIN instead, so component 8 is listed as hidden and 7 isn't mentioned. If the inner rule won,
// it would be the other way round.
TEST_F(Results, AnOuterRepresentationDecidesBeforeAnInnerOne) {
  folder_.write("models/pair.asm", R"({
    "components": [{"id": 7, "model": "lid.prt"}, {"id": 8, "model": "pin.prt"}],
    "representations": [{"id": 1, "name": "NO LID", "rules": {"7": "exclude"}},
                        {"id": 2, "name": "NO PIN", "rules": {"8": "exclude"}}]})");
  folder_.write("models/mid.asm", R"({"components": [{"id": 5, "model": "pair.asm"}],
    "representations": [{"id": 3, "name": "INNER", "rules": {"5": {"representation": "NO LID"}}}]})");
  folder_.write("models/top.asm", R"({"components": [{"id": 4, "model": "mid.asm"}],
    "representations": [{"id": 6, "name": "OUTER", "rules": {
      "4": {"representation": "INNER"}, "4/5": {"representation": "NO PIN"}}}]})");
  for (const char* mode : {"1", "2"}) {
    SCOPED_TRACE(mode);
    ASSERT_EQ(run("top.asm", "-rstates.rcp -Dradapter/conversionMode " + std::string(mode)), 0)
        << log_;
    EXPECT_THAT(written().at("top.ksa"), HasSubstr("<component id=\"8\">"));
    EXPECT_THAT(written().at("top.ksa"), testing::Not(HasSubstr("<component id=\"7\">")));
  }
}

// Each item of a combined state can hide a component.
TEST_F(Results, AStyleShowsNothingThatARepresentationHides) {
  // The representation hides component 8 in both copies of pair.asm. The style tries to show the
  // one at 41/8 and hides 42 as a whole. In the combined state, 8 must stay hidden and 42 must be
  // hidden as well.
  folder_.write("models/pair.asm", R"({
    "components": [{"id": 7, "model": "lid.prt"}, {"id": 8, "model": "pin.prt"}],
    "representations": [{"id": 5, "name": "HALF", "rules": {"8": "exclude"}}]})");
  folder_.write("models/top.asm", R"({
    "components": [{"id": 41, "model": "pair.asm"}, {"id": 42, "model": "pair.asm"}],
    "representations": [{"id": 6, "name": "SMALL", "rules": {"41": {"representation": "HALF"},
                                                             "42": {"representation": "HALF"}}}],
    "styles": [{"id": 1, "name": "BOTH", "rules": {"41/8": "show", "42": "hide"}}],
    "combined": [{"id": 99, "name": "SHOP", "representation": "SMALL", "style": "BOTH"}]})");
  for (const char* mode : {"1", "2"}) {
    SCOPED_TRACE(mode);
    ASSERT_EQ(run("top.asm", "-rstates.rcp -Dradapter/conversionMode " + std::string(mode)), 0)
        << log_;
    const std::string state = written().at("top_2.ksa");
    EXPECT_THAT(state, HasSubstr("SHOP"));
    EXPECT_THAT(state, HasSubstr("<component id=\"8\">\n          <visible self=\"false\""));
    // The number of spaces before the tag depends on the depth of the component: eight for one
    // directly in the product, ten for one in a sub-assembly.
    EXPECT_THAT(state, HasSubstr("<component id=\"42\">\n        <visible self=\"false\""));
  }
}

// With linked files and one model in memory, only the representations of parts can be shown.
TEST_F(Results, RepresentationsReachLinkedParts) {
  folder_.write("models/nut.prt", R"({"solids": [{"id": 10, "box": [9, 9, 9]}], "representations":
    [{"id": 9, "name": "LOW", "changes": {"solids": [{"id": 10, "box": [9, 9, 1]}]}}]})");
  folder_.write("models/pair.asm", R"({"components": [{"id": 8, "model": "nut.prt"}],
    "representations": [{"id": 5, "name": "HALF", "rules": {"8": "exclude"}}]})");
  folder_.write("models/top.asm", R"({
    "components": [{"id": 41, "model": "nut.prt"}, {"id": 42, "model": "pair.asm"}],
    "representations": [{"id": 6, "name": "SMALL", "rules": {"41": {"representation": "LOW"}}},
                        {"id": 7, "name": "TINY", "others": "exclude",
                         "rules": {"42": {"representation": "HALF"}}}]})");
  for (const char* mode : {"1", "2"}) {
    SCOPED_TRACE(mode);
    ASSERT_EQ(run("top.asm", "-rstates.rcp -Dradapter/outputLink 1 -Dradapter/conversionMode " +
                                 std::string(mode)),
              0)
        << log_;
    EXPECT_THAT(written().at("top.ksa"), HasSubstr("alternate_shape_source=\"9\""));
    EXPECT_THAT(log_, testing::Not(HasSubstr("SimpRep \"SMALL\"")));
    // SMALL only changes a part, which works in both modes. TINY needs a representation of a
    // linked assembly, and a message about it is expected in mode 2 but not in mode 1.
    EXPECT_EQ(log_.find("SimpRep \"TINY\"") != std::string::npos, *mode == '2');
    // TINY excludes everything that has no rule of its own. Component 42 has one, so it must be
    // marked as visible in both modes, even when its inner representation can't be shown.
    EXPECT_THAT(written().at("top_2.ksa"), HasSubstr("<component id=\"42\">\n"
                                                     "        <visible self=\"true\""));
  }
}

// The host may load the assemblies between the product and what its representation leaves out late.
TEST_F(Results, ARepresentationLeavesOutComponentsOfUnloadedAssemblies) {
  folder_.write("models/pair.asm", R"({"components": [
    {"id": 7, "model": "lid.prt"}, {"id": 8, "model": "pin.prt", "loaded": false}]})");
  folder_.write("models/mid.asm",
                R"({"components": [{"id": 5, "model": "pair.asm", "loaded": false}]})");
  // The rule names a part two levels down, below an assembly that isn't loaded. Its neighbour
  // pin.prt isn't loaded either but must appear, so leaving out the whole assembly would be wrong.
  folder_.write("models/top.asm", R"({"components": [{"id": 4, "model": "mid.asm"}],
    "representations": [{"id": 6, "name": "BARE", "rules": {"4/5/7": "exclude"}}]})");
  ASSERT_EQ(run("top.asm", "-Dradapter/formName BARE -Dradapter/outputAsciiED 1"), 0) << log_;
  EXPECT_THAT(written().at("top.kss"), HasSubstr("pin.prt"));
  EXPECT_THAT(written().at("top.kss"), testing::Not(HasSubstr("lid.prt")));
  // With "-d 2", the structure refers to pair.kss instead of containing the parts of that
  // assembly.
  ASSERT_EQ(run("top.asm", "-Dradapter/formName BARE -Dradapter/outputAsciiED 1 -d 2"), 0) << log_;
  EXPECT_THAT(written().at("top.kss"), HasSubstr("pair.kss")) << "left to another job";
}

// A component that stands in for others is hidden otherwise.
TEST_F(Results, ANamedRepresentationShowsWhatStandsIn) {
  // DUMMY replaces component 40 by 43. Since the job converts only this representation, 43 must be
  // visible without any mark that hides it, in the structure as well as in the scene.
  folder_.write("models/top.asm", R"({
    "components": [{"id": 40, "model": "lid.prt"}, {"id": 43, "model": "pin.prt", "substitute": true}],
    "representations": [{"id": 1, "name": "DUMMY", "rules": {"40": {"component": "43"}}}]})");
  ASSERT_EQ(run("top.asm",
                "-Dradapter/formName DUMMY -Dradapter/outputAsciiED 1"
                " -Dradapter/outputMockup 700"),
            0)
      << log_;
  EXPECT_THAT(written().at("top.kss"), HasSubstr("id=\"43\""));
  EXPECT_THAT(written().at("top.kss"), testing::Not(HasSubstr("hide_self")));
  EXPECT_THAT(written().at("top.vdi"), testing::Not(HasSubstr("State {Off}")));
}

// Each case pairs options with the file that the log must name as the main output and the shape
// that belongs to it. The options put both into a subfolder or, without a structure file, make the
// shape itself the main output.
TEST_F(Results, TheMainOutputIsThereWithItsShapes) {
  const struct {
    const char* options;
    const char* main;
    const char* shape;
  } cases[] = {
      {"", "lid.kss", "lid.ol"},
      {"-osub/thing", "sub/thing.kss", "sub/thing.ol"},
      {"-Dradapter/outPathAddOutName 1", "lid/lid.kss", "lid/lid.ol"},
      {"-Dradapter/edNameAddSingleSource 1", "models/lid.kss", "models/lid.ol"},
      {"-Dradapter/outputAssembly 0", "lid.ol", "lid.ol"},
  };
  for (const auto& c : cases) {
    SCOPED_TRACE(c.options);
    fs::remove_all(folder_.path + "out");
    EXPECT_EQ(run("lid.prt", std::string("-Dradapter/outputAsciiED 1 ") + c.options), 0) << log_;
    EXPECT_THAT(log_, HasSubstr("Output file: " + folder_.path + "out/" + c.main + "\n"));
    const Files files = written();
    ASSERT_THAT(files,
                testing::AllOf(testing::Contains(Key(c.main)), testing::Contains(Key(c.shape))));
    if (std::string(c.main).ends_with(".kss")) {
      // The structure names its shape without a folder, even if both lie in a subfolder. So the
      // pair must stay together in one folder to be usable.
      const std::string shape = fs::path(c.shape).filename();
      EXPECT_THAT(files.at(c.main), HasSubstr("shape_source file_name=\"" + shape + "\""));
    }
  }
  fs::remove_all(folder_.path + "out");
  // A recipe that selects neither a structure nor shapes must fail with a message instead of
  // succeeding without a result.
  for (const char* nothing :
       {"-Dradapter/outputKStel 0", "-Dradapter/outputAssembly 0 -Dradapter/outputShape 0"}) {
    EXPECT_NE(run("lid.prt", nothing), 0) << nothing;
    EXPECT_THAT(log_, HasSubstr("The recipe selects no output"));
    EXPECT_THAT(written(), IsEmpty());
  }
}

// In scenes, the triangles have these colours themselves. A component's colour would cover them.
TEST_F(Results, AScenePaintsNoComponentOverItsPaintedFaces) {
  folder_.write("models/pair.asm", R"({"components": [
    {"id": 7, "model": "lid.prt", "colour": [0, 1, 0]}, {"id": 8, "model": "pin.prt"}]})");
  // `top` is pasted into the middle of the assembly's JSON, so it closes the component and opens
  // the override, and the face number follows. In the first case the colour comes from the
  // sub-assembly 41, in the second from the component lid.prt itself.
  const struct {
    const char* top;
    const char* painted;  // the component with the painted face
  } cases[] = {{R"("colour": [1, 0, 0]}], "overrides": [{"on": "41/8)", "PIN"},
               {R"("at": [0, 0, 9]}], "overrides": [{"on": "41/7)", "LID"}};
  for (const auto& c : cases) {
    SCOPED_TRACE(c.top);
    folder_.write("models/top.asm", R"({"components": [{"id": 41, "model": "pair.asm", )" +
                                        std::string(c.top) +
                                        R"( face 11", "colour": [0, 0, 1]}]})");
    ASSERT_EQ(run("top.asm", "-Dradapter/outputMockup 700"), 0) << log_;
    const std::string scene = written().at("top.vdi");
    const size_t component = scene.find("Name=\"" + std::string(c.painted) + "\"");
    ASSERT_NE(component, std::string::npos);
    // Cuts out the text from the component's name to the next assembly, so a material of another
    // component doesn't count. If no assembly follows, `substr` takes the rest of the text.
    const std::string itself =
        scene.substr(component, scene.find("Assembly (", component) - component);
    EXPECT_THAT(itself, testing::Not(HasSubstr("FrontMaterial")));
  }
}

// An assembly can give a component sizes of its own, which the component's file doesn't have.
TEST_F(Results, AFlexibleComponentThatIsNotLoadedKeepsItsOwnForm) {
  // Both components use lid.prt with size 30, but the second moves a corner to 77. The structure
  // shows this as 0.077. Loading the part from its file later would lose the change and give 0.03.
  folder_.write("models/frame.asm", R"({"components": [{"id": 1, "model": "lid.prt"},
    {"id": 2, "model": "lid.prt", "loaded": false, "changes": {
      "points": [[0, 0, 0], [77, 0, 0], [0, 30, 0], [0, 0, 30]]}}]})");
  for (const char* mode : {"0", "1", "2"}) {
    SCOPED_TRACE(mode);
    ASSERT_EQ(run("frame.asm",
                  "-Dradapter/outputAsciiED 1 -Dradapter/conversionMode " + std::string(mode)),
              0)
        << log_;
    EXPECT_THAT(written().at("frame.kss"), HasSubstr("bbox=\"0,0,0,0.077"));
  }
}

// A job without a package provides the files to compare with. The package must contain exactly
// these, so the options that add folders must not change what is inside it.
TEST_F(Results, APackageHoldsTheWholeProductOrIsNotMade) {
  ASSERT_EQ(run("frame.asm"), 0) << log_;
  const Files loose = written();
  fs::remove_all(folder_.path + "out");
  // A file that no job has written must survive, although the package is put into the same folder.
  folder_.write("out/notes", "mine");
  const std::string folders = " -Dradapter/outPathAddOutName 1 -Dradapter/outPathAddMockup 1";
  ASSERT_EQ(run("frame.asm", "-Dradapter/outputKsz 1" + folders), 0) << log_;
  EXPECT_THAT(written(), UnorderedElementsAre(Key("notes"), Key("frame.ksz")));
  EXPECT_THAT(log_, HasSubstr("Output file: " + folder_.path + "out/frame.ksz\n"));
  const Files before = written();
  // This job fails after it has written the files, but before it packs them.
  EXPECT_NE(run("frame.asm", "-Dradapter/outputKsz 1 -Dradapter/externalProcessPost /bin/false"),
            0);
  EXPECT_TRUE(written() == before) << "that of the earlier job";
  // `written` skips folders, so an empty one left by the failed job would go unnoticed without
  // this loop.
  for (const auto& entry : fs::recursive_directory_iterator(folder_.path + "out")) {
    EXPECT_FALSE(entry.is_directory()) << entry.path() << " is left";
  }
  fs::remove_all(folder_.path + "out");
  // Unpacks the package into an empty output folder, so that `written` can compare it with the
  // loose files in names and contents.
  ASSERT_EQ(dfuUnzip(folder_.write("frame.ksz", before.at("frame.ksz")).c_str(),
                     (folder_.path + "out").c_str(), nullptr, nullptr),
            1);
  EXPECT_TRUE(written() == loose);
}

// Converting the same assembly twice is no replacement, so only the part with the same output name
// leads to the message. It must name the earlier model even though just the package is left in the
// folder. The second case writes to "sub", away from the package that the first one leaves.
TEST_F(Results, APackageSaysWhichModelItReplaces) {
  writePart("frame.prt", 7);
  for (const std::string options :
       {"-Dradapter/outputKsz 1", "-Dradapter/outputKsz 1 -Dradapter/outputLink 1 -osub/frame"}) {
    SCOPED_TRACE(options);
    for (int time = 0; time < 2; time++) {
      ASSERT_EQ(run("frame.asm", options), 0) << log_;
      EXPECT_THAT(log_, testing::Not(HasSubstr("replaces")));
    }
    ASSERT_EQ(run("frame.prt", options), 0) << log_;
    EXPECT_THAT(log_, HasSubstr("frame.ksz replaces the result of another model: frame.asm\n"));
  }
}

}  // namespace
