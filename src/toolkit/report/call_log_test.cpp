/*
 * Tests the call log and, at the end, raising signals and printing errors of routines. The bodies
 * named DISABLED_ run in child processes, since the log depends on an environment variable and on
 * state shared by the whole process; their parents pass the path in TEST_LOG and check the file or
 * the output. The stack of names also works without an open log, so it is tested directly.
 */
#include "toolkit/report/call_log.h"

#include <gtest/gtest.h>

#include <cstring>

#include "platform/plat/test_folder.h"
#include "toolkit/report/console.h"
#include "toolkit/report/errors.h"
#include "toolkit/report/raise_signal.h"
#include "toolkit/report/run_mode.h"
#include "toolkit/test_child.h"

namespace {

TEST(CallLog, DISABLED_trace) {
  // Prints "10": the second call is refused because a log is already open.
  for (int i = 0; i < 2; i++) printf("%d", llog_open(getenv("TEST_LOG")));
  llog_enter("f");
  llog_enter("g");
  // Two calls are open, so a limit of 1 is too low and 2 is just enough.
  EXPECT_FALSE(llog_set_max_depth(1));
  EXPECT_TRUE(llog_set_max_depth(2));
  llog_printf("x%d", 1);
  llog_enter("h");
  // This call is at depth 3, beyond the limit of 2, so neither it nor its return appears in the
  // expected log.
  llog_enter("deep");
  llog_return("deep", "nothing");
  llog_return("h", "%s", "q");
  llog_return("g", "r");
  llog_return("f", "s");
  set_run_mode(2);
  dbg_err_set_crash_out(0);
  dbg_err_set_enabled(1);
  // One return too many: there is no name left to compare, so an error is reported. The line is
  // written all the same, without indentation.
  llog_return("f", "unbalanced");
  llog_close();
  printf("%d %d\n", llog_is_open(), strcmp(llog_file_name(), getenv("TEST_LOG")));
}

TEST(CallLog, IsIndentedByDepth) {
  const TestFolder folder;
  const std::string path = folder.path + "trace.txt";
  const std::string output =
      runChild("CallLog.DISABLED_trace", {"ZEM_LLOG=1", "TEST_LOG=" + path}).output;
  // The error report stands between these two parts of the output.
  EXPECT_TRUE(output.starts_with("10")) << output;
  EXPECT_TRUE(output.ends_with("0 0")) << output;
  EXPECT_NE(output.find("llog_return:  function name does not match stack"), output.npos);
  // PFA_NEXT has added a number to the file's name, whereas llog_file_name still gives the name
  // that was passed.
  EXPECT_EQ(folder.read("trace.txt.1"),
            "\xEF\xBB\xBFllog:|f\n"
            "llog:|...|g\n"
            "llog:|...|...|x1\n"
            "llog:|...|...|h\n"
            "llog:|...|...|h q\n"
            "llog:|...|g r\n"
            "llog:|f s\n"
            "llog:|f unbalanced\n");
}

TEST(CallLog, DISABLED_deep) {
  set_run_mode(2);
  dbg_err_set_enabled(1);
  llog_open(getenv("TEST_LOG"));
  llog_set_max_depth(1);
  // With a limit of 1, "open" is named, "" is written but can't be named, and "parse" at depth 2
  // is only counted. After the limit is raised, all three returns are written, and the log must
  // remember that two of them have no name to compare.
  for (const char* name : {"open", "", "parse"}) llog_enter(name);
  llog_set_max_depth(200);
  for (const char* name : {"parse", "", "open"}) llog_return(name, "");
  const auto nameOf = [](int depth) { return "f" + std::to_string(depth); };
  // 150 calls are within the limit of 200 but exceed the 100 names, so f100 to f149 are written
  // without being named.
  for (int i = 0; i < 150; i++) llog_enter(nameOf(i).c_str());
  for (int i = 150; i-- > 0;) llog_return(nameOf(i).c_str(), "");
  llog_close();
}

TEST(CallLog, KnowsCallsThatItHasntNamed) {
  const TestFolder folder;
  // No output means that no return was reported as a mismatch.
  EXPECT_EQ(
      runChild("CallLog.DISABLED_deep", {"ZEM_LLOG=1", "TEST_LOG=" + folder.path + "log"}).output,
      "");
}

TEST(CallLog, WantsItsVariable) {
  const TestFolder folder;
  const std::string path = folder.path + "trace.txt";
  runChild("CallLog.DISABLED_trace", {"ZEM_LLOG=", "TEST_LOG=" + path});
  EXPECT_FALSE(std::filesystem::exists(path));
}

TEST(CallLog, NamesAreBounded) {
  for (int i = 0; i < 100; i++) EXPECT_TRUE(llog_push_name("name"));
  EXPECT_FALSE(llog_push_name("more"));
  char name[4];
  EXPECT_TRUE(llog_pop_name(name, sizeof(name)));
  EXPECT_STREQ(name, "nam");
  llog_reset_names();
  EXPECT_FALSE(llog_pop_name(name, sizeof(name)));
  EXPECT_FALSE(llog_push_name(""));
}

TEST(RaiseSignal, SaysWhatBecameOfIt) {
  testing::internal::CaptureStderr();
  EXPECT_FALSE(raise_signal_verbose(-1));
  EXPECT_EQ(testing::internal::GetCapturedStderr(), "");
  testing::internal::CaptureStderr();
  // Unlike -1, which fails silently, this number is announced before raising it fails.
  EXPECT_FALSE(raise_signal_verbose(1000));
  EXPECT_EQ(testing::internal::GetCapturedStderr(),
            "RAISING SIGNAL : Signal number : 1000\nAPPLICATION ERROR\n");
  testing::internal::CaptureStderr();
  EXPECT_TRUE(raise_signal_verbose(SIGURG));  // this signal is ignored by default
  EXPECT_NE(testing::internal::GetCapturedStderr().find("\nRaised Signal number : "),
            std::string::npos);
  EXPECT_EQ(raise_signal_code(1000), 3);
  EXPECT_EQ(sig_raise(-1), 4);
}

TEST(Console, RoutineErrors) {
  testing::internal::CaptureStdout();
  print_routine_error("sort", "invalid data");
  EXPECT_EQ(testing::internal::GetCapturedStdout(), "sort:  invalid data\n");
}

}  // namespace
