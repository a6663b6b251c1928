// Requests over pipes: how lines become requests, and how a worker answers its parent.

#include "driver/dvcon/request.h"

#include <fcntl.h>
#include <gmock/gmock.h>
#include <gtest/gtest.h>
#include <sys/wait.h>
#include <unistd.h>

#include <chrono>
#include <cstdlib>
#include <thread>

#include "driver/dvcon/options.h"
#include "driver/dvcon/progress.h"
#include "driver/dvcon/start.h"
#include "driver/dvcon/state.h"
#include "driver/dvcon/test_home.h"
#include "foundation/dpg/error.h"
#include "foundation/dpg/message.h"

namespace {

using testing::HasSubstr;
using testing::StartsWith;

// The driver's end of the connection to a parent process. The test plays the parent.
class ParentLine : public testing::Test {
 protected:
  // Pipe end 0 is read and end 1 is written. The worker's ends go into dvconRunState, and the test
  // keeps the other two.
  void SetUp() override {
    ASSERT_EQ(pipe2(toWorker_, O_CLOEXEC), 0);
    // O_NONBLOCK lets answers() find the pipe empty and return "" where a blocking read would wait
    // forever.
    ASSERT_EQ(pipe2(toParent_, O_CLOEXEC | O_NONBLOCK), 0);
    dvconReset();
    // This makes dvconChildCommandRead expect the "$...$" lines of a server. Tests of a parent
    // driver switch to DVF_RUN_CHILD.
    dvconRunState.runMode = DVF_RUN_WORKER;
    dvconRunState.channel = DVCON_CHANNEL_PIPES;
    dvconRunState.input = toWorker_[0];
    dvconRunState.output = toParent_[1];
    dpgMessage.console = DPG_CONSOLE_NONE;
  }
  void TearDown() override {
    for (const int end : {toWorker_[0], toWorker_[1], toParent_[0], toParent_[1]}) close(end);
    dvconReset();
  }

  // The same thread usually writes and then reads, so the text must fit into the pipe's buffer (64
  // KiB by default on Linux). The longest one here has about 40,000 bytes.
  void send(const std::string& text) {
    ASSERT_EQ(write(toWorker_[1], text.data(), text.size()), static_cast<ssize_t>(text.size()));
  }
  void hangUp() {
    close(toWorker_[1]);
    // TearDown closes all four ends. With the old number it could close a descriptor that has been
    // given out again; close(-1) only fails.
    toWorker_[1] = -1;
  }
  // Takes out all that the worker has written so far, up to 65536 bytes, so the next call sees
  // only later answers. Nothing waiting gives "".
  std::string answers() {
    std::string text(65536, 0);
    const ssize_t count = read(toParent_[0], text.data(), text.size());
    text.resize(count > 0 ? static_cast<size_t>(count) : 0);
    return text;
  }

  // Returns "recipe|file|workspace|part|form|output name|output directory", or the result if it
  // isn't 1.
  static std::string readRequest() {
    char* texts[7];
    // All seven pointers are set to null before anything is read, so the loop below may test and
    // free them even if the result is 0 or -1.
    const int result = dvconChildCommandRead(&texts[0], &texts[1], &texts[2], &texts[3], &texts[4],
                                             &texts[5], &texts[6]);
    std::string all;
    for (char* text : texts) {
      // A missing recipe still leaves its bar: a request with only a file becomes "|a.prt|||||".
      all += (all.empty() && text == texts[0] ? "" : "|") + std::string(text ? text : "");
      free(text);
    }
    return result == 1 ? all : std::to_string(result);
  }

  int toWorker_[2];
  int toParent_[2];
};

// Covers the rules of readRun. For "bracket<generic> prt - - /some/dir", the bracket is split
// first (part "bracket", name "generic"), then ".prt" is added, then the location is put in front.
// The form becomes "-", because only "master_rep" counts as no form.
TEST_F(ParentLine, RunLinesBecomeRequests) {
  dvconRunState.recipeName = "my";
  // Used when a line has no seventh field. In the case "everything" that field is "/o@_2", so "/o
  // 2" takes its place.
  dvconRunState.outputPath = "/out";
  const struct {
    const char* name;
    const char* line;
    const char* request;
    int32_t fileType, mode, depth;
  } cases[] = {
      {"shortest", "a prt", "my|a.prt|||||/out", DVCON_FILE_PART, 0, -1},
      {"extension is there", "X.ASM asm", "my|X.ASM|||||/out", DVCON_FILE_ASSEMBLY, 0, -1},
      {"extension and version", "a.prt.12 prt", "my|a.prt.12|||||/out", DVCON_FILE_PART, 0, -1},
      {"location", "a.prt PRT master_rep - /m", "my|/m/a.prt|||||/out", DVCON_FILE_PART, 0, -1},
      {"everything", "a asm rep@_1 - /m/ /o@_2", "my|/m/a.asm|||rep 1||/o 2", DVCON_FILE_ASSEMBLY,
       0, -1},
      {"instance", "bracket<generic> prt - - /some/dir",
       "my|/some/dir/generic.prt||bracket|-||/out", DVCON_FILE_PART, 0, -1},
      {"instance in brackets", "<m@_6><bolt> prt", "my|bolt.prt||m 6|||/out", DVCON_FILE_PART, 0,
       -1},
      {"escaped name", "a@_b asm", "my|a b.asm|||||/out", DVCON_FILE_ASSEMBLY, 0, -1},
      {"workspace", "top viewsingle master_rep - wsname:ws1", "my|top.asm|ws1||||/out",
       DVCON_FILE_ASSEMBLY, DVCON_LEVELS_VIEW_SINGLE, 1},
      {"one level", "top singlelevel", "my|top.asm|||||/out", DVCON_FILE_ASSEMBLY,
       DVCON_LEVELS_SINGLE, 1},
      {"name as it is", "a<b>.xyz ignore", "my|a<b>.xyz|||||/out", DVCON_FILE_UNKNOWN, 0, -1},
  };
  for (const auto& c : cases) {
    SCOPED_TRACE(c.name);
    // readLine removes only the "\n". The "\r" disappears because readRun splits at white space,
    // of which it is a part.
    send(std::string("$RUN$ ") + c.line + "\r\n");
    EXPECT_EQ(readRequest(), c.request);
    EXPECT_EQ(dvconFileTypeGet(), c.fileType);
    EXPECT_EQ(dvconSingleLevelModeGet(), c.mode);
    EXPECT_EQ(dvconSingleLevelDepthGet(), c.depth);
    dvconChildCompleteCommand(-1);  // as after every request
    // readRun sets the depth to 1 for single levels but never sets it back. If completing a
    // request didn't do so, the case after "workspace" would inherit the 1.
    EXPECT_EQ(dvconSingleLevelDepthGet(), -1);
  }
}

// readFromServer skips the first line with a warning, takes type and version from the second, then
// cuts that line at "$RUN$" and reads the rest as a request. The version stays 900, because
// assumeServerVersion replaces only a 0.
TEST_F(ParentLine, AServerLineMayCarryARequest) {
  send("nonsense\n$SERVER$ helper 900 $RUN$ a.prt prt\n$EXIT$\n");
  // SetUp has silenced the console, but the warning about the first line is to be found on
  // standard error.
  dpgMessage.console = DPG_CONSOLE_ERROR;
  testing::internal::CaptureStderr();
  EXPECT_EQ(readRequest(), "|a.prt|||||");
  EXPECT_THAT(testing::internal::GetCapturedStderr(), HasSubstr("[nonsense] is no request"));
  EXPECT_EQ(dvconServerTypeGet(), DVF_SERVER_HELPER);
  EXPECT_EQ(dvconServerVersionGet(), 900);
  EXPECT_THAT(answers(), HasSubstr("$MSG$ LOGID: <NO LOG>\n"));
  EXPECT_EQ(readRequest(), "0");
  // The type is known only after the "$SERVER$" line, so this second call is the first to announce
  // a helper. It does so before it waits for a line.
  EXPECT_EQ(answers(), "$HELPER$ READY\n");
}

// An at sign that begins no valid escape stays as it is. Four hex digits are a UTF-16 unit that
// becomes UTF-8: @D83D@DE00 is the pair for U+1F600, which takes four bytes.
TEST_F(ParentLine, EscapesBecomeCharacters) {
  const struct {
    const char* text;
    const char* decoded;
  } cases[] = {
      {"plain", "plain"},
      {"a@_b@@c", "a b@c"},
      {"@HJ", "\x02"},
      {"@00E9@VQ", "\xC3\xA9\xC3\xA9"},
      {"@D83D@DE00", "\xF0\x9F\x98\x80"},
      {"@D83Dx", "@D83Dx"},    // half of a surrogate pair
      {"a@0000b", "a@0000b"},  // a zero would end the text
      {"me@example", "me@example"},
      {"end@", "end@"},
  };
  for (const auto& c : cases) {
    // Decoding changes the text in place, so it needs a writable copy. The longest case has 10
    // characters and the final zero.
    char text[32];
    strcpy(text, c.text);
    dvconStringDecode(text);
    EXPECT_STREQ(text, c.decoded) << c.text;
  }
}

TEST_F(ParentLine, ALineInPiecesIsOneRequest) {
  const std::string directory(3000, 'd');  // longer than the buffer
  // The break lies within "master_rep". Only if both pieces are joined exactly does readRun
  // recognise the word and leave the form empty, as expected below.
  send("$SERVER$ hqn 800\n$RUN$ a prt master");
  // readRequest blocks this thread until the line is complete, so the rest has to come from
  // another one.
  std::thread parent([&] {
    std::this_thread::sleep_for(std::chrono::milliseconds(1300));
    send("_rep - /" + directory + "\n");
  });
  EXPECT_EQ(readRequest(), "|/" + directory + "/a.prt|||||");
  // The thread uses `directory` and the fixture by reference, so it must end before they do.
  parent.join();
}

// The pipe stays open and no "\n" has ever come, so the reader sees no end of input and must stop
// waiting by itself.
TEST_F(ParentLine, AnUnendedLineIsTakenFromAParentThatNeverEndsOne) {
  send("$RUN$ a prt");
  EXPECT_EQ(readRequest(), "|a.prt|||||");
}

TEST_F(ParentLine, TheLastLineNeedsNoEnd) {
  send("$RUN$ a prt\n$EXIT$");
  EXPECT_EQ(readRequest(), "|a.prt|||||");
  EXPECT_EQ(readRequest(), "0");
}

// The path is cut off, and using it could convert a file from the wrong folder. A lost line gives
// 0 and not -1: refuse isn't called, so no failure is counted.
TEST_F(ParentLine, ALineThatTheParentDidNotFinishIsNoRequest) {
  send("$RUN$ a prt master_rep - /models/fra");
  hangUp();
  EXPECT_EQ(readRequest(), "0");
  EXPECT_EQ(dvconFailureCountGet(), 0);
}

// Each case must use up exactly its own line: the answer is -1 with a reason, and the next request
// is read unharmed. In "too long", the text after the first 32767 bytes contains "$RUN$ b prt",
// which must not become a request.
TEST_F(ParentLine, UnusableRequestsAreAnsweredAndTheNextOneIsRead) {
  dvconRunState.serverVersion = 1000;
  const struct {
    const char* name;
    // A std::string, because one case contains a zero. Its length is given as 17: 11 characters,
    // the zero and 5 more.
    std::string line;
    const char* answer;
  } cases[] = {
      {"too long", "$RUN$ a prt - - /" + std::string(40000, 'x') + " $RUN$ b prt", "too long"},
      {"a zero inside", std::string("$RUN$ a prt\0 - /m", 17), "damaged"},
      {"no type", "$RUN$ a", "without a name and a type"},
      {"no such job file", "$JOB$ /jobs/1.paj", "Failed to process job file [/jobs/1.paj]"},
  };
  int failures = 0;
  // With this code in the list, the error that readers report before they refuse would also fail
  // the following job if refuse didn't clear jobFailed.
  dpgErrorFailListAdd(13050);
  for (const auto& c : cases) {
    SCOPED_TRACE(c.name);
    send(c.line + "\n$RUN$ next prt\n");
    EXPECT_EQ(readRequest(), "-1");
    EXPECT_FALSE(dpgErrors.jobFailed) << "the next job is another one";
    const std::string answer = answers();
    EXPECT_THAT(answer, HasSubstr("$ERROR$ "));
    EXPECT_THAT(answer, HasSubstr(c.answer));
    EXPECT_EQ(dvconFailureCountGet(), ++failures);
    EXPECT_EQ(readRequest(), "|next.prt|||||");
    // Removes the log name sent for the good request, so that the next case sees only its own
    // answers.
    answers();
  }
  dpgErrorFailListAdd(-1);
}

// This process reads 1024 bytes at a time, so the padding can lie in two of these blocks.
TEST_F(ParentLine, PaddingBetweenLinesIsDropped) {
  const std::string start = "$RUN$ a prt master_rep - /";
  // Lengths of the first line with its "\n". If it begins a block, then 100 leaves all three bytes
  // of padding in that block, 1022 leaves two, 1023 one and 1024 none.
  for (const size_t length : {100, 1022, 1023, 1024}) {
    SCOPED_TRACE(length);
    const std::string folder(length - start.size() - 1, 'm');
    send(start + folder + "\n<!>");
    EXPECT_EQ(readRequest(), "|/" + folder + "/a.prt|||||");
    // A line is recognised by its first characters, so padding left in front of "$RUN$" would turn
    // this request into an ignored line.
    send("<!>$RUN$ b prt\n");
    EXPECT_EQ(readRequest(), "|b.prt|||||");
  }
}

TEST_F(ParentLine, AWorkerEndsAfterItsLimit) {
  dvconExitCommandCountSet(2);
  send("$RUN$ a prt\n$RUN$ b prt\n$RUN$ c prt\n");
  EXPECT_EQ(readRequest(), "|a.prt|||||");
  EXPECT_EQ(readRequest(), "|b.prt|||||");
  // The limit is checked before anything is read, so the third request stays in the pipe.
  EXPECT_EQ(readRequest(), "0");
}

// "?" is reported as an unknown command and reading goes on, while the "Z" line inside the request
// is skipped silently. The file name may contain a blank, because a field is the whole rest of its
// line.
TEST_F(ParentLine, AParentDriverSendsLetters) {
  dvconRunState.runMode = DVF_RUN_CHILD;
  send("T900 30 300\nVMdvcon 3\n?\nC\nFpart one.prt\nRmy\nZignored\nC\nX\n");
  EXPECT_EQ(readRequest(), "my|part one.prt|||||");
  EXPECT_EQ(dvconTimeoutShortGet(), 30);
  EXPECT_EQ(dvconTimeoutLongGet(), 300);
  // The "3" is read as a hexadecimal number, and DPG_MONITOR_SET adds the top bit.
  EXPECT_EQ(dpgMonitorModuleGet(dpgMonitorModuleRegister("dvcon"))->flags, 0x80000003);
  dpgMonitorModuleGet(dpgMonitorModuleRegister("dvcon"))->flags = 0;
  EXPECT_EQ(dpgErrorGetLastCode(), 13003);
  EXPECT_EQ(readRequest(), "0");
}

// Version 800 is the first whose answers end with "\n". A line break inside an error text becomes
// a blank, otherwise "$DONE$ b]" would stand on a line of its own and look like a success.
TEST_F(ParentLine, AnswersEndAsTheServerWantsThem) {
  const struct {
    const char* name;
    int32_t version;
    int status;
    const char* file;
    const char* error;  // reported before the answer
    const char* answer;
  } cases[] = {
      {"new server", 800, 0, "/out/a.kss", nullptr, "$DONE$ /out/a.kss\n"},
      {"old server", 799, 0, "/out/a.kss", nullptr, "$DONE$ /out/a.kss"},
      {"drive letter", 800, 0, "c:/out/a.kss", nullptr, "$DONE$ c:\\out\\a.kss\n"},
      {"failure", 800, -1, "/out/a.kss", "Disk is full\n", "$ERROR$ Disk is full\n"},
      {"failure, old server", 700, -1, nullptr, "Disk is full\n", "$ERROR$ Disk is full"},
      {"nothing written", 800, 0, nullptr, nullptr,
       "$ERROR$ Output file name has not been specified\n"},
      {"no lines of its own", 800, -1, nullptr, "No [a\n$DONE$ b]\n", "$ERROR$ No [a $DONE$ b]\n"},
  };
  for (const auto& c : cases) {
    SCOPED_TRACE(c.name);
    dvconRunState.serverVersion = c.version;
    // Cases without a file rely on the previous answer having cleared the name. Otherwise "nothing
    // written" would report an old file as done.
    if (c.file) dvconOutputFileSet(c.file);
    if (c.error) dpgError(13000, 1, "%s", c.error);
    dvconChildCompleteCommand(c.status);
    EXPECT_EQ(answers(), c.answer);
  }
  // Three cases have the status -1. The fourth failure is "nothing written", in spite of its
  // status 0.
  EXPECT_EQ(dvconFailureCountGet(), 4);
}

// The first error is in the fail list and the later one isn't, so the first is the reason that the
// parent gets, with or without a failed part.
TEST_F(ParentLine, HearsWhyTheJobFailedAndNotWhatCameAfterwards) {
  dvconRunState.serverVersion = 800;
  dpgErrorFailListAdd(13000);
  for (const bool isPart : {false, true}) {
    dpgError(13000, 1, "A face is missing\n");
    dpgError(13001, 3, "A name is too long\n");
    if (isPart) dvconPartFail();
    dvconChildCompleteCommand(-1);
    EXPECT_EQ(answers(), "$ERROR$ A face is missing\n");
    // Only refuse clears this flag in the reader, and this test completes the command without it.
    dpgErrors.jobFailed = false;
  }
  dpgErrorFailListAdd(-1);
}

TEST_F(ParentLine, ProgressKeepsTheParentWaiting) {
  dvconRunState.serverVersion = 800;
  dvconRunState.timeoutShort = 30;
  dvconRunState.timeoutLong = 300;
  dvconProgressUpdate();
  EXPECT_EQ(answers(), "");
  dvconStageReport(DVF_STAGE_LONG, "Loading a.asm");
  EXPECT_EQ(answers(), "$TIME$ 300 Loading a.asm\n");
  dvconProgressUpdate();
  EXPECT_EQ(answers(), "") << "the next tick isn't due";
  // Makes the tick due at once, so the test needn't wait for the interval.
  dvconRunState.nextTick = 0;
  dvconProgressUpdate();
  EXPECT_EQ(answers(), "$TIME$ 300\n");
  dvconProgressPercent(1, 4);
  // The same percentage again sends nothing: the two calls give one line.
  dvconProgressPercent(1, 4);
  EXPECT_EQ(answers(), "$TIME$ 300\n");

  // A parent driver gets lines that begin with the byte 1 and a letter, and real percentages: 1 of
  // 2 is sent as 50. The server above got only its time-out again.
  dvconRunState.runMode = DVF_RUN_CHILD;
  dvconStageReport(DVF_STAGE_SHORT, "Writing");
  dvconRunState.nextPercentTick = 0;
  dvconProgressPercent(1, 2);
  dvconProgressComplete();
  EXPECT_EQ(answers(), "\1sWriting\n\1P 50\n\1C\n");
}

TEST_F(ParentLine, PasswordsStayOutOfTheLog) {
  // The second text has its colons escaped as @003A. The password must be found there too, and the
  // masked text shows plain colons.
  for (const std::string line : {"ws:passwd:secret", "ws@003Apasswd@003Asecret"}) {
    const std::string masked = dvconPasswordMask(line.c_str(), line.size());
    EXPECT_THAT(masked, testing::EndsWith(":passwd:***"));
  }
}

// ---- A worker in a separate process

int convertForTest(const char*, const char* file, const char*, const char*, const char*,
                   const char*, const char* outputDirectory, dvfFile**) {
  const std::string name = file;
  // Libraries print too, and a parent process would take such text for an answer.
  printf("%s is read\n", file);
  // Standard output is a pipe here and therefore buffered, and the child ends with _exit, which
  // doesn't flush it.
  fflush(stdout);
  // Neither an error nor an output file: the worker must still answer, with "The conversion
  // failed".
  if (name == "silent.prt") return 0;
  if (name == "broken.prt") {
    dpgError(56125, 1, "Can't load %s\n", file);
    return -1;
  }
  dvconStageReport(DVF_STAGE_LONG, ("Loading " + name).c_str());
  dvconOutputFileSet((std::string(outputDirectory) + "/" + name + ".kss").c_str());
  return 1;
}

// Runs the whole driver in a forked child, so that its standard streams, exit status and global
// state are separate from those of the test.
class Worker : public testing::Test {
 protected:
  void SetUp() override { testHome.writeRecipe("adapter/serverVersion=1000\n"); }

  // Runs the driver with these arguments and this input. Returns its standard output, and its exit
  // status in `status`.
  std::string run(const std::vector<std::string>& arguments, const std::string& input,
                  int* status) {
    int in[2], out[2];
    EXPECT_EQ(pipe(in), 0);
    EXPECT_EQ(pipe(out), 0);
    const pid_t child = fork();
    if (child == 0) {
      dup2(in[0], STDIN_FILENO);
      dup2(out[1], STDOUT_FILENO);
      // The child's copy of in[1] must go as well. While it is open, the child's input never ends,
      // even after the parent has closed its own end.
      for (const int end : {in[0], in[1], out[0], out[1]}) close(end);
      dvconProgramState = dvconProgram();
      dvconInit("tarn2ks", nullptr, nullptr, nullptr);
      // _exit skips the exit handlers and buffered output that the child has inherited from the
      // test program.
      _exit(runDriver(arguments, convertForTest, nullptr));
    }
    close(in[0]);
    // Without this, the loop below would never see the end of the output, because this process
    // would still hold a write end.
    close(out[1]);
    EXPECT_EQ(write(in[1], input.data(), input.size()), static_cast<ssize_t>(input.size()));
    // This is the hang-up that ends a worker whose input has no "$EXIT$".
    close(in[1]);
    std::string output;
    char bytes[4096];
    for (ssize_t count; (count = read(out[0], bytes, sizeof bytes)) > 0;) {
      output.append(bytes, static_cast<size_t>(count));
    }
    close(out[0]);
    // Waiting comes after reading: a child with more output than the pipe holds would block and
    // never end.
    waitpid(child, status, 0);
    *status = WIFEXITED(*status) ? WEXITSTATUS(*status) : -1;
    return output;
  }
};

TEST_F(Worker, ServesOneRequestAfterTheOtherUntilTheParentHangsUp) {
  int status = 0;
  const std::string output = run({"-EW", "CAD", "-DA", "me", "-CP", "-p", "/out"},
                                 "$SERVER$ hqn 1000\n"
                                 "$RUN$ one prt\n"
                                 "$RUN$ broken prt\n"
                                 "$JOB$ /jobs/1.paj\n"
                                 "$RUN$ silent prt\n"
                                 "$RUN$ two prt\n",
                                 &status);
  // The encoding is announced once, the log name before each answer. The "is read" lines of
  // convertForTest must not appear among the answers.
  EXPECT_EQ(output,
            "WORKER3 me CAD"
            "$MSG$ file.encoding=UTF-8\n"
            "$MSG$ LOGID: <NO LOG>\n"
            "$DONE$ /out/one.prt.kss\n"
            "$MSG$ LOGID: <NO LOG>\n"
            "$ERROR$ Can't load broken.prt\n"
            "$MSG$ LOGID: <NO LOG>\n"
            "$ERROR$ Failed to process job file [/jobs/1.paj]: No such file or directory\n"
            "$MSG$ LOGID: <NO LOG>\n"
            "$ERROR$ The conversion failed\n"
            "$MSG$ LOGID: <NO LOG>\n"
            "$DONE$ /out/two.prt.kss\n");
  // The three are broken, the job file and silent.
  EXPECT_EQ(status, 3) << "failed requests";
}

TEST_F(Worker, NamesTheLogOfEachJob) {
  int status = 0;
  const std::string output =
      run({"-EW", "CAD", "-CP", "-p", "/out", "-vn" + testHome.path + "job", "-vs"},
          "$SERVER$ hqn 1000\n$RUN$ broken prt\n$RUN$ one prt\n", &status);
  // assumeServerVersion starts the log and sends its name, without the folder, before the
  // conversion begins. So the name precedes the answer of the same job.
  EXPECT_THAT(output, HasSubstr("LOGID: job_2.log\n$ERROR$ Can't load broken.prt"));
  EXPECT_THAT(output, HasSubstr("LOGID: job_3.log\n$DONE$"));
  EXPECT_THAT(testHome.read("job_2.log"), HasSubstr("Error:56125: Can't load broken.prt"));
  EXPECT_THAT(testHome.read("job_3.log"), HasSubstr("Output file: "));
}

TEST_F(Worker, ConvertsTheFilesOfAnArgumentFile) {
  testHome.write("job.txt", "-p/out -vl" + testHome.path + "job.log broken.prt one.prt\n");
  int status = 0;
  // Without a worker's connection, the printed text does reach standard output. The second file is
  // converted although the first fails, and the status counts that one failure.
  EXPECT_EQ(run({"@" + testHome.path + "job.txt"}, "", &status),
            "broken.prt is read\none.prt is read\n");
  EXPECT_EQ(status, 1);
  const std::string log = testHome.read("job.log");
  EXPECT_THAT(log, HasSubstr("Error:56125: Can't load broken.prt"));
  EXPECT_THAT(log, HasSubstr("Output file: /out/one.prt.kss"));
}

TEST_F(Worker, StopsWhenItMustNotRun) {
  const struct {
    const char* name;
    std::vector<std::string> arguments;
    const char* output;
  } cases[] = {
      {"unknown option", {"-x", "one.prt"}, ""},
      {"help", {"-h", "one.prt"}, "Command Line : tarn2ks [options] <files>"},
      {"no such archive", {"-jzip", "one.zip"}, ""},
      {"no files", {}, ""},
  };
  for (const auto& c : cases) {
    SCOPED_TRACE(c.name);
    int status = 0;
    EXPECT_THAT(run(c.arguments, "", &status), HasSubstr(c.output));
    // An exit status keeps only eight bits, so -1 arrives as 255.
    EXPECT_EQ(status, 255);
  }
}

}  // namespace
