/*
 * Starts real system programs and checks what reaches them, what comes back, and how they end. The
 * usual course is Start, reading the output to its end, Wait for the exit status, then ClosePipes.
 * Some tests change the signal settings of the whole test process to play a difficult host. They
 * put them back afterwards, since later tests would inherit them.
 */
#include "platform/plat/process.h"

#include <fcntl.h>
#include <gtest/gtest.h>
#include <signal.h>
#include <sys/wait.h>
#include <unistd.h>

#include <cerrno>
#include <cstdio>
#include <map>
#include <utility>

#include "platform/plat/env.h"
#include "platform/plat/file.h"
#include "platform/plat/test_folder.h"
#include "platform/plat/time.h"

namespace {

// Reads until the end of the pipe or an error. The end comes only when every process that holds
// the writing side has closed it, so a descriptor leaked into another program shows up as a hang
// here. Callers read before they wait, since a program blocks once its pipe is full.
std::string ReadAll(int descriptor) {
  std::string text;
  char buffer[256];
  for (ssize_t n; (n = read(descriptor, buffer, sizeof buffer)) > 0;) text.append(buffer, n);
  return text;
}

TEST(Process, ArgumentsArriveAsTheyAre) {
  plat::Child child;
  // `printf` repeats its format for each further argument, so the bars in the output show where
  // one argument ends and the next begins.
  ASSERT_TRUE(plat::Start({"printf", "%s|", "a b", "$(id)", "\"; ls"}, plat::CHILD_OUTPUT, &child));
  EXPECT_EQ(ReadAll(child.output), "a b|$(id)|\"; ls|");
  EXPECT_EQ(plat::Wait(child, -1), 0);
  plat::ClosePipes(&child);
}

// If the second child inherited the first one's pipe, `cat` would wait for ever.
TEST(Process, APipeEndsWhenItsOwnerClosesIt) {
  plat::Child cat;
  plat::Child other;
  ASSERT_TRUE(plat::Start({"cat"}, plat::CHILD_INPUT | plat::CHILD_OUTPUT, &cat));
  ASSERT_TRUE(plat::Start({"sleep", "60"}, 0, &other));
  EXPECT_EQ(write(cat.input, "x", 1), 1);
  close(cat.input);
  // ClosePipes skips -1. With the old number left here it would close the descriptor a second
  // time, and by then that could belong to something else.
  cat.input = -1;
  EXPECT_EQ(ReadAll(cat.output), "x");
  EXPECT_EQ(plat::Wait(cat, 10000), 0);
  // A wait of 0 ms only looks once, and -1 means that the program still runs.
  EXPECT_EQ(plat::Wait(other, 0), -1);
  plat::Kill(other);
  plat::ClosePipes(&cat);
}

// `sleep` holds the pipe open, so reading ends only when `sleep` ends.
TEST(Process, WhatAProgramStartedEndsWithIt) {
  plat::Child shell;
  ASSERT_TRUE(plat::Start({"sh", "-c", "sleep 20; echo late"}, plat::CHILD_OUTPUT, &shell));
  // Gives the shell time to start `sleep`, so that there is a second process in the group to end.
  plat::SleepMs(200);
  const int64_t start = plat::TickMs();
  plat::Kill(shell);
  EXPECT_EQ(ReadAll(shell.output), "");
  // Had `sleep` survived, reading would have taken nearly the full 20 seconds.
  EXPECT_LT(plat::TickMs() - start, 10000);
  plat::ClosePipes(&shell);
}

TEST(Process, SurroundingsOfAProgram) {
  const TestFolder folder;
  const std::string errors = folder.path + "errors";
  const int descriptor = plat::Open(errors.c_str(), O_WRONLY | O_CREAT);
  // This list replaces the whole environment, so `$B` is empty. `sh` is still found, since the
  // lookup along PATH happens in this process before the program starts.
  const std::vector<std::string> environment = {"A=1 2"};
  const plat::Surroundings surroundings = {
      .folder = folder.path.c_str(), .environment = &environment, .streams = {-1, -1, descriptor}};
  plat::Child child;
  ASSERT_TRUE(plat::Start({"sh", "-c", "pwd; echo \"$A$B\"; echo wrong >&2"}, plat::CHILD_OUTPUT,
                          &child, surroundings));
  // `pwd` prints no slash at the end, unlike the folder's path.
  const std::string inside = folder.path.substr(0, folder.path.size() - 1);
  EXPECT_EQ(ReadAll(child.output), inside + "\n1 2\n");
  EXPECT_EQ(plat::Wait(child, -1), 0);
  EXPECT_EQ(folder.read("errors"), "wrong\n");
  plat::ClosePipes(&child);
  close(descriptor);
}

TEST(Process, WhatWasSetReachesPrograms) {
  plat::PutEnv("PLAT_CHILD=set");
  plat::Child child;
  ASSERT_TRUE(plat::Start({"printenv", "PLAT_CHILD"}, plat::CHILD_OUTPUT, &child));
  EXPECT_EQ(ReadAll(child.output), "set\n");
  EXPECT_EQ(plat::Wait(child, -1), 0);
  plat::ClosePipes(&child);
}

// The host may block signals in its threads. A program that inherited that could not be ended.
TEST(Process, NoSignalIsHeldFromAProgram) {
  sigset_t all;
  sigset_t before;
  sigfillset(&all);
  pthread_sigmask(SIG_BLOCK, &all, &before);
  const auto handler = signal(SIGPIPE, SIG_IGN);
  plat::Child child;
  const bool started =
      plat::Start({"grep", "-E", "^Sig(Blk|Ign)", "/proc/self/status"}, plat::CHILD_OUTPUT, &child);
  // Everything is put back before the first ASSERT, which would leave the function at once when it
  // fails.
  signal(SIGPIPE, handler);
  pthread_sigmask(SIG_SETMASK, &before, nullptr);
  ASSERT_TRUE(started);
  // Starts at 1 so that a line that couldn't be read isn't taken for an empty signal set.
  uint64_t blocked = 1;
  uint64_t ignored = 1;
  const std::string status = ReadAll(child.output);
  EXPECT_EQ(sscanf(status.c_str(), "SigBlk: %lx SigIgn: %lx", &blocked, &ignored), 2) << status;
  EXPECT_EQ(blocked, 0U);
  EXPECT_EQ(ignored & 0x7FFFFFFF, 0U);  // the C library itself ignores two signals above these 31
  EXPECT_EQ(plat::Wait(child, -1), 0);
  plat::ClosePipes(&child);
}

// The host may ignore SIGCHLD, so nobody can ask for the status.
TEST(Process, AnEndWithoutAStatusIsAnEnd) {
  const auto handler = signal(SIGCHLD, SIG_IGN);
  plat::Child child;
  const bool started = plat::Start({"false"}, 0, &child);
  // With SIGCHLD ignored the system drops the status, so waitpid() fails once the program has
  // ended. The result is STATUS_LOST and not the 1 that `false` returns.
  const int status = plat::Wait(child, 10000);
  signal(SIGCHLD, handler);
  ASSERT_TRUE(started);
  EXPECT_EQ(status, plat::STATUS_LOST);
}

// Plays a host that collects any child that has ended. It loops because several ends may arrive as
// a single signal.
void reapAny(int) {
  while (waitpid(-1, nullptr, WNOHANG) > 0) {}
}

TEST(Process, TheStatusIsKeptFromTheHost) {
  for (const auto host : {SIG_IGN, reapAny}) {
    const auto before = signal(SIGCHLD, host);
    // 137 is 128 + 9, the number of SIGKILL. The last program closes its output before it ends, so
    // reading finishes early and Wait still has to get the 4 that comes later.
    for (const auto& [lines, status] : std::map<std::string, int>{
             {"cat; exit 3", 3}, {"kill -KILL $$", 137}, {"exec >&-; sleep 0.1; exit 4", 4}}) {
      SCOPED_TRACE(lines);
      plat::Child child;
      EXPECT_TRUE(plat::Start({"sh", "-c", lines}, plat::CHILD_INPUT | plat::CHILD_OUTPUT, &child,
                              {.keepsStatus = true}));
      // `cat` ends only when its input does. The exchange leaves -1 behind for ClosePipes.
      close(std::exchange(child.input, -1));
      EXPECT_EQ(ReadAll(child.output), "");
      EXPECT_EQ(plat::Wait(child, 10000), status);
      plat::ClosePipes(&child);
    }
    plat::Child child;
    EXPECT_FALSE(plat::Start({"/"}, 0, &child, {.keepsStatus = true}));
    EXPECT_TRUE(plat::Start({"sleep", "100"}, 0, &child, {.keepsStatus = true}));
    const int64_t start = plat::TickMs();
    // The helper blocks all signals, but the program shares its process group and gets SIGTERM.
    // Ending in under 20 seconds shows that this was enough, as SIGKILL would follow only after
    // 30.
    plat::Kill(child, 30000);
    EXPECT_LT(plat::TickMs() - start, 20000) << "it heard the request";
    plat::ClosePipes(&child);
    signal(SIGCHLD, before);
  }
}

TEST(Process, NobodyElsesProcessIsKilled) {
  plat::Child shell;
  // A shell without job control gives background commands an empty input, so the pipe is passed to
  // `cat` as descriptor 3. `$!` is the process id of `cat`.
  ASSERT_TRUE(plat::Start({"sh", "-c", "exec 3<&0; cat <&3 & echo $!; wait"},
                          plat::CHILD_INPUT | plat::CHILD_OUTPUT, &shell));
  char number[20] = {};
  ASSERT_GT(read(shell.output, number, sizeof number - 1), 0);
  // `cat` is a child of the shell and not of this process, so waitid() fails in Kill and no signal
  // is sent. The text that still passes through `cat` below proves it.
  plat::Kill({.pid = atoi(number)}, 0);
  EXPECT_EQ(write(shell.input, "alive", 5), 5);
  close(shell.input);
  shell.input = -1;
  EXPECT_EQ(ReadAll(shell.output), "alive");
  EXPECT_EQ(plat::Wait(shell, -1), 0);
  plat::ClosePipes(&shell);
}

TEST(Process, AProgramThatCannotRunIsSaid) {
  const TestFolder folder;
  const std::string text = folder.write("text", "no program");
  // With execute permission the file passes the check in FindProgram, so the error comes from the
  // system's attempt to run it.
  ASSERT_EQ(chmod(text.c_str(), 0777), 0);
  plat::Child child;
  EXPECT_FALSE(plat::Start({text}, 0, &child));
  EXPECT_EQ(errno, ENOEXEC);
  // The change of folder happens in the new process, and posix_spawn() hands its error back.
  EXPECT_FALSE(plat::Start({"true"}, 0, &child, {.folder = "/no/such/folder"}));
  EXPECT_EQ(errno, ENOENT);
  // No such descriptor is open, so copying it fails before any process is started.
  EXPECT_FALSE(plat::Start({"true"}, 0, &child, {.streams = {12345, -1, -1}}));
  EXPECT_EQ(errno, EBADF);
  EXPECT_EQ(child.pid, -1);
}

TEST(Process, AMissingProgramIsSaid) {
  plat::Child child;
  EXPECT_FALSE(plat::Start({"no-such-program"}, 0, &child));
  EXPECT_EQ(errno, ENOENT);
  EXPECT_NE(plat::FindProgram("cat.exe"), "");
}

}  // namespace
