/*
 * Checks messages, log files, errors and monitor lines by capturing the standard streams and
 * reading the log back from a temporary folder. The settings, the open log, the program name and
 * the error state are global to the process, so the fixture puts them back before and after each
 * test. Within a test, calls build on that state: opening a log can change the console setting,
 * and a message can erase the status text before it.
 */
#include "foundation/dpg/message.h"

#include <gtest/gtest.h>
#include <sys/stat.h>
#include <unistd.h>

#include <cerrno>
#include <string>

#include "foundation/dpg/error.h"
#include "foundation/dpg/memory.h"
#include "foundation/dpg/monitor.h"
#include "platform/plat/test_folder.h"

// Makes malloc return null for too large a size, as it does without the address sanitizer.
extern "C" __attribute__((visibility("default"))) const char* __asan_default_options() {
  // Without this option the sanitizer ends the process when a request is too large, and the test
  // of failed allocations would never see the exception.
  return "allocator_may_return_null=1";
}

namespace {

class dpgMessageTest : public testing::Test {
 protected:
  dpgMessageTest() {
    // The reset comes before the program name is set, because it puts back "<unknown program>". It
    // also closes a log that is still open.
    dpgMessageReset();
    dpgMessage = {};
    dpgErrors = {};
    dpgErrorCountsReset();
    // Just "adapter" is kept of this path, and the expected warnings and errors begin with it.
    dpgProgramNameSet("/bin/adapter");
  }
  ~dpgMessageTest() override {
    // This runs before the member `folder` is destroyed, so the log is closed while its folder
    // still exists.
    dpgMessageReset();
    dpgErrorFailListAdd(-1);
    dpgErrorAbortListAdd(-1);
  }

  TestFolder folder;
};

using dpgErrorTest = dpgMessageTest;

TEST_F(dpgMessageTest, AStatusLineIsErasedOnTheConsoleAndNeverReachesTheLog) {
  ASSERT_EQ(dpgLogFileOpen((folder.path + "job.log").c_str(), 0), 0);
  testing::internal::CaptureStderr();
  dpgPrintStatus("%d%%é", 7);
  dpgPrint("done %s\n", "a");
  dpgPrint("next\n");
  // "7%é" has four bytes in UTF-8 but three characters, and the console needs one backspace for
  // each character. The second message gets none, since the first has set the status length back
  // to 0.
  EXPECT_EQ(testing::internal::GetCapturedStderr(), "7%é\b\b\bdone a\nnext\n");
  // The log is still open here. Its lines can be read because writeLog flushes after each one,
  // unless KSTEL_FLUSH_LOG is 0.
  EXPECT_EQ(folder.read("job.log"), "done a\nnext\n");
}

TEST_F(dpgMessageTest, TheConsoleSelectorDecidesWhereALineGoes) {
  const std::string log = folder.path + "job.log";
  dpgLogFileOpen(log.c_str(), 0);
  const struct {
    int32_t selector;
    const char* output;
    const char* error;
    const char* log;
  } cases[] = {
      {DPG_CONSOLE_OUTPUT, "x\n", "", "x\n"},
      {DPG_CONSOLE_ERROR, "", "x\n", "x\n"},
      {DPG_CONSOLE_LOG_ONLY, "", "", "x\n"},
      {DPG_CONSOLE_NONE, "", "", ""},
  };
  for (const auto& c : cases) {
    SCOPED_TRACE(c.selector);
    // Opening empties the log of the previous case. It must come before the selector is set,
    // because it would turn DPG_CONSOLE_NONE into DPG_CONSOLE_LOG_ONLY and the last case would
    // write a line.
    dpgLogFileOpen(log.c_str(), 0);
    dpgMessage.console = c.selector;
    testing::internal::CaptureStdout();
    testing::internal::CaptureStderr();
    dpgPrint("x\n");
    EXPECT_EQ(testing::internal::GetCapturedStdout(), c.output);
    EXPECT_EQ(testing::internal::GetCapturedStderr(), c.error);
    EXPECT_EQ(folder.read("job.log"), c.log);
  }
}

TEST_F(dpgMessageTest, LogNames) {
  dpgMessageSetConsole(DPG_CONSOLE_NONE);
  folder.write("run_1.log", "old");
  folder.write("run_2.log", "old");
  folder.write("run_4.log", "old");
  folder.write("trace.txt", "old ");

  // The numbers 1, 2 and 4 are taken, so the gap at 3 is used.
  EXPECT_EQ(dpgLogFileOpen((folder.path + "run").c_str(), DPG_LOG_NUMBERED), 0);
  EXPECT_EQ(dpgLogFileNameGet(), folder.path + "run_3.log");
  EXPECT_EQ(dpgMessage.console, DPG_CONSOLE_LOG_ONLY);
  // "_3.log" is cut off run_3.log, and the search starts again at 1 with "run". As 1 to 4 now
  // exist, the next log is run_5.log.
  EXPECT_EQ(dpgLogFileReset(), 0);
  EXPECT_EQ(dpgLogFileNameGet(), folder.path + "run_5.log");
  EXPECT_EQ(dpgLogFileOpen((folder.path + "left_hand").c_str(), 0), 0);
  EXPECT_EQ(dpgLogFileReset(), 0);
  EXPECT_EQ(dpgLogFileNameGet(), folder.path + "left_hand_1.log") << "\"hand\" is no number";

  EXPECT_EQ(dpgLogFileOpen((">" + folder.path + "trace.txt").c_str(), 0), 0);
  dpgPrint("new");
  EXPECT_EQ(folder.read("trace.txt"), "old new");

  // The old log is closed before the new one is tried. After the failure there is neither a
  // console nor a log, so the selector falls back to DPG_CONSOLE_NONE and the reset below has
  // nothing to continue.
  EXPECT_EQ(dpgLogFileOpen((folder.path + "missing/a.log").c_str(), 0), -1);
  EXPECT_EQ(dpgMessage.console, DPG_CONSOLE_NONE);
  EXPECT_EQ(dpgLogFileReset(), -1);
}

TEST_F(dpgMessageTest, ANumberedLogIsAlwaysAFileOfItsOwn) {
  // The link leads to a file that doesn't exist, so opening it for writing would create
  // "elsewhere". Its name counts as taken because the search looks at the folder's entries, not at
  // their targets.
  std::filesystem::create_symlink(folder.path + "elsewhere", folder.path + "run_1.log");
  for (int i = 2; i <= 20; i++) folder.write("run_" + std::to_string(i) + ".log", "old");
  dpgLogFileOpen((folder.path + "run").c_str(), DPG_LOG_NUMBERED);
  EXPECT_EQ(dpgLogFileNameGet(), folder.path + "run_21.log");
  EXPECT_FALSE(folder.has("elsewhere"));
}

TEST_F(dpgMessageTest, ALogFollowsNoLinkOfOthers) {
  if (geteuid() != 0) GTEST_SKIP() << "only root can give links away";
  folder.write("keys", "mine");
  const std::string log = folder.path + "job.log";
  std::filesystem::create_symlink("keys", log);
  // lchown changes the owner of the link itself; "keys" still belongs to the user.
  ASSERT_EQ(lchown(log.c_str(), 65534, 65534), 0);
  EXPECT_EQ(dpgLogFileOpen(log.c_str(), 0), -1);
  // Appending must be refused like overwriting, since it would change "keys" just as well.
  EXPECT_EQ(dpgLogFileOpen((">" + log).c_str(), 0), -1);
  EXPECT_EQ(folder.read("keys"), "mine");
  ASSERT_EQ(lchown(log.c_str(), geteuid(), getegid()), 0);
  EXPECT_EQ(dpgLogFileOpen(log.c_str(), 0), 0) << "the user's own link";
  dpgPrint("new");
  EXPECT_EQ(folder.read("keys"), "new");
}

TEST_F(dpgMessageTest, ALogIsNoPipeOfOthers) {
  if (geteuid() != 0) GTEST_SKIP() << "only root can give pipes away";
  const std::string log = folder.path + "job.log";
  ASSERT_EQ(mkfifo(log.c_str(), 0666), 0);
  // The mode "w+" opens the pipe for reading and writing, which on Linux doesn't wait for another
  // process at the other end.
  EXPECT_EQ(dpgLogFileOpen(log.c_str(), 0), 0) << "the user's own pipe";
  ASSERT_EQ(chown(log.c_str(), 65534, 65534), 0);
  EXPECT_EQ(dpgLogFileOpen(log.c_str(), 0), -1);
  int shells[2];
  ASSERT_EQ(pipe(shells), 0);
  // The owner is a stranger here, too, but a pipe without a name lies on pipefs, which openLog
  // accepts from anybody. The path under /dev/fd opens it as a shell's process substitution would.
  ASSERT_EQ(fchown(shells[1], 65534, 65534), 0);
  EXPECT_EQ(dpgLogFileOpen(("/dev/fd/" + std::to_string(shells[1])).c_str(), 0), 0);
  for (const int end : shells) close(end);
}

TEST_F(dpgMessageTest, ALogOnAFullDiskIsReportedOnce) {
  // Writes to /dev/full fail with ENOSPC. The flush after the line makes that show at the first
  // message, not when the log is closed.
  ASSERT_EQ(dpgLogFileOpen("/dev/full", 0), 0);
  testing::internal::CaptureStderr();
  dpgPrint("one\n");
  dpgPrint("two\n");
  // A message goes to the console before the log, so "one" precedes the warning about it. The
  // stream's error stays set, and just the flag in writeLog keeps "two" from causing another
  // warning.
  EXPECT_EQ(testing::internal::GetCapturedStderr(),
            "one\nadapter Warning: Failed to write to log file [/dev/full]: "
            "No space left on device\ntwo\n");
}

TEST_F(dpgMessageTest, ALineIsCutAtTheEndOfItsBuffer) {
  testing::internal::CaptureStderr();
  dpgPrint("%s", std::string(10000, 'x').c_str());
  // The buffer has 4,096 bytes, of which the terminating zero takes one.
  EXPECT_EQ(testing::internal::GetCapturedStderr(), std::string(4095, 'x'));
}

TEST_F(dpgMessageTest, PasswordsOfWorkspacesAreNeverShown) {
  dpgLogFileOpen((folder.path + "job.log").c_str(), 0);
  // The first password contains "]" and a space, so no character can mark its end, and all but the
  // final line feed is removed. In the last case the search goes on after the masked password and
  // ignores case, so it finds ":PassWd:" and drops "secret]".
  const struct {
    const char* text;
    const char* shown;
  } cases[] = {
      {"No file [shop:user:ann:passwd:a]b c]\n", "No file [shop:user:ann:passwd:***\n"},
      {"[shop:passwd:***] is busy\n", "[shop:passwd:***] is busy\n"},
      {"[shop:passwd:***] [shop:PassWd:secret]", "[shop:passwd:***] [shop:PassWd:***"},
  };
  for (const auto& c : cases) {
    testing::internal::CaptureStderr();
    dpgError(1, 1, "%s", c.text);
    EXPECT_EQ(testing::internal::GetCapturedStderr(), std::string("adapter Error:1: ") + c.shown);
    // The remembered text must be masked as well, since callers can show it later.
    EXPECT_STREQ(dpgErrorGetLastText(), c.shown);
  }
  EXPECT_EQ(folder.read("job.log").find("secret"), std::string::npos);
}

TEST_F(dpgMessageTest, AFailedAllocationSaysHowMuchItWas) {
  // As the variable is volatile, the compiler can't work out the size and warn about the call or
  // remove it.
  volatile size_t tooMuch = SIZE_MAX / 2;
  EXPECT_THROW(dpgMalloc(tooMuch), std::bad_alloc);
  EXPECT_STREQ(dpgErrorGetLastText(),
               "Malloc failure allocating 9223372036854775807 bytes - Enough memory?\n");
  EXPECT_EQ(dpgMalloc(0), nullptr);
  EXPECT_EQ(dpgCalloc(0, 0), nullptr);
  EXPECT_EQ(dpgRealloc(dpgMalloc(8), 0), nullptr);  // the leak sanitizer looks for the block
}

TEST_F(dpgMessageTest, MonitorLinesNeedTheirBit) {
  const int32_t module = dpgMonitorModuleRegister("first");
  // This holds as long as nothing else in the process has registered a module before, so a test
  // that does so must not run ahead of this one.
  EXPECT_EQ(module, DPG_MONITOR_FIRST_LIBRARY);
  EXPECT_EQ(dpgMonitorModuleRegister("second"), module + 1);
  EXPECT_EQ(dpgMonitorModuleRegister("first"), module);
  testing::internal::CaptureStderr();
  dpgMonitor(DPG_MONITOR_NONE, ~0u, "unregistered\n");
  dpgMonitor(module, 0x4, "off\n");
  // 0x6 contains the bit 0x4, so the same call that printed nothing above now prints its line.
  dpgMonitorModuleGet(module)->flags |= 0x6;
  dpgMonitor(module, 0x4, "%d faces\n", 3);
  EXPECT_EQ(testing::internal::GetCapturedStderr(), "adapter MONITOR:first: 3 faces\n");
}

TEST_F(dpgErrorTest, SeverityAndListsDecideWhatIsShown) {
  dpgErrorFailListAdd(10);
  dpgErrorFailListAdd(30);
  dpgErrorAbortListAdd(20);
  dpgErrorAbortListAdd(30);
  // Code 10 is on the fail list, 20 on the abort list and 30 on both. A severity of 2 is above the
  // default level of 1 and hides an error, unless the fail list names it. A pending exit is
  // stronger than a restart: it replaces one and isn't replaced by one.
  const struct {
    const char* name;
    int code;
    int severity;
    dpgAbortAction configured;
    dpgAbortAction pending;  // dpgErrors.pendingAction before the error
    const char* shown;
    dpgAbortAction pendingAfter;
    bool fails;
  } cases[] = {
      {"plain", 1, 1, DPG_ABORT_EXIT, DPG_ABORT_NONE, "adapter Error:1: text\n", DPG_ABORT_NONE,
       false},
      {"too mild", 1, 2, DPG_ABORT_EXIT, DPG_ABORT_NONE, "", DPG_ABORT_NONE, false},
      {"mild but listed", 10, 2, DPG_ABORT_NONE, DPG_ABORT_NONE,
       "adapter Error:10: text\nThe adapter has been configured to fail the current job when this "
       "error occurs\n",
       DPG_ABORT_NONE, true},
      {"abort list without an action", 20, 2, DPG_ABORT_NONE, DPG_ABORT_NONE, "", DPG_ABORT_NONE,
       false},
      {"restart", 20, 1, DPG_ABORT_RESTART, DPG_ABORT_NONE,
       "adapter Error:20: text\nThe adapter has been configured to restart after the current job "
       "when this error occurs\n",
       DPG_ABORT_RESTART, false},
      {"exit beats restart", 20, 1, DPG_ABORT_EXIT, DPG_ABORT_RESTART,
       "adapter Error:20: text\nThe adapter has been configured to exit after the current job "
       "when this error occurs\n",
       DPG_ABORT_EXIT, false},
      {"a pending exit stays", 20, 1, DPG_ABORT_RESTART, DPG_ABORT_EXIT, "adapter Error:20: text\n",
       DPG_ABORT_EXIT, false},
      {"both lists", 30, 1, DPG_ABORT_RESTART, DPG_ABORT_NONE,
       "adapter Error:30: text\nThe adapter has been configured to fail the current job and exit "
       "when this error occurs\n",
       DPG_ABORT_RESTART, true},
  };
  for (const auto& c : cases) {
    SCOPED_TRACE(c.name);
    // An error changes the pending action and the failed state, so both are set anew, or one case
    // would decide the next.
    dpgErrors = {c.configured, c.pending, false};
    dpgErrorCountsReset();
    testing::internal::CaptureStderr();
    EXPECT_EQ(dpgError(c.code, c.severity, "%s\n", "text"), -1);
    EXPECT_EQ(testing::internal::GetCapturedStderr(), c.shown);
    EXPECT_EQ(dpgErrors.pendingAction, c.pendingAfter);
    EXPECT_EQ(dpgErrors.jobFailed, c.fails);
    // An error that isn't shown isn't counted either.
    EXPECT_EQ(dpgErrorGetCount(), *c.shown ? 1 : 0);
  }
}

TEST_F(dpgErrorTest, WhatFailedIsKnownAfterItsMessage) {
  testing::internal::CaptureStderr();
  errno = ENOSPC;
  dpgError(1, 1, "text\n");
  // errno is checked before the capture ends, since the file operations of the capture could
  // change it.
  EXPECT_EQ(errno, ENOSPC);
  testing::internal::GetCapturedStderr();
}

TEST_F(dpgErrorTest, ASilentConsoleStillRemembersTheError) {
  dpgErrorFailListAdd(10);
  dpgMessage.console = DPG_CONSOLE_NONE;
  dpgError(10, 1, "lost %d\n", 5);
  // The result tells whether the level lets the warning through, not whether it was shown: level 1
  // gives 1 even without a console, level 2 gives 0.
  EXPECT_EQ(dpgWarning(1, "w\n"), 1);
  EXPECT_EQ(dpgWarning(2, "w\n"), 0);
  EXPECT_EQ(dpgErrorGetCount() + dpgWarningGetCount(), 0);
  // The fail list works without a console, too; otherwise a silent job would seem to have
  // succeeded.
  EXPECT_TRUE(dpgErrors.jobFailed);
  EXPECT_STREQ(dpgErrorGetLastText(), "lost 5\n");
  EXPECT_EQ(dpgErrorGetLastCode(), 10);
}

}  // namespace
