/*
 * Tests printing, lists of numbers, messages, status names and run modes. Redirection, the message
 * file, the current folder and the main run mode belong to the whole process, so tests that change
 * them do it in a child: the bodies named DISABLED_ are started by the test after them, which
 * checks the output, the files and the exit status. The last test changes only the additional run
 * modes and clears them at its end.
 */
#include "toolkit/report/console.h"

#include <gtest/gtest.h>
#include <unistd.h>

#include <string>

#include "platform/plat/test_folder.h"
#include "toolkit/memory/array.h"
#include "toolkit/report/messages.h"
#include "toolkit/report/run_mode.h"
#include "toolkit/report/status_name.h"
#include "toolkit/runtime/streams.h"
#include "toolkit/test_child.h"

TEST(Console, DISABLED_redirected) {
  ASSERT_EQ(chdir(getenv("TEST_FOLDER")), 0);
  // Null keeps the name std.out, so the file is created in the folder that was just made current.
  redirect_stdout(nullptr);
  // The results are lengths with the newline: "one" gives 4, and "two 2%" gives 7.
  EXPECT_EQ(stdout_printf("%s\n", "one"), 4);
  EXPECT_EQ(msg_printf("two %d%%\n", 2), 7);
  redirect_stderr("missing/errors");
  // The folder "missing" doesn't exist, so the file can't be opened. No stream is kept after that,
  // which is why the next name still takes effect.
  EXPECT_EQ(stderr_printf(btk_stderr(), "lost\n"), -1);
  redirect_stderr("errors");
  // Null means standard error, which is redirected by now. The percent sign comes from an argument
  // and is printed as it is, which makes 6 bytes.
  EXPECT_EQ(msg_fprintf(nullptr, "%s\n", "100%s"), 6);
  stderr_printf(btk_stdout(), "not redirected\n");
  msg_pfa_printf(nullptr, "neither is this\n");
}

TEST(Console, GoesToFilesWhenRedirected) {
  const TestFolder folder;
  // The old content must be replaced, not continued.
  folder.write("std.out", "of another process");
  const ChildResult child = runChild("Console.DISABLED_redirected", {"TEST_FOLDER=" + folder.path});
  EXPECT_EQ(child.output, "not redirected\nneither is this");
  EXPECT_EQ(folder.read("std.out"), "one\ntwo 2%\n");
  EXPECT_EQ(folder.read("errors"), "100%s\n");
}

TEST(Console, DISABLED_together) {
  ASSERT_EQ(chdir(getenv("TEST_FOLDER")), 0);
  redirect_stdout("all");
  redirect_stderr("./all");
  // Both names were made absolute when they were set, so the file must still appear in the first
  // folder.
  ASSERT_EQ(chdir("/"), 0);
  stdout_printf("one\n");
  stderr_printf(btk_stderr(), "two\n");
  stdout_printf("three\n");
}
TEST(Console, BothOutputsMayGoToOneFile) {
  const TestFolder folder;
  EXPECT_EQ(runChild("Console.DISABLED_together", {"TEST_FOLDER=" + folder.path}).output, "");
  // The order shows that the outputs share a stream; two separate ones would each start at the
  // beginning of the file and overwrite the other's text.
  EXPECT_EQ(folder.read("all"), "one\ntwo\nthree\n");
}

TEST(Console, ListsNumbers) {
  const int32_t values[] = {1, -2, 3};
  char text[40];
  format_int_list(text, "ids", values, 3);
  EXPECT_STREQ(text, "ids[1, -2, 3]");
  // The label is copied and not taken as a format; an empty list still gets its brackets.
  format_int_list(text, "100%s", values, 0);
  EXPECT_STREQ(text, "100%s[]");
}

TEST(Console, DISABLED_arrays) {
  int32_t* numbers = nullptr;
  for (int32_t number : {1, -2}) xar_append(&numbers, number);
  int64_t* wide = nullptr;
  xar_append(&wide, int64_t{1});
  print_int_xarray(nullptr, "ids", numbers);
  print_int_xarray(nullptr, "ids", nullptr);
  // The elements are 8 bytes wide instead of 4, so the array is refused.
  print_int_xarray(nullptr, "ids", reinterpret_cast<int32_t*>(wide));
  xar_free(&numbers);
  xar_free(&wide);
}
TEST(Console, ArraysAreWrittenInALine) {
  EXPECT_EQ(runChild("Console.DISABLED_arrays").output, "ids[1, -2]\nids<NULL>\nids<INVALID>");
}

// ---- Messages

TEST(Messages, DISABLED_written) {
  ASSERT_EQ(chdir(getenv("TEST_FOLDER")), 0);
  // Message output hasn't been switched on yet, so this message must not appear anywhere.
  msg_error("early", 'S', "dropped");
  set_message_output(1);
  msg_error("routine", 'S', "%s", "100%s");
  // This file can't be opened, so the next message is expected on standard error.
  set_message_file("missing/log");
  msg_info("routine", "no such file");
  // Passing the result of one call to another must leave "log" in use, since the messages below
  // are expected there.
  set_message_file(set_message_file("log"));
  ASSERT_EQ(chdir("/"), 0);
  // Only the first 1023 of the 2000 characters are expected in the file.
  msg_info("routine", "%s", std::string(2000, 'x').c_str());
  msg_fatal("routine", "%d", 7);
}

TEST(Messages, GoToStandardErrorOrAFile) {
  const TestFolder folder;
  folder.write("log", "of another process");
  const ChildResult child = runChild("Messages.DISABLED_written", {"TEST_FOLDER=" + folder.path});
  EXPECT_EQ(child.output,
            "\n*** S-LEVEL ERROR in routine : ***\n\t100%s\n"
            "\n*** INFO MESSAGE from routine : ***\n\tno such file");
  EXPECT_EQ(folder.read("log"), "\xEF\xBB\xBF\n*** INFO MESSAGE from routine : ***\n\t" +
                                    std::string(1023, 'x') +
                                    "\n\n*** FATAL ERROR in routine : ***\n\t7\n");
}

TEST(Messages, DISABLED_fatal) {
  set_stop_on_fatal(1);
  // The filter decides by the routine's name whether a fatal message ends the process: "a" gives 0
  // and goes on, "b" gives 1 and stops.
  set_fatal_stop_filter([](const char* routine) -> int32_t {
    msg_fatal(routine, "within another one");  // must be dropped, otherwise this would never end
    return routine[0] == 'b';
  });
  msg_fatal("a", "goes on");
  // An error of level S doesn't stop the process, even for a routine that the filter would stop.
  msg_error("b", 'S', "goes on");
  printf("now\n");
  msg_fatal("b", "stops");
  printf("too far\n");
}

TEST(Messages, FatalOnesStopTheProcess) {
  const ChildResult child = runChild("Messages.DISABLED_fatal");
  // The messages themselves are missing here because message output was never switched on in this
  // child.
  EXPECT_EQ(child.output, "now\nSerious internal error; cannot continue.");
  EXPECT_EQ(child.status, 2);
}

// The cases lie at the ends of the ranges of known numbers and in the gaps between them. An
// unknown status gives an empty string, not null.
TEST(Messages, StatusNames) {
  const struct {
    int32_t status;
    const char* name;
  } cases[] = {
      {0, "ZEM_TK_NO_ERROR"},
      {-39, "ZEM_TK_E_IN_USE"},
      {-40, ""},
      {-41, "ZEM_TK_BSPL_UNSUITABLE_DEGREE"},
      {-66, "ZEM_TK_CHECK_LAST_ERROR"},
      {-67, ""},
      {-93, "ZEM_TK_APP_XS_CALLBACKS"},
      {-98, "ZEM_TK_APP_NEW_VERSION"},
      {-99, ""},
      {5, ""},
  };
  for (const auto& c : cases) EXPECT_STREQ(tk_status_name(c.status), c.name) << c.status;
}

// ---- Run modes

TEST(RunMode, DISABLED_regression) {
  set_run_mode(9129);
  // Returns the former mode whether or not the new one is accepted; get_run_mode then tells which
  // one is in force.
  EXPECT_EQ(set_run_mode(2222), 9129);
  printf("%d\n", get_run_mode());
}

TEST(RunMode, RegressionRunsRefuseSingleSteps) {
  EXPECT_EQ(runChild("RunMode.DISABLED_regression", {"ALLOW_SINGLE_STEP="}).output, "9129");
  EXPECT_EQ(runChild("RunMode.DISABLED_regression", {"ALLOW_SINGLE_STEP=yes"}).output, "2222");
}

TEST(RunMode, OthersMayBeActive) {
  EXPECT_TRUE(run_mode_active(0));
  EXPECT_FALSE(run_mode_active(9998));
  // 9998 is added twice, yet a single removal below must be enough to end it.
  for (const int32_t mode : {9998, 9029, 9998}) add_run_mode(mode);
  EXPECT_TRUE(run_mode_active(9998));
  // Additional modes don't change the main one, which is still normal.
  EXPECT_TRUE(run_mode_is_normal());
  EXPECT_FALSE(run_mode_is_regression());
  remove_run_mode(9998);
  EXPECT_FALSE(run_mode_active(9998));
  EXPECT_TRUE(run_mode_active(9029));
  clear_run_modes();
  EXPECT_FALSE(run_mode_active(9029));
}
