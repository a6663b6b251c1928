/*
 * Runs short shell scripts as real child processes and checks how they are started, read, written
 * to and ended. A test starts a script, exchanges lines with it or reads it to its end, and then
 * closes it, which also frees its record. Besides plain exchanges, the scripts stay silent, flood,
 * crash, close their output or never connect.
 */
#include "driver/dvcon/programs/program.h"

#include <gmock/gmock.h>
#include <gtest/gtest.h>
#include <signal.h>
#include <unistd.h>

#include "driver/dvcon/start.h"
#include "driver/dvcon/state.h"
#include "driver/dvcon/test_home.h"
#include "foundation/dpg/error.h"
#include "platform/plat/time.h"

namespace {

class Program : public testing::Test {
 protected:
  void TearDown() override { dvconReset(); }

  // The name is the same for each script, so the one before must be closed first: while it runs,
  // dvconProgramStart returns it and ignores the new script.
  static dvconChildProgram* start(const std::string& lines,
                                  const std::vector<std::string>& arguments = {}) {
    std::vector<std::string> all = {testHome.writeProgram("program", lines)};
    all.insert(all.end(), arguments.begin(), arguments.end());
    return dvconProgramStart("test", all, -1);
  }

  // Returns everything that the program prints, with a '|' after each line.
  static std::string readAll(dvconChildProgram* program) {
    std::string text;
    dvconProgramFollow(program, 0, [&text](const std::string& line) {
      text += line + "|";
      return true;
    });
    return text;
  }
};

TEST_F(Program, LinesEndWhereTheNextOneBegins) {
  dvconChildProgram* program =
      start(R"(printf 'abc\001Idone\n'; printf 'dos\r\n' >&2; printf "$1"; exit 3)", {"no end"});
  ASSERT_NE(program, nullptr);
  EXPECT_EQ(dvconProgramFind("test"), program);
  // The byte 1 ends "abc" but stays in the buffer, so it also begins the next line. The "\r" is
  // dropped, and the last line has no "\n" because the output ends there.
  EXPECT_EQ(readAll(program), "abc\n|\1Idone\n|dos\n|no end|");
  // Reading to the end has marked the program as lost, so its name isn't found. The pointer stays
  // valid until the close.
  EXPECT_EQ(dvconProgramFind("test"), nullptr);
  EXPECT_EQ(dvconProgramWait(program, 1000), 3);
  dvconProgramClose(program);
}

TEST_F(Program, MayCloseItsOutputAndWorkOn) {
  dvconChildProgram* program = start("echo ready; exec >/dev/null 2>&1; sleep 1; exit 3");
  EXPECT_EQ(readAll(program), "ready\n|");
  // No wait is needed: dvconProgramFollow returned only after the exit, and the status is stored.
  EXPECT_EQ(dvconProgramWait(program, 0), 3);
  dvconProgramClose(program);
}

TEST_F(Program, HearsWhatItIsTold) {
  dvconChildProgram* program = start("while read line; do echo \"got $line\"; done");
  char line[64];
  // A timeout leaves the program usable, so the same one answers below.
  EXPECT_EQ(dvconProgramReadLine(program, line, sizeof line, 50), -2);
  EXPECT_TRUE(dvconProgramCommand(program, 'F', "a b.prt"));
  EXPECT_EQ(dvconProgramReadLine(program, line, sizeof line, 0), 13);
  EXPECT_STREQ(line, "got Fa b.prt\n");
  dvconProgramClose(program);
}

TEST_F(Program, IsReadStepByStep) {
  dvconChildProgram* program = start("read line; echo \"$line\"");
  EXPECT_EQ(dvconProgramBytesAvailable(program), 0);
  EXPECT_TRUE(dvconProgramWriteLine(program, "abc"));
  EXPECT_TRUE(dvconProgramFill(program));
  EXPECT_EQ(dvconProgramBytesAvailable(program), 4);
  char line[64];
  EXPECT_EQ(dvconProgramReadLine(program, line, sizeof line, 0), 4);
  // Nothing is left to read and the script ends, so this marks it as lost. From then on the count
  // is -1, not 0.
  EXPECT_FALSE(dvconProgramFill(program));
  EXPECT_EQ(dvconProgramBytesAvailable(program), -1);
  dvconProgramClose(program);

  EXPECT_TRUE(dvconExecutableExists(dvconShellGet()));
  EXPECT_FALSE(dvconExecutableExists("no-such-program"));
  EXPECT_EQ(dvconCommandLineJoin({"a", "b c", "d"}), "a \"b c\" d");
}

TEST_F(Program, IsEndedInTimeWhateverItDoes) {
  const struct {
    const char* name;
    const char* lines;
  } cases[] = {
      {"hangs and won't end", "echo ready; trap '' TERM; exec sleep 1000"},
      {"floods", "echo ready; exec yes"},
      {"crashes", "echo ready; kill -SEGV $$"},
      {"leaves its output open to another one", "echo ready; sleep 4 & exit 0"},
  };
  for (const auto& c : cases) {
    SCOPED_TRACE(c.name);
    dvconChildProgram* program = start(c.lines);
    const pid_t pid = program->process.pid;
    char line[64];
    EXPECT_EQ(dvconProgramReadLine(program, line, sizeof line, 0), 6);
    const int64_t begin = plat::TickMs();
    dvconProgramClose(program);
    // The limit is below the 4 seconds for which the last script's `sleep` holds the pipe, so a
    // close that waited for the end of the output would fail.
    EXPECT_LT(plat::TickMs() - begin, 3500);
    // Signal 0 only tests whether the process exists, and an ended one does until it is reaped.
    EXPECT_EQ(kill(pid, 0), -1) << "it is gone, and reaped";
  }
}

TEST_F(Program, PatienceEnds) {
  // The second script closes its output, so the wait for its exit runs out instead. The third is
  // never silent for long, but exceeds 1 * 10 seconds. The fourth has no time limit: its lines
  // have 2001 bytes, and the 49976th passes 100000000.
  const struct {
    const char* lines;
    int patience;
    const char* message;
  } cases[] = {
      {"echo one; sleep 1000", 1, "was silent for 1 seconds"},
      {"exec >/dev/null 2>&1; sleep 1000", 1, "was silent for 1 seconds"},
      {"while sleep 0.1; do echo waiting; done", 1, "still prints after 10 seconds"},
      {"exec yes $(printf %02000d)", 0, "prints without end"},
  };
  for (const auto& c : cases) {
    SCOPED_TRACE(c.lines);
    dvconChildProgram* program = start(c.lines);
    EXPECT_FALSE(dvconProgramFollow(program, c.patience, [](const std::string&) { return true; }));
    EXPECT_THAT(dpgErrorGetLastText(), testing::HasSubstr(c.message));
    dvconProgramClose(program);
  }
}

TEST_F(Program, CallsBackOnAPortOfItsOwn) {
  int taken = -1, listener = -1;
  // This socket stays open, so the second call can't bind its port and tries the next ones.
  const int first = dvconListenSocketOpen(&taken);
  const int port = dvconListenSocketOpen(&listener);
  EXPECT_NE(port, first);
  const std::string path = testHome.writeProgram(
      "caller", "exec 3<>/dev/tcp/127.0.0.1/$1; read -u 3 line; echo \"$line back\" >&3");
  dvconChildProgram* program = dvconProgramStart("caller", {path, std::to_string(port)}, listener);
  ASSERT_NE(program, nullptr);
  EXPECT_TRUE(dvconProgramWrite(program, "hello\n"));
  EXPECT_EQ(readAll(program), "hello back\n|");
  dvconProgramClose(program);
  close(taken);
}

TEST_F(Program, OnesThatCannotStart) {
  EXPECT_EQ(dvconProgramStart("missing", {"/no/such/program"}, -1), nullptr);
  int listener = -1;
  dvconListenSocketOpen(&listener);
  const std::string silent = testHome.writeProgram("silent", "exit 0");
  // The script exits without connecting, which is noticed within the 60 seconds allowed for that.
  // dvconProgramStart closes both the listener and the program itself.
  EXPECT_EQ(dvconProgramStart("silent", {silent}, listener), nullptr);
  EXPECT_EQ(dpgErrorGetLastCode(), 13018);
}

}  // namespace
