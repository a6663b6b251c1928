// Runs whole jobs with real structure files. Functions of the test replace the model and its
// writers.

#include "driver/dvcon/finish.h"

#include <gmock/gmock.h>
#include <gtest/gtest.h>
#include <sys/stat.h>

#include <set>
#include <utility>

#include "driver/dvcon/options.h"
#include "driver/dvcon/packages/package_export.h"
#include "driver/dvcon/start.h"
#include "driver/dvcon/state.h"
#include "driver/dvcon/test_home.h"
#include "foundation/dfu/zip.h"
#include "foundation/dpg/error.h"
#include "foundation/dpg/memory.h"
#include "structure/dvf/assembly/assembly.h"
#include "structure/dvf/file.h"
#include "structure/dvf/journal/journal.h"
#include "structure/dvf/names/naming.h"
#include "structure/dvf/names/output_place.h"
#include "structure/dvf/output/writers.h"

namespace {

// SetUp empties this and `components` before each test, but not between two calls of `run` in one
// test, so a second run adds to what the first one left.
std::string steps;       // what happened, in this order
std::string components;  // names of the product's components
// Number of jobs that were answered before the last job's models were closed.
int answered;
// While this isn't empty, `convert` marks each job that collects sources as a package export.
// SetUp doesn't clear it, so a test that fills it must empty it again.
dvconUpdatedFiles packageExport;

// Takes the place of the model reader. It creates the structure file and names the root definition
// after the output, so that `writeStructure` and the tests can tell the jobs apart. If source
// output is on, it also fills the source folder. Returns 1 on success and 0 on failure.
int convert(const char* recipe, const char* file, const char* workspace, const char* part,
            const char* form, const char* outputName, const char* outputDirectory,
            dvfFile** structureFile) {
  *structureFile = dvfFileInit(recipe, file, workspace, part, form, outputName, outputDirectory);
  if (!*structureFile) return 0;
  dvfAssemblySetName((*structureFile)->rootDefinition, (*structureFile)->outputName);
  if ((*structureFile)->outputFlags & DVF_OUTPUT_SOURCE) {
    const dpgOwned<char> folder(dvfFileSourceOutputPath(*structureFile));
    // Each file holds its own name. "other" belongs to no package, so a package export must leave
    // it out of the archive, while a plain source archive contains it.
    for (const char* name : {"good.prt", "bolt.prt", "other"}) {
      std::ofstream(std::string(folder.get()) + name) << name;
    }
    if (!packageExport.empty()) {
      (*structureFile)->stateFlags |= DVF_STATE_PACKAGE_EXPORT;
      dvconPackageSyncListSet(packageExport);
    }
  }
  // "torn" fails only here, after its sources are in the folder. A failure further up would leave
  // nothing to remove, and the test of `sourceOutputRemove` would prove nothing.
  if (std::string((*structureFile)->outputName) != "torn") return 1;
  // The caller's pointer becomes null before the file is deleted, so the end of the job receives
  // null and not a pointer to freed memory.
  dvfFileDelete(std::exchange(*structureFile, nullptr));
  return 0;
}

// Writes NAME.kss and NAME.ol. Some names make it fail.
int writeStructure(dvfFile* file) {
  const std::string name(file->outputName);
  steps += "write " + name + ", ";
  const std::string shape = dvfFileOutputPath(file, name.c_str(), "ol");
  // The stream opens the path that `dvfFileStartOutput` returns, which needn't be the path passed
  // in.
  std::ofstream(dvfFileStartOutput(file, DVF_OUTPUT_FILE_EXTRA, shape)) << "shape";
  const std::string path = dvfFileOutputPath(file, name.c_str(), "kss");
  std::ofstream(dvfFileStartOutput(file, DVF_OUTPUT_FILE_STRUCTURE, path)) << name;
  // Lists the direct children of the root only. A product made from several files has one child
  // for each; a product that became a single shape has none.
  for (dvfAssembly* node = file->rootDefinition->firstChild; node; node = node->nextSibling) {
    components += std::string(node->instanceOf ? node->instanceOf->name : "?") + " ";
  }
  // The three failing names cover different ways to fail: "partial" returns 0, "broken" returns
  // -1, and "flagged" returns success but reports error 56225, which `settings_` lists in
  // `failErrorList`. All of them fail after both files were written, so there is output to clean
  // up.
  if (name == "partial") return 0;
  if (name == "flagged") dpgError(56225, 1, "A face is missing\n");
  return name == "broken" ? -1 : 1;
}

// Records when the models are closed in relation to the answer. The job number moves on with the
// answer: if it is already 3 when the second job's models close, `answered` is 2. If closing came
// first, it would be 1.
int closeModels() {
  steps += "close, ";
  answered = dvconJobNumberGet() - 1;
  return 0;
}

// Runs the driver on small files in the test's home folder. `convert`, `writeStructure` and
// `closeModels` do the work of the host and leave traces in the globals above, and the tests
// compare these, the log and the output folder. A test that needs a fresh state between two runs
// calls `dvconReset` and `dvconInit` itself.
class Finish : public testing::Test {
 protected:
  void SetUp() override {
    testHome.writeRecipe(settings_);
    steps.clear();
    components.clear();
    // Only the output folder is emptied. Other files that a test writes to the home folder, such
    // as programs in "bin", can still be there in the next test.
    std::filesystem::remove_all(testHome.path + "out");
    dvconInit("tarn2ks", nullptr, nullptr, nullptr);
    dvfWriters.edV3d = writeStructure;
  }
  void TearDown() override { dvconReset(); }

  // Converts models with these names. Returns the number of failed jobs, or -1 if nothing was run.
  int run(const std::vector<std::string>& models, const std::vector<std::string>& options = {}) {
    std::vector<std::string> arguments = {"-vl" + testHome.path + "log", "-vc",
                                          "-p" + testHome.path + "out"};
    arguments.insert(arguments.end(), options.begin(), options.end());
    for (const std::string& model : models) {
      // The path of "missing" is passed on like the others, but no file is written for it, so the
      // driver can't find its source.
      if (model != "missing") testHome.write(model + ".prt", "{}");
      arguments.push_back(testHome.path + model + ".prt");
    }
    return runDriver(arguments, convert, closeModels);
  }

  // The set sorts the names, because a directory is listed in no fixed order. Each name is
  // followed by a space, hidden files and folders are included, and folders aren't entered.
  static std::string filesIn(const std::string& folder) {
    std::set<std::string> names;
    for (const auto& entry : std::filesystem::directory_iterator(testHome.path + folder)) {
      names.insert(entry.path().filename());
    }
    std::string all;
    for (const std::string& name : names) all += name + " ";
    return all;
  }

  // Unpacks an archive and returns the names of its files.
  static std::string contents(const std::string& archive) {
    const std::string unpacked = testHome.path + "unpacked/";
    // Emptied first, so that files of an earlier archive can't appear in the list. The unpacked
    // files stay afterwards, and some tests read them from "unpacked" after this call.
    std::filesystem::remove_all(unpacked);
    EXPECT_EQ(dfuUnzip((testHome.path + archive).c_str(), unpacked.c_str(), nullptr, nullptr), 1);
    return filesIn("unpacked");
  }

  // The base of the recipes. A test that needs more settings writes the recipe again with its own
  // lines after these.
  const std::string settings_ =
      "adapter/outputAssembly=1\nadapter/failErrorList=56225\nadapter/outputShape=0\n";
};

TEST_F(Finish, AFailedJobIsCountedAndTheNextOneRuns) {
  // The four failures are "missing", "broken", "partial" and "flagged".
  EXPECT_EQ(run({"missing", "good", "broken", "partial", "flagged", "good2"}), 4);
  // The lone "close" at the start belongs to "missing": it never reaches the writer, but its
  // models are closed all the same.
  EXPECT_EQ(steps,
            "close, write good, close, write broken, close, write partial, close, "
            "write flagged, close, write good2, close, ");
  // The last job succeeded, so the failure of "flagged" before it must not stay in the global
  // flag.
  EXPECT_FALSE(dpgErrors.jobFailed);
}

// The answer must come first, because the host may crash while it closes the models.
TEST_F(Finish, TheAnswerComesBeforeTheModelsGo) {
  EXPECT_EQ(run({"good", "broken"}), 1);
  EXPECT_EQ(answered, 2);
}

// An attribute file that doesn't exist fails the job that uses it. Here the first job fails
// anyway, for want of its source. A result of 1 and not 2 shows that the second job no longer sees
// the attribute file, although the first one never applied it.
TEST_F(Finish, AttributesBelongToTheFirstJobAlone) {
  EXPECT_EQ(run({"missing", "good"}, {"-attrxml/no/such.xml"}), 1);
}

TEST_F(Finish, ASingleShapeTakesThePlaceOfTheProduct) {
  testHome.writeRecipe(settings_ + "adapter/outputSingleShape=1\n");
  EXPECT_EQ(run({"good", "good2"}, {"-oall"}), 0);
  // Two source files give one write and one close, under the name from -o.
  EXPECT_EQ(steps, "write all, close, ");
  EXPECT_EQ(components, "");
}

TEST_F(Finish, SeveralFilesBecomeOneProduct) {
  EXPECT_EQ(run({"good", "good2"}, {"-oall"}), 0);
  EXPECT_EQ(steps, "write all, close, ");
  EXPECT_EQ(components, "good good2 ");
  EXPECT_THAT(testHome.read("log"), testing::Not(testing::HasSubstr("Warning")));

  // The same product again, now with a setting that a product of several files can't honour. The
  // run still succeeds, and the log has to say what is left out.
  testHome.writeRecipe(settings_ + "adapter/outputAuthorState=1\n");
  EXPECT_EQ(run({"good", "good2"}, {"-oall"}), 0);
  EXPECT_THAT(testHome.read("log"), testing::HasSubstr("Views and states are left out"));
}

TEST_F(Finish, OneMissingFileFailsTheProduct) {
  // The product counts as one job, so one missing file gives one failure, and the good file isn't
  // written on its own.
  EXPECT_EQ(run({"missing", "good"}, {"-oall"}), 1);
  EXPECT_FALSE(testHome.has("out/all.kss"));
  EXPECT_THAT(testHome.read("log"), testing::HasSubstr("\nThe job failed: Failed to find source"));
}

TEST_F(Finish, TheOutputNameBelongsToTheOneFile) {
  // With a single source, -o names the result of that source. The writer sees the name without its
  // ending.
  EXPECT_EQ(run({"good"}, {"-oother.kss"}), 0);
  EXPECT_EQ(steps, "write other, close, ");
}

// The last line that a program prints decides about success. Without such a line, its exit status
// counts.
TEST_F(Finish, ProgramsWorkOnTheOutput) {
  // `lines` is the body of a shell script; null means that the program doesn't exist. "well"
  // reports its status and then sleeps far beyond the time limit, so the driver must not wait for
  // it to exit. "failed" prints 7 but exits with 0, and the printed line wins. "crashed" prints
  // nothing, so its exit status counts: 139 is 128 plus 11, the number of SIGSEGV.
  const struct {
    const char* name;
    const char* lines;
    int failures;
    const char* log;
  } cases[] = {
      {"well", R"(read line <"$1"; echo "read $line"; echo EXITSTATUS:0; sleep 100)", 0,
       "post: read good"},
      {"failed", "echo EXITSTATUS:7; exit 0", 1, "External process \"post\" failed, returned 7"},
      {"failed without a number", "echo EXITSTATUS:failed", 1, "\"post\" failed, returned failed"},
      {"crashed", "kill -SEGV $$", 1, "External process \"post\" failed, returned 139"},
      {"hangs", "sleep 1000", 1, "was silent"},
      {"no program", nullptr, 1, "Failed to launch external process"},
  };
  for (const auto& c : cases) {
    SCOPED_TRACE(c.name);
    // The space in the folder name checks that the path reaches the system as one word.
    const std::string program =
        c.lines ? testHome.writeProgram("my tools/post", c.lines) : "/no/such/program";
    // The limit of 2 lets the program that hangs fail soon instead of after its 1000 seconds.
    testHome.writeRecipe(settings_ +
                         "adapter/timeoutLong=2\nadapter/externalProcessPost=" + program + "\n");
    EXPECT_EQ(run({"good"}), c.failures);
    EXPECT_THAT(testHome.read("log"), testing::HasSubstr(c.log));
    dvconReset();
    dvconInit("tarn2ks", nullptr, nullptr, nullptr);
  }
}

TEST_F(Finish, APackageTakesTheFilesAlong) {
  const std::string note = testHome.write("notes/note.txt", "For you");
  // The program processes the files before they are packed.
  const std::string program =
      testHome.writeProgram("stamp", R"x(echo seen >"$(dirname "$1")/stamp")x");
  testHome.writeRecipe(settings_ + "adapter/outputKsz=1\nadapter/externalProcessFinal=" + program +
                       "\n");
  EXPECT_EQ(run({"good", "broken"}, {"-a" + note}), 1);
  // "stamp" is in the archive only if the program ran before the packing, as it writes this file
  // next to the structure file.
  EXPECT_EQ(contents("out/good.ksz"), "good.kss good.ol note.txt stamp ");
  EXPECT_EQ(filesIn("out"), "good.ksz ") << "nothing of the failed one, no folder";
}

TEST_F(Finish, AFileToTakeAlongReplacesOnlyItsOlderVersion) {
  for (const char* text : {"old", "new", "newest"}) {
    SCOPED_TRACE(text);
    // In the first round the output folder has no note. In the second it holds the "old" that the
    // first run put there, which may be replaced by "new". In the third the user has changed it
    // since, so it must stay.
    const bool isChanged = std::string(text) == "newest";
    if (isChanged) testHome.write("out/note.txt", "the user's");
    const std::string note = testHome.write("notes/note.txt", text);
    const std::string other = testHome.write("others/note.txt", "other");
    // The same file is named twice, which is no conflict. The third file has the same name but
    // comes from another folder, so it is refused in every round. A refusal is only reported: the
    // run still returns 0.
    EXPECT_EQ(run({"good"}, {"-a" + note, "-a" + note, "-a" + other}), 0);
    EXPECT_EQ(testHome.read("out/note.txt"), isChanged ? "the user's" : text);
    const std::string message = "/note.txt] is another file already: it isn't replaced by [";
    EXPECT_THAT(testHome.read("log"), testing::HasSubstr(message + other));
    // The log names `note` as refused only in the round in which the user's file is in the way. In
    // the other rounds this also shows that naming it twice causes no complaint.
    EXPECT_EQ(testHome.read("log").find(message + note) != std::string::npos, isChanged);
    dvconReset();
    dvconInit("tarn2ks", nullptr, nullptr, nullptr);
  }
}

TEST_F(Finish, ModelsOfOneNameNeedFoldersOfTheirOwn) {
  const std::string warning = "good.kss replaces the result of " + testHome.path + "a/good.prt";
  // The same model twice gives the same result, so nothing is lost and no warning is due. With
  // a/good and b/good, two different models both become good.kss, and the second takes the place
  // of the first. That earns a warning but isn't a failure.
  EXPECT_EQ(run({"a/good", "a/good"}), 0);
  EXPECT_THAT(testHome.read("log"), testing::Not(testing::HasSubstr(warning)));
  dvconReset();
  dvconInit("tarn2ks", nullptr, nullptr, nullptr);
  EXPECT_EQ(run({"a/good", "b/good"}), 0);
  EXPECT_THAT(testHome.read("log"), testing::HasSubstr(warning));
}

TEST_F(Finish, TheSourcesTravelInAnArchive) {
  const std::string gathered = testHome.path + "gathered";
  const struct {
    const char* name;
    const char* list;     // content of "pkgsync" for a package export
    const char* archive;  // files in the archive
    const char* setting;
    // What must remain in the source folder after the job; null if the folder itself must be gone.
    const char* left;
  } cases[] = {
      {"all", nullptr, "bolt.prt good.prt other ", "", "bolt.prt good.prt other "},
      {"removed", nullptr, "bolt.prt good.prt other ", "adapter/sourceOutputRemove=1\n", nullptr},
      {"those of a package", "good.prt\nnut & bolt\n", "bolt.prt good.prt ksoa_manifest.xml ", "",
       "bolt.prt good.prt ksoa_manifest.xml other "},
  };
  for (const auto& c : cases) {
    SCOPED_TRACE(c.name);
    std::filesystem::remove_all(gathered);
    testHome.writeRecipe(settings_ + "adapter/outputSource=1\nadapter/sourceOutputPath=" +
                         gathered + "\n" + c.setting);
    if (c.list) {
      testHome.write("out/pkgsync", c.list);
      // The lists follow the lines of "pkgsync": good.prt has two files and "nut & bolt" has none.
      // The manifest below shows the same pairs, with an empty holder for the second.
      packageExport = {{"good.prt", "bolt.prt"}, {}};
    }
    EXPECT_EQ(run({"good"}), 0);
    EXPECT_EQ(contents("out/good.kso"), c.archive);
    EXPECT_EQ(std::filesystem::exists(gathered), c.left != nullptr);
    if (c.left) { EXPECT_EQ(filesIn("gathered"), c.left); }
  }
  // Without this, the jobs of later tests that collect sources would be package exports, too.
  packageExport.clear();
  // Reads what the last case left in "unpacked", so the package export has to stay the last one.
  // The "&" in a name must be escaped in the XML.
  EXPECT_EQ(testHome.read("unpacked/ksoa_manifest.xml"),
            "<?xml version=\"1.0\" encoding=\"UTF-8\"?>\n<SynchedContents>\n"
            "   <contentHolder name=\"good.prt\">\n"
            "      <contentItem>good.prt</contentItem>\n"
            "      <contentItem>bolt.prt</contentItem>\n"
            "   </contentHolder>\n"
            "   <contentHolder name=\"nut &amp; bolt\">\n"
            "   </contentHolder>\n"
            "</SynchedContents>\n");
}

TEST_F(Finish, SavedModelsOfOneNameAreToldApart) {
  // `contents` is compared with the "at 9:00" in the target. A model counts as the same if it
  // comes from the same known folder, even if its bytes differ, or if its bytes are equal. Two
  // empty folders prove nothing: with different contents, the models are taken for different ones.
  const struct {
    const char* name;
    const char* earlier;  // folder of the earlier model
    const char* origin;   // folder of the one that is added
    const char* contents;
    bool isSame;
  } cases[] = {
      {"saved twice, with the time in it", "/a/", "/a/", "at 9:01", true},
      {"two models", "/a/", "/b/", "at 9:01", false},
      {"two equal models", "/a/", "/b/", "at 9:00", true},
      {"from somewhere", "", "", "at 9:01", false},
      {"from somewhere, but equal", "/a/", "", "at 9:00", true},
  };
  // Written once for all cases. The later ones still rely on "at 9:00", so adding a model must not
  // change the target.
  const std::string target = testHome.write("gathered/bolt.prt", "at 9:00");
  for (const auto& c : cases) {
    SCOPED_TRACE(c.name);
    // Made anew for each case, so that no case sees a model that an earlier one added.
    dvconSavedModels saved = {{"bolt.prt", c.earlier}};
    const std::string path = testHome.write("written/bolt.prt", c.contents);
    EXPECT_EQ(dvconSavedModelAdd(&saved, path, target, c.origin), c.isSame);
    EXPECT_EQ(dpgErrors.jobFailed, !c.isSame);
    // The flag is global. If it stayed set, the next case that expects success would fail.
    dpgErrors.jobFailed = false;
  }
}

TEST_F(Finish, AModelInTheWayOfTheSourcesIsTheReason) {
  testHome.write("mine/good.prt", "mine");
  testHome.write("synced/good.prt", "new");
  // Both folders have a good.prt with different contents. The one that is already there stays, and
  // the reason for the failure must name it.
  dvconSyncedFilesCopy(testHome.path + "synced/", testHome.path + "mine/", nullptr);
  EXPECT_TRUE(dpgErrors.jobFailed);
  EXPECT_THAT(dpgErrorGetReason(), testing::HasSubstr("mine/good.prt is another model and stays"));
  dpgErrors.jobFailed = false;
}

// The conversion fails after the source files were collected.
TEST_F(Finish, AFailedJobLeavesNoSourcesThatTheRecipeWantsToGo) {
  const std::string gathered = testHome.path + "gathered";
  for (const int remove : {0, 1, 2, 3}) {
    SCOPED_TRACE(remove);
    std::filesystem::remove_all(gathered);
    testHome.writeRecipe(settings_ +
                         "adapter/outputSource=1\nadapter/sourceOutputPath=" + gathered +
                         "\nadapter/sourceOutputRemove=" + std::to_string(remove) + "\n");
    EXPECT_GT(run({"torn"}), 0);
    // For a failed job the bit with value 2 decides: with 0 and 1 the folder stays, with 2 and 3
    // it goes. The value 1 alone removes the sources of a job that succeeded.
    EXPECT_EQ(std::filesystem::exists(gathered), !(remove & 2));
  }
}

// A file that appears in the output folder during the job isn't touched either.
TEST_F(Finish, AnArchivedJobTouchesNobodyElsesFiles) {
  testHome.write("sent/job.paj", R"(<publish><input filename="good.prt" /></publish>)");
  testHome.write("sent/good.prt", "{}");
  // Writing an empty file first creates the folder and yields the path. The archive then takes its
  // place.
  const std::string archive = testHome.write("out/1.zip", "");
  ASSERT_EQ(dfuZipCreate((testHome.path + "sent").c_str(), archive.c_str()), 0);
  // Has the name of the model inside the archive, so unpacking next to the archive would overwrite
  // it.
  testHome.write("out/good.prt", "mine");
  // The program creates late.txt while the job runs, so a list of the folder made before the job
  // wouldn't contain it. It still must be neither packed nor removed.
  const std::string program = testHome.writeProgram(
      "note", "echo mine >" + testHome.path + "out/output/late.txt; echo EXITSTATUS:0");
  testHome.write("out/output/good.kss", "mine");
  testHome.writeRecipe(settings_ + "adapter/externalProcessPost=" + program + "\n");
  EXPECT_EQ(run({}, {"-p" + testHome.path + "out/output", "-jzip", archive}), 0);
  EXPECT_EQ(filesIn("out"), "1.zip good.prt job.paj output output.zip ");
  // The job's own good.ol is gone from the folder, while the two files that aren't the job's
  // remain.
  EXPECT_EQ(filesIn("out/output"), "good.kss late.txt ");
  EXPECT_EQ(testHome.read("out/output/good.kss"), "mine");
  EXPECT_EQ(testHome.read("out/good.prt"), "mine");
  EXPECT_EQ(contents("out/output.zip"), "good.kss good.ol ");
}

// The sender of an archive can name any path for the result.
TEST_F(Finish, AnArchivedJobReplacesOnlyResultsWhereItsJobFileSays) {
  const std::string result = testHome.path + "results/good";
  testHome.write("sent/job.paj", "<publish><input filename=\"good.prt\" /><output path=\"" +
                                     result + "\" /></publish>");
  testHome.write("sent/good.prt", "{}");
  const std::string archive = testHome.write("out/1.zip", "");
  ASSERT_EQ(dfuZipCreate((testHome.path + "sent").c_str(), archive.c_str()), 0);
  testHome.writeRecipe(settings_);
  // A path given with -p wins over the one in the job file.
  EXPECT_EQ(run({}, {"-p" + testHome.path + "out/chosen", "-jzip", archive}), 0);
  EXPECT_EQ(contents("out/chosen.zip"), "good.kss good.ol ");

  // `run` passes -p each time, which would hide the path in the job file, so this calls the driver
  // directly.
  const auto runWithoutPath = [&] {
    return runDriver({"-vl" + testHome.path + "log", "-vc", "-jzip", archive}, convert,
                     closeModels);
  };
  // The second round finds good.zip from the first one and may replace it, because a job left it
  // there.
  for (const char* round : {"new", "replaced"}) {
    SCOPED_TRACE(round);
    EXPECT_EQ(runWithoutPath(), 0);
    EXPECT_EQ(contents("results/good.zip"), "good.kss good.ol ");
  }
  EXPECT_EQ(filesIn("results"), ".left_by_jobs good.zip ");
  // The name is the same but the content is no longer what a job left. The job has to fail and
  // keep the file.
  testHome.write("results/good.zip", "mine");
  EXPECT_EQ(runWithoutPath(), 1);
  EXPECT_EQ(testHome.read("results/good.zip"), "mine");
}

// The job file asks for three versions. Two differ only in their names; the installation's program
// makes the third.
TEST_F(Finish, AJobFileAsksForMoreVersionsOfTheShapes) {
  // The program copies the settings it was given to fine.ol, so the test can read them from the
  // archive. The log that it writes for some arguments must not be packed.
  testHome.writeProgram("bin/kssoptimize", R"x([ "$1 $3" = "-p -r" ] && echo noise >"$2/run1.log"
cp "$(dirname "$5")/kstel_kssoptimize_overlay.rcp" "$2/fine.ol")x");
  testHome.write("recipe/kssoptimize_as_ksschange.rcp", "");
  testHome.write("good.prt", "{}");
  // The type is accepted in capitals and small letters, and the PDF entry adds no archive. Prefix
  // and suffix are joined to the name with "_": "lo" gives lo_good_ol.zip. The slash in "../rev"
  // becomes "_" as well, so a suffix can't lead to another folder.
  const std::string job = testHome.write("job.paj", R"(<publish><input filename="good.prt" />
      <output typename="ALTFILE">
        <file type="OL" output-prefix="lo" /><file type="ol" output-suffix="../rev" />
        <file type="OL"><option name="Adapter/LOD" value="fine" /><option name="x" value="" /></file>
        <file type="PDF" />
      </output></publish>)");
  for (int round = 0; round < 2; round++) {  // the second archive replaces the first one
    EXPECT_EQ(run({}, {"-j", job}), 0);
    EXPECT_EQ(filesIn("out"), "good.ksoa good.kss good.ol ");
    EXPECT_EQ(contents("out/good.ksoa"), "good_.._rev_ol.zip good_ol.zip lo_good_ol.zip ");
    dvconReset();
    dvconInit("tarn2ks", nullptr, nullptr, nullptr);
  }
  // The archives inside the archive need a place of their own, because `contents` empties
  // "unpacked" each time.
  std::filesystem::copy(testHome.path + "unpacked", testHome.path + "archives");
  EXPECT_EQ(contents("archives/lo_good_ol.zip"), "good.ol ");
  EXPECT_EQ(contents("archives/good_ol.zip"), "fine.ol ");
  // The option's name arrives in small letters, and the option "x" with its empty value is left
  // out.
  EXPECT_EQ(testHome.read("unpacked/fine.ol"),
            "file=kssoptimize-rcp\nver=5\nadapter/outputAssembly=0\nadapter/loadshape=1\n"
            "adapter/lod=fine\n");
}

// Whoever can change the settings of the program decides what it does.
TEST_F(Finish, NoFileOfOthersHoldsTheSettingsOfMoreVersions) {
  testHome.writeProgram("bin/kssoptimize", R"x(cp "$5" "$2/fine.ol")x");
  testHome.write("recipe/kssoptimize_as_ksschange.rcp", "");
  testHome.write("good.prt", "{}");
  const std::string job = testHome.write("job.paj", R"(<publish><input filename="good.prt" />
      <output typename="ALTFILE"><file type="OL"><option name="x" value="1" /></file></output>
      </publish>)");
  // The stream is opened before the job and read after it. If the job wrote its settings into the
  // existing file, they would show up here. It must make a file of its own, which only the job can
  // change.
  std::ifstream theirs(testHome.write("out/kstel_kssoptimize_overlay.rcp", "theirs"));
  EXPECT_EQ(run({}, {"-j", job}), 0);
  EXPECT_EQ(std::string(std::istreambuf_iterator<char>(theirs), {}), "theirs");
  EXPECT_EQ(filesIn("out"), "good.ksoa good.kss good.ol ");
}

// Others may write in the output folder, too.
TEST_F(Finish, NoPipeHoldsUpMoreVersionsOfTheShapes) {
  testHome.write("good.prt", "{}");
  const std::string job = testHome.write("job.paj", R"(<publish><input filename="good.prt" />
      <output typename="ALTFILE"><file type="OL"><option name="x" value="1" /></file></output>
      </publish>)");
  const std::string pipe = testHome.path + "out/kstel_kssoptimize_overlay.rcp";
  std::filesystem::create_directories(testHome.path + "out");
  // Opening a pipe to write waits until somebody reads from it. Nobody does here, so the job has
  // to fail at once instead of hanging.
  ASSERT_EQ(mkfifo(pipe.c_str(), 0600), 0);
  EXPECT_EQ(run({}, {"-j", job}), 1);
  EXPECT_THAT(testHome.read("log"), testing::HasSubstr("Failed to open temporary recipe file"));
  std::filesystem::remove(pipe);
}

// A job must fail if something that it was asked for is missing.
TEST_F(Finish, WhatIsMissingFailsTheJob) {
  testHome.write("good.prt", "{}");
  // Both elements are still open where the file ends. An attribute file counts as read only if the
  // end tag of its root follows.
  testHome.write("cut.xml", "<kss_properties><comp>");
  const std::string job = testHome.write("job.paj", R"(<publish><input filename="good.prt" />
      <output typename="ALTFILE"><file type="OL"><option name="x" value="1" /></file></output>
      </publish>)");
  // An earlier test may have left this program in the home folder, and then the first case would
  // find it.
  std::filesystem::remove(testHome.path + "bin/kssoptimize");
  const struct {
    const char* name;
    std::vector<std::string> arguments;
    const char* log;
  } cases[] = {
      {"optimiser", {"-j", job}, "Failed to find"},
      {"attributes",
       {"-attrxml/no/such.xml", testHome.path + "good.prt"},
       "such.xml: No such file"},
      {"half of them",
       {"-attrxml" + testHome.path + "cut.xml", testHome.path + "good.prt"},
       "Unexpected [EOF]"},
      {"file to take along", {"-a/no/such.txt", testHome.path + "good.prt"}, "/no/such.txt"},
  };
  for (const auto& c : cases) {
    SCOPED_TRACE(c.name);
    // No case may end with a mere warning: each lacks something that the user asked for.
    EXPECT_EQ(run({}, c.arguments), 1);
    EXPECT_THAT(testHome.read("log"), testing::HasSubstr(c.log));
    dvconReset();
    dvconInit("tarn2ks", nullptr, nullptr, nullptr);
  }
}

TEST_F(Finish, AThumbnailIsNoReasonToFail) {
  const struct {
    const char* name;
    const char* lines;
    const char* log;
  } cases[] = {
      {"made", R"(printf '\001Olittle.jpg\n\001FS\n')", "Generating thumbnail : COMPLETE"},
      {"failed", R"(printf '\001FE\n')", "Thumbnail generation failed"},
      {"crashed", "kill -SEGV $$", "Thumbnail generation failed"},
  };
  // The thumbnail is an extra. Whether the program succeeds, reports a failure or crashes, the job
  // itself returns 0, and only the log tells the difference.
  testHome.writeRecipe(settings_ + "adapter/outputThumbnail=1\n");
  for (const auto& c : cases) {
    SCOPED_TRACE(c.name);
    testHome.writeProgram("bin/kssthumb", c.lines);
    EXPECT_EQ(run({"good"}), 0);
    EXPECT_THAT(testHome.read("log"), testing::HasSubstr(c.log));
  }
  // The switch overrules the recipe, which still asks for a thumbnail. It is set back after the
  // run, because it would otherwise stay off for later tests.
  dvconThumbnailSwitchSet(false);
  EXPECT_EQ(run({"good"}), 0);
  dvconThumbnailSwitchSet(true);
  EXPECT_THAT(testHome.read("log"), testing::Not(testing::HasSubstr("thumbnail")));
}

}  // namespace
