// Tests how job files are processed, and that none of their passwords is left anywhere.

#include "driver/dvcon/jobs/job_file.h"

#include <gmock/gmock.h>
#include <gtest/gtest.h>
#include <sys/stat.h>
#include <unistd.h>

#include "driver/dvcon/jobs/job_request.h"
#include "driver/dvcon/jobs/output_variants.h"
#include "driver/dvcon/start.h"
#include "driver/dvcon/state.h"
#include "driver/dvcon/test_home.h"
#include "foundation/dfu/earlier_files.h"
#include "foundation/dfu/zip.h"
#include "foundation/dpg/error.h"
#include "foundation/drcp/recipe.h"

namespace {

// Writes jobs into folders of a test home, has dvconJobRequestRead process them, and checks the
// request, the messages and the files that remain. The driver keeps its state in globals such as
// dvconRunState, so SetUp resets it, and read() leaves its job open for further checks.
// dvconChildCompleteCommand(-1) then ends the job: the tests look for masked passwords, restored
// files and the earlier recipe and output path after this step. A job that began without it would
// take the recipe of the job before for the user's own. Tests with archives pack a folder first
// and call dvconJobRequestRead themselves.
class JobFile : public testing::Test {
 protected:
  // The last error is cleared because read() returns its text. The folder "jobs" is removed but
  // not created again, so a test that packs an archive into it must first write a file there or
  // create the folder.
  void SetUp() override {
    testHome.writeRecipe("");
    dvconReset();
    dvconInit("tarn2ks", nullptr, nullptr, nullptr);
    dpgErrorClearLast();
    folder_ = testHome.path + "jobs/";
    for (const char* used : {"jobs", "pack", "sent"}) {
      std::filesystem::remove_all(testHome.path + used);
    }
  }
  void TearDown() override { dvconReset(); }

  // Returns the request as "recipe|file|workspace|part|form|output name|output folder", or the last
  // error.
  std::string read(const std::string& text, const std::string& name = "1.paj") {
    // The job stays open on return, even after an error. The caller ends it with
    // dvconChildCompleteCommand(-1) before the next read, unless the test is over.
    testHome.write("jobs/" + name, text);
    dvconRequestTexts r;
    if (!dvconJobRequestRead(folder_ + name, false, &r)) return dpgErrorGetLastText();
    std::string all;
    // A bar follows each of the seven texts, so empty ones can be told apart:
    // "|JOBS/a.asm|||||JOBS/|" has no recipe, then the file, four empty texts and the output
    // folder.
    for (const std::string& part :
         {r.recipe, r.file, r.workspace, r.part, r.form, r.outputName, r.outputDirectory}) {
      all += part + "|";
    }
    return withMark(all, folder_, "JOBS/");
  }

  std::string folder_;
};

TEST_F(JobFile, SaysWhatToConvert) {
  const struct {
    const char* name;
    const char* text;
    // Without an output path, the results go to the folder of the job file. With a workspace,
    // sourceFile returns the file name as it is, so "a.asm" gets no folder in front.
    const char* request;
    // The type comes from the extension unless the job states one. "/m.asm.d/a.prt.3" loses its
    // version ".3" and then ends with ".prt", so the ".asm" in the folder doesn't count. "a b.x"
    // has no known extension and is a drawing only because of its filetype. The depth is -1 unless
    // convtype is "viewsingle".
    int32_t fileType, depth;
  } cases[] = {
      {"shortest", R"(<input filename="a.asm" />)", "|JOBS/a.asm|||||JOBS/|", DVCON_FILE_ASSEMBLY,
       -1},
      {"with a folder", R"(<input filename="/m.asm.d/a.prt.3" />)", "|/m.asm.d/a.prt.3|||||JOBS/|",
       DVCON_FILE_PART, -1},
      {"everything",
       R"(<input path="/m" filename="a b.x" filetype="DRW" partname="p" formname="f" />
          <output path="/out" rcpname="my.rcp" />)",
       "my.rcp|/m/a b.x||p|f||/out|", DVCON_FILE_DRAWING, -1},
      {"one level from a workspace",
       R"(<input filename="a.asm" convtype="viewsingle" workspace="wsname:w:passwd:x" />)",
       "|a.asm|w:passwd:x||||JOBS/|", DVCON_FILE_ASSEMBLY, 1},
      {"unknown words",
       R"(<more kind="a">text</more><input filename="a.prt" colour="red"><path>/x</path></input>)",
       "|JOBS/a.prt|||||JOBS/|", DVCON_FILE_PART, -1},
  };
  for (const auto& c : cases) {
    SCOPED_TRACE(c.name);
    EXPECT_EQ(read("<publish>" + std::string(c.text) + "</publish>"), c.request);
    EXPECT_EQ(dvconFileTypeGet(), c.fileType);
    EXPECT_EQ(dvconSingleLevelDepthGet(), c.depth);
    EXPECT_TRUE(dvconJobFileKindGet());
    dvconChildCompleteCommand(-1);
    EXPECT_EQ(dvconRecipeNameGet(), nullptr) << "the next job has its own";
    EXPECT_EQ(dvconOutputPathGet(), nullptr);
    EXPECT_FALSE(dvconJobFileKindGet());
  }
}

// What the driver doesn't understand is reported but doesn't stop the job. Of two inputs the later
// one counts, and the message names the one that is dropped.
TEST_F(JobFile, TellsWhatItAsksForInVain) {
  testing::internal::CaptureStderr();
  read(
      "<publish><input filename=\"b.prt\" />\n"
      "<input filename=\"a.asm\" convtype=\"single\" />\n"
      "<output rcpnam=\"secret\" />\n<mqxb><other key=\"secret\" /></mqxb></publish>");
  const std::string log = testing::internal::GetCapturedStderr();
  const std::string file = "[" + folder_ + "1.paj]";
  EXPECT_THAT(log, testing::HasSubstr("no \"convtype\" \"single\", which " + file));
  EXPECT_THAT(log, testing::HasSubstr("a job converts one: \"b.prt\" is ignored\n"));
  EXPECT_THAT(log, testing::HasSubstr("Got unknown token [0 , <UNKNOWN>]\n"));
  EXPECT_THAT(log,
              testing::HasSubstr("Line 3 of " + file + " has the attribute \"rcpnam\", which"));
  EXPECT_THAT(log, testing::HasSubstr("Line 4 of " + file + " has the element \"other\", which"));
  // Messages about unknown words give the name of an attribute but not its value, which could be a
  // password under a misspelled name.
  EXPECT_THAT(log, testing::Not(testing::HasSubstr("secret")));
}

TEST_F(JobFile, OnesThatAreNoGood) {
  const struct {
    const char* name;
    const char* text;
  } cases[] = {
      {"empty", ""},
      {"another document", "<request></request>"},
      {"no model", "<publish><output path=\"/out\" /></publish>"},
      {"cut off", "<publish><input filename=\"a.prt\" /><output path=\"/m\" />"},
      {"cut off in its output",
       "<publish><input filename=\"a.prt\" /><output typename=\"ALTFILE\"><file type=\"OL\" />"},
      {"a missing quote", "<publish><input filename=\"a.prt\" path=\"/m /></publish>"},
      {"for printing, which others do", "<printconfig></printconfig>"},
  };
  // Declared outside the loop because the check after it needs the answer to the last case, the
  // one for printing. A new case must therefore go before that one.
  std::string answer;
  for (const auto& c : cases) {
    SCOPED_TRACE(c.name);
    answer = read(c.text);
    EXPECT_THAT(answer, testing::HasSubstr("Failed to process job file ["));
    dvconChildCompleteCommand(-1);
  }
  EXPECT_THAT(answer, testing::HasSubstr("print and clash jobs are for other programs"));
  // The indexes 0, 1 and 2 refer to the first cases of the table, so their order matters.
  EXPECT_THAT(read(cases[0].text), testing::HasSubstr("]: it holds no XML"));
  dvconChildCompleteCommand(-1);
  EXPECT_THAT(read(cases[1].text), testing::HasSubstr("expected token <publish>"));
  dvconChildCompleteCommand(-1);
  // This job is read without damage, so dvconjobDoJob returns 1. It fails because its file name is
  // empty, for which reasonOf has a text of its own.
  EXPECT_THAT(read(cases[2].text), testing::HasSubstr("has no \"filename\""));
}

TEST_F(JobFile, OutputVariantsHaveNamesAndOptions) {
  testing::internal::CaptureStderr();
  read(R"(<publish><input filename="a.asm" /><output typename="ALTFILE">
            <file type="pdf" display-name="x" output-prefix="lo" />
            <file type="pdf"><option name="Paper" value="A4" /></file>
            <file type="OL"><option nme="a" value="b" /></file>
          </output><automatedtest mqxbflags="3" /></publish>)");
  EXPECT_THAT(testing::internal::GetCapturedStderr(),
              testing::HasSubstr("An option of \"OL_0\" has no name"));
  // The pointer is good only until the job is completed: then the variants are cleared, and the
  // getter returns null.
  const dvconOutputVariants* variants = dvconOutputVariantsGet();
  ASSERT_NE(variants, nullptr);
  // An option without a name is left out, but its variant "OL" still counts.
  ASSERT_EQ(variants->size(), 3u);
  // A key is the type in capitals and a number that counts from 0 within that type. The second
  // "pdf" is thus "PDF_1", while the "OL" after it is "OL_0" and not "OL_2".
  EXPECT_EQ((*variants)[1].key, "PDF_1");
  EXPECT_EQ(dvconOutputVariantFormat((*variants)[1]), "PDF");
  // The job says "Paper" and "A4", and both arrive in lower case.
  EXPECT_STREQ(dvconOutputVariantOption((*variants)[1], "paper"), "a4");
  // Attributes of a variant become options too, with '_' in place of '-'.
  EXPECT_STREQ(dvconOutputVariantOption((*variants)[0], "output_prefix"), "lo");
  EXPECT_EQ(dvconOutputTypeGet(), DVCON_CONTENT_ALTERNATE);
  EXPECT_EQ(dvconAutomatedTestGet(), 3);
  dvconChildCompleteCommand(-1);
  EXPECT_EQ(dvconOutputVariantsGet(), nullptr);

  // Both jobs ask for "ALTFILE". Here "viewsingle" overrides that, so the output type is none.
  read(R"(<publish><input filename="a.asm" convtype="viewsingle" />
          <output typename="ALTFILE"><file type="PDF" /></output></publish>)");
  EXPECT_EQ(dvconOutputTypeGet(), DVCON_CONTENT_NONE) << "such a job only places components";
}

TEST_F(JobFile, PasswordsGoWhenTheJobIsOver) {
  const struct {
    const char* name;
    // One '*' replaces each character, so the file keeps its length: "s3 cret" becomes seven. A
    // closing quote ends the password. If it is missing, the next blank does: "one' becomes four.
    // In the text of an element, everything up to the '<' goes, so "one password=two" becomes 16,
    // including the second password's name.
    std::string text, left;
  } cases[] = {
      {"in the workspace", "<input filename=\"a\" workspace=\"w:passwd:s3 cret\" path=\"/p\" />",
       "<input filename=\"a\" workspace=\"w:passwd:*******\" path=\"/p\" />"},
      {"two of them", "<a Password = \"one\" /><b x=\":passwd:two\" />",
       "<a Password = \"***\" /><b x=\":passwd:***\" />"},
      {"as text", "<password>s3 cret</password>", "<password>*******</password>"},
      {"in single quotes", "<a password='s3 cret' /><b x='w:passwd:s3 cret' />",
       "<a password='*******' /><b x='w:passwd:*******' />"},
      {"without a closing quote", "<a password=\"s3cret /><b></b>",
       "<a password=\"****** /><b></b>"},
      {"none", "<a name=\"passwords\" />", "<a name=\"passwords\" />"},
      {"many in a text", "<a>password=one password=two</a><b c='' password=\"one' password='two />",
       "<a>password=****************</a><b c='' password=\"**** password='*** />"},
  };
  for (const auto& c : cases) {
    SCOPED_TRACE(c.name);
    testing::internal::CaptureStderr();
    // Turns on 31 bits of monitor flags, so that the search below also covers messages that are
    // normally off. They stay on until the job is completed, because masking could print something
    // as well.
    dpgMonitorModuleGet(dvconProgramState.module)->flags = 0x7FFFFFFF;
    read("<publish>" + c.text + "</publish>");
    dvconChildCompleteCommand(-1);
    dpgMonitorModuleGet(dvconProgramState.module)->flags = 0;
    const std::string log = testing::internal::GetCapturedStderr();
    // Compares the whole file, so a mask that is too long, too short or in the wrong place fails
    // here.
    EXPECT_EQ(testHome.read("jobs/1.paj"), "<publish>" + c.left + "</publish>");
    // "s3 cret" is searched for in two halves, since a message that breaks it at the blank would
    // give away one of them.
    for (const char* secret : {"s3", "cret", "one", "two"}) {
      EXPECT_THAT(log, testing::Not(testing::HasSubstr(secret)));
    }
  }
}

// The text looks like a password, but the file isn't a job. Somebody who names the wrong file must
// not find it changed.
TEST_F(JobFile, WhatIsNoJobFileStaysAsItIs) {
  const std::string text = "mail password = hunter2\n";
  EXPECT_THAT(read(text, "notes.txt"), testing::HasSubstr("Failed to process job file ["));
  dvconChildCompleteCommand(-1);
  EXPECT_EQ(testHome.read("jobs/notes.txt"), text);
}

TEST_F(JobFile, APasswordThatCannotGoIsNoSecret) {
  // The job must be read while its file is intact. Passwords are masked on completion, so the file
  // can be exchanged in between.
  read("<publish><input filename=\"a.prt\" workspace=\"w:passwd:s3cret\" /></publish>");
  std::filesystem::remove(folder_ + "1.paj");
  // This is a folder, because root could write to any file.
  std::filesystem::create_directory(folder_ + "1.paj");
  testing::internal::CaptureStderr();
  dvconChildCompleteCommand(-1);
  EXPECT_THAT(testing::internal::GetCapturedStderr(),
              testing::HasSubstr("Passwords stay in " + folder_ + "1.paj: "));
}

// Whoever may write in the folder can put one there while the job runs.
TEST_F(JobFile, APipeInItsPlaceDelaysNobody) {
  // This job has no password, and the message is still expected: it tells that the file couldn't
  // be processed, not that a password was found.
  read("<publish><input filename=\"a.prt\" /></publish>");
  std::filesystem::remove(folder_ + "1.paj");
  // Opening a pipe normally waits for the other end, and nobody opens that here. A plain open in
  // dvconPasswordFileMask would make this test hang rather than fail.
  ASSERT_EQ(mkfifo((folder_ + "1.paj").c_str(), 0666), 0);
  testing::internal::CaptureStderr();
  dvconChildCompleteCommand(-1);
  EXPECT_THAT(testing::internal::GetCapturedStderr(),
              testing::HasSubstr("Passwords stay in " + folder_ + "1.paj: "));
}

TEST_F(JobFile, AnArchiveBringsItsJobAndLosesItsPassword) {
  // The job lies in a subfolder of the archive and the model at its top. This shows that the
  // output goes beside the job file, in jobs/in/, and not beside the archive.
  testHome.write("pack/in/1.paj", R"(<publish><input filename="a.prt" workspace="w:passwd:s3cret" />
                                     </publish>)");
  testHome.write("pack/a.prt", "{}");
  // Has the name of a file in the archive. The archive's file takes its place while the job is
  // open, and this one returns on completion.
  testHome.write("jobs/a.prt", "somebody's own");
  const std::string archive = folder_ + "1.zip";
  ASSERT_EQ(dfuZipCreate((testHome.path + "pack").c_str(), archive.c_str()), 0);
  dvconRequestTexts request;
  ASSERT_TRUE(dvconJobRequestRead(archive, false, &request)) << dpgErrorGetLastText();
  // makeOutputFolder starts from "output" in the folder of the job file and appends "_job" for the
  // temporary folder. The result is later packed as "output.zip".
  EXPECT_EQ(request.outputDirectory, folder_ + "in/.unfinished_1/output_job");
  EXPECT_EQ(testHome.read("jobs/a.prt"), "{}");
  dvconChildCompleteCommand(-1);
  EXPECT_FALSE(testHome.has("jobs/in/.unfinished_1"));
  EXPECT_EQ(testHome.read("jobs/a.prt"), "somebody's own");

  const TestFolder unpacked;
  // Unpacks the archive again because the password must be gone from it too, not only from the
  // unpacked file. Note that dfuUnzip returns 1 on success, but dfuZipCreate returns 0.
  ASSERT_EQ(dfuUnzip(archive.c_str(), unpacked.path.c_str(), nullptr, nullptr), 1);
  // The quote after the six stars shows that exactly the six characters of "s3cret" were replaced.
  EXPECT_THAT(unpacked.read("in/1.paj"), testing::HasSubstr("w:passwd:******\""));
  EXPECT_EQ(unpacked.read("a.prt"), "{}");

  testHome.write("jobs/2.zip", "no archive");
  EXPECT_FALSE(dvconJobRequestRead(folder_ + "2.zip", false, &request));
  EXPECT_EQ(dpgErrorGetLastCode(), 13049);
}

// The result is packed with the order for a thumbnail, which lies in a folder where others may
// write.
TEST_F(JobFile, NoLinkOfAnotherUserGetsAFileIntoTheResult) {
  if (geteuid() != 0) GTEST_SKIP() << "only root can give links away";
  testHome.write("alone/1.paj", R"(<publish><input filename="a.prt" /></publish>)");
  const std::string secret = testHome.write("secret", "s3cret"), archive = folder_ + "1.zip";
  // The job file is at the top of its archive, so its results are called jobs/output, and
  // makeOutputFolder looks for the order in the folder of that name.
  const std::string order = folder_ + "output/" + DVCON_THUMBNAIL_ORDER;
  std::filesystem::create_directories(folder_ + "output");
  ASSERT_EQ(dfuZipCreate((testHome.path + "alone").c_str(), archive.c_str()), 0);
  std::filesystem::create_symlink(secret, order);
  for (const bool isOwn : {true, false}) {
    SCOPED_TRACE(isOwn ? "the user's own" : "another user's");
    const uid_t maker = isOwn ? geteuid() : 65534;
    // lchown changes the owner of the link itself. chown would follow it and change the owner of
    // the secret file.
    ASSERT_EQ(lchown(order.c_str(), maker, maker), 0);
    dvconRequestTexts request;
    ASSERT_TRUE(dvconJobRequestRead(archive, false, &request)) << dpgErrorGetLastText();
    // A link that isn't followed is no error: the job goes on without an order. Completion removes
    // the output folder, so the second round can't find the copy of the first.
    EXPECT_EQ(std::filesystem::exists(request.outputDirectory + "/" + DVCON_THUMBNAIL_ORDER),
              isOwn);
    dvconChildCompleteCommand(-1);
  }
}

// The archive lies in a folder that contains the installation.
TEST_F(JobFile, AnArchiveChangesNoInstallation) {
  const std::string archive = testHome.path + "1.zip";
  testHome.write("recipe/tarn2ks.ksr", "installed");
  testHome.write("recipes/tarn2ks.ksr", "installed");
  // Makes "recipes" a folder of the installation as well, in addition to "recipe".
  setenv("KSTEL_TARN2KS_RECIPE", (testHome.path + "recipes").c_str(), 1);
  // "recipes/new.rcp" doesn't exist yet: an archive may not add files to the installation either,
  // not just replace them.
  for (const std::string file :
       {"recipe/tarn2ks.ksr", "recipes/new.rcp", "bin/kssthumb", "x64_windows/obj/writer.so"}) {
    // Leaves one forbidden file per archive, so that each path has to be recognized by itself.
    std::filesystem::remove_all(testHome.path + "sent");
    testHome.write("sent/" + file, "sent");
    testHome.write("sent/1.paj", "<publish><input filename=\"a.prt\" /></publish>");
    ASSERT_EQ(dfuZipCreate((testHome.path + "sent").c_str(), archive.c_str()), 0);
    dvconRequestTexts request;
    EXPECT_FALSE(dvconJobRequestRead(archive, false, &request)) << file;
    EXPECT_THAT(dpgErrorGetLastText(), testing::HasSubstr(file + " of the installation"));
    dvconChildCompleteCommand(-1);
    // The job file is harmless but doesn't stay either: an archive is refused as a whole.
    EXPECT_FALSE(testHome.has("1.paj"));
  }
  unsetenv("KSTEL_TARN2KS_RECIPE");
  EXPECT_EQ(testHome.read("recipe/tarn2ks.ksr"), "installed");
}

TEST_F(JobFile, AnArchiveThatCannotBeUsedTakesNobodysFiles) {
  testHome.write("jobs/A.prt", "somebody's own");
  const std::string twice = testHome.write("sent/a.prt", "{}");
  const std::string damaged = testHome.write("sent/z.prt", "a text that is long enough");
  // The file to be damaged comes last, so there are intact entries before it.
  const char* files[] = {twice.c_str(), twice.c_str(), damaged.c_str()};
  const std::string archive = folder_ + "1.zip";
  ASSERT_EQ(dfuZipCreateFromFiles(archive.c_str(), files, 3, false), 0);
  std::string bytes = testHome.read("jobs/1.zip");
  // "PK\x01\x02" begins the directory of a zip archive, which follows the last entry. Eight bytes
  // before it is still within z.prt, whose text is long enough for that. One changed bit makes the
  // entry fail its check.
  bytes[bytes.find("PK\x01\x02") - 8] ^= 1;
  testHome.write("jobs/1.zip", bytes);
  dvconRequestTexts request;
  EXPECT_FALSE(dvconJobRequestRead(archive, false, &request));
  dvconChildCompleteCommand(-1);
  EXPECT_EQ(testHome.read("jobs/A.prt"), "somebody's own");
}

// A recipe starts programs, and an archive can come from anybody.
TEST_F(JobFile, ARecipeInAnArchiveChoosesNoPrograms) {
  const std::string recipe = folder_ + "a.rcp", archive = folder_ + "1.zip";
  testHome.write("mail/a.rcp",
                 "file=*-rcp\nver=5\nadapter/rot=2\nadapter/externalProcessPost=/sent\n");
  testHome.write("mail/1.paj", "<publish><input filename=\"a.prt\" /><output rcpname=\"" + recipe +
                                   "\" /></publish>");
  std::filesystem::create_directory(folder_);
  ASSERT_EQ(dfuZipCreate((testHome.path + "mail").c_str(), archive.c_str()), 0);
  // Joins a harmless setting and one that starts a program. "2" means that the recipe was read
  // without its program, "2/sent" that it was read in full.
  const auto settings = [&] {
    drcpFile* opened = drcpFileOpen("tarn2ks", recipe.c_str());
    const std::string rot = drcpFileGetString(opened->adapter, "rot", "");
    const std::string found = rot + drcpFileGetString(opened->adapter, "externalProcessPost", "");
    drcpFileClose(opened);
    return found;
  };
  dvconRequestTexts request;
  ASSERT_TRUE(dvconJobRequestRead(archive, false, &request)) << dpgErrorGetLastText();
  EXPECT_EQ(settings(), "2");
  dvconChildCompleteCommand(-1);
  // The unpacked recipe still lies in the folder. It is no longer foreign, because
  // dvconJobValuesClear resets what drcpForeignFolderSet has set.
  EXPECT_EQ(settings(), "2/sent") << "when the user himself chooses it";
}

TEST_F(JobFile, AnArchiveNamesNoRecipeElsewhereThatChoosesPrograms) {
  // The recipe is neither in the archive nor in the folder of the job. It counts as foreign
  // because the job file names it: the recipe then differs from recipeBefore, and
  // dvconJobRequestRead passes "/" as the foreign folder.
  const std::string recipe = testHome.write(
      "earlier/a.rcp", "file=*-rcp\nver=5\nadapter/rot=2\nadapter/externalProcessPost=/sent\n");
  testHome.write("mail/1.paj", "<publish><input filename=\"a.prt\" /><output rcpname=\"" + recipe +
                                   "\" /></publish>");
  std::filesystem::create_directory(folder_);
  const std::string archive = folder_ + "1.zip";
  ASSERT_EQ(dfuZipCreate((testHome.path + "mail").c_str(), archive.c_str()), 0);
  dvconRequestTexts request;
  ASSERT_TRUE(dvconJobRequestRead(archive, false, &request)) << dpgErrorGetLastText();
  // Must happen before completion, since the restriction ends with the job.
  drcpFile* opened = drcpFileOpen("tarn2ks", request.recipe.c_str());
  EXPECT_STREQ(drcpFileGetString(opened->adapter, "rot", ""), "2");
  EXPECT_STREQ(drcpFileGetString(opened->adapter, "externalProcessPost", ""), "");
  drcpFileClose(opened);
  dvconChildCompleteCommand(-1);
}

TEST_F(JobFile, ARecipeInAnArchiveDoesNotPassForTheUsersOwn) {
  const std::string archive = folder_ + "1.zip", included = folder_ + "common.rcp";
  const std::string sent = "file=*-rcp\nver=5\nadapter/rot=2\nadapter/externalProcessPost=/sent\n";
  const std::string recipe = testHome.write("jobs/a.rcp", "file=*-rcp\nver=5\n");
  const std::string other = testHome.write(
      "jobs/b.rcp", "file=*-rcp\nver=5\nadapter/copyrightFile=/own\n#include=" + included + "\n");
  testHome.write("jobs/common.rcp", "adapter/externalProcessPost=/own\n");
  testHome.write("sent/a.rcp", sent);
  testHome.write("sent/common.rcp", sent);
  testHome.write("sent/1.paj", "<publish><input filename=\"a.prt\" /></publish>");
  ASSERT_EQ(dfuZipCreate((testHome.path + "sent").c_str(), archive.c_str()), 0);
  const struct {
    const char* name;
    std::string recipe;
    const char* ownFile;
  } cases[] = {{"replaced", recipe, ""}, {"includes a replaced one", other, "/own"}};
  for (const auto& c : cases) {
    SCOPED_TRACE(c.name);
    // Stands for the user's choice. The job file names no recipe, so the foreign folder is "", and
    // only the list of unpacked files tells that a recipe has been replaced.
    dvconRunState.recipeName = c.recipe;
    dvconRequestTexts request;
    ASSERT_TRUE(dvconJobRequestRead(archive, false, &request)) << dpgErrorGetLastText();
    drcpFile* opened = drcpFileOpen("tarn2ks", request.recipe.c_str());
    ASSERT_TRUE(opened);
    // Shows that the sent recipe was really read, as neither a.rcp nor b.rcp of the user sets
    // "rot". Otherwise the empty program below would prove nothing.
    EXPECT_STREQ(drcpFileGetString(opened->adapter, "rot", ""), "2");
    EXPECT_STREQ(drcpFileGetString(opened->adapter, "externalProcessPost", ""), "");
    EXPECT_STREQ(drcpFileGetString(opened->adapter, "copyrightFile", ""), c.ownFile);
    drcpFileClose(opened);
    // Brings back the user's a.rcp and common.rcp, with which the second case must start.
    dvconChildCompleteCommand(-1);
  }
}

TEST_F(JobFile, ALargeOneIsRefused) {
  // The blanks alone reach the limit, and the elements around them exceed it. They compress well,
  // so the archive stays small.
  const std::string job =
      "<publish><input filename=\"a.prt\" />" + std::string(DFU_LONGEST_TEXT, ' ') + "</publish>";
  testHome.write("large/1.paj", job);
  const std::string archive = folder_ + "1.zip";
  std::filesystem::create_directory(folder_);
  ASSERT_EQ(dfuZipCreate((testHome.path + "large").c_str(), archive.c_str()), 0);
  testing::internal::CaptureStderr();
  dvconRequestTexts request;
  for (const std::string& file : {archive, testHome.path + "large/1.paj"}) {
    EXPECT_FALSE(dvconJobRequestRead(file, false, &request));
    dvconChildCompleteCommand(-1);
  }
  const std::string log = testing::internal::GetCapturedStderr();
  EXPECT_THAT(log, testing::HasSubstr("Job file " + folder_ + "1.paj is too large"));
  // A job file that is too large to read can't be masked either, so the user is told that the
  // archive keeps its passwords.
  EXPECT_THAT(log, testing::HasSubstr("Passwords stay in " + archive));
  EXPECT_THAT(log, testing::HasSubstr("Job file " + testHome.path + "large/1.paj is too large"));
  EXPECT_FALSE(testHome.has("jobs/1.paj"));
}

// Whoever may write in the folder of the job can give the output folder's name to another folder.
TEST_F(JobFile, NoOtherFolderTakesThePlaceOfTheResult) {
  testHome.write("single/1.paj", R"(<publish><input filename="a.prt" /></publish>)");
  // Has the same inner name, "output_job", as the real output folder. Once its parent is renamed,
  // the path that the run has stored leads here.
  testHome.write("jobs/private/output_job/diary", "mine");
  const std::string archive = folder_ + "1.zip";
  ASSERT_EQ(dfuZipCreate((testHome.path + "single").c_str(), archive.c_str()), 0);
  dvconRequestTexts request;
  ASSERT_TRUE(dvconJobRequestRead(archive, false, &request)) << dpgErrorGetLastText();
  std::filesystem::rename(folder_ + ".unfinished_1", folder_ + "away");
  std::filesystem::rename(folder_ + "private", folder_ + ".unfinished_1");
  // The path exists and could be packed, but dpgTemporaryIsOwn finds that the folder isn't the one
  // that the job made.
  EXPECT_FALSE(dvconJobOutputPack());
  dvconChildCompleteCommand(-1);
  EXPECT_FALSE(testHome.has("jobs/output.zip"));
  // Completion removes the output folder by its path. It must spare this one, which only has the
  // name.
  EXPECT_EQ(testHome.read("jobs/.unfinished_1/output_job/diary"), "mine");
}

TEST_F(JobFile, WhatAKilledJobReplacedComesBackBeforeTheNextOne) {
  // Imitates a job that was killed after it had put files aside: they are kept as usual but never
  // restored. It returns nothing, as the ASSERT macros require.
  const auto leave = [&](const std::vector<std::string>& names) {
    dfuEarlierFiles left;
    ASSERT_TRUE(dfuEarlierFilesBegin(&left, folder_));
    for (const std::string& name : names) {
      testHome.write("jobs/" + name, R"(<publish><input filename="a.prt" /></publish>)");
      ASSERT_TRUE(dfuEarlierFileKeep(&left, name));
    }
    // A process that dies loses its lock. Without this, the next job would have to take the files
    // for those of a running one.
    close(left.lock);
  };
  leave({"1.paj", "a.prt"});
  // read() writes a text that is no job to 1.paj. The request can only come out right if
  // dfuEarlierFilesRecover puts the earlier job file back before anything is read.
  EXPECT_EQ(read("left by the killed job"), "|JOBS/a.prt|||||JOBS/|");
  EXPECT_TRUE(testHome.has("jobs/a.prt"));
  dvconChildCompleteCommand(-1);

  leave({"b.prt"});
  // The same for a model from the command line, which has no job file: b.prt must be back by the
  // time the command for it is handed out.
  dvconCommandFileAdd(&dvconRoot, {.file = (folder_ + "b.prt").c_str()});
  const char* texts[7];
  EXPECT_EQ(dvconChildMultiFileCommandGet(texts, texts + 1, texts + 2, texts + 3, texts + 4,
                                          texts + 5, texts + 6),
            1);
  EXPECT_TRUE(testHome.has("jobs/b.prt"));
}

TEST_F(JobFile, NoPasswordStaysOfAnArchiveThatCannotBeUsed) {
  const std::string job = "<publish><input filename=\"a.prt\" password=\"s3cret\" /></publish>";
  for (const char* name : {"a.paj", "b.paj", "sub/deep/c.prt", "z.prt"})
    testHome.write(std::string("two/") + name, job);
  const std::string archive = folder_ + "1.zip";
  for (const std::string state : {"whole", "damaged", "cut off"}) {
    SCOPED_TRACE(state);
    const bool isWhole = state == "whole";
    std::filesystem::remove_all(folder_);
    std::filesystem::create_directory(folder_);
    ASSERT_EQ(dfuZipCreate((testHome.path + "two").c_str(), archive.c_str()), 0);
    std::string bytes = testHome.read("jobs/1.zip");
    // "PK\x05\x06" begins the record that ends a zip archive. Without it the directory can't be
    // found. In the other states nothing is cut, so the later append of bytes.substr(end) adds
    // nothing.
    const size_t end = state == "cut off" ? bytes.find("PK\x05\x06") : bytes.size();
    if (state == "damaged") bytes[bytes.find("PK\x01\x02") - 8] ^= 1;  // within the entry of z.prt
    testHome.write("jobs/1.zip", bytes.substr(0, end));
    dvconRequestTexts request;
    EXPECT_EQ(dvconJobRequestRead(archive, false, &request), isWhole);
    // Masking on completion also works on a broken archive and may fail at it. That must not
    // replace the error that says why the job failed.
    const std::string error = dpgErrorGetLastText();
    dvconChildCompleteCommand(-1);
    EXPECT_EQ(dpgErrorGetLastText(), error) << "the parent gets it";
    // Completes the archive.
    testHome.write("jobs/1.zip", testHome.read("jobs/1.zip") + bytes.substr(end));
    const TestFolder unpacked;
    // The result isn't checked, since the damaged archive can't be unpacked in full. The two job
    // files are intact in all three states.
    dfuUnzip(archive.c_str(), unpacked.path.c_str(), nullptr, nullptr);
    for (const char* name : {"a.paj", "b.paj"}) {
      // After a failure the unpacked files are removed again. After success they stay, but with
      // their passwords masked, even in the job file that wasn't used.
      EXPECT_EQ(testHome.has(std::string("jobs/") + name), isWhole);
      EXPECT_THAT(testHome.read(std::string("jobs/") + name),
                  testing::Not(testing::HasSubstr("s3cret")));
      EXPECT_THAT(unpacked.read(name), testing::HasSubstr("\"******\""));
    }
    // Folders that unpacking has created go as well, here two levels of them.
    EXPECT_EQ(testHome.has("jobs/sub"), isWhole);
  }
}

}  // namespace
