/*
 * Tests the commands by starting small shell programs and comparing results, exit codes and
 * output. Temporary folders provide programs with awkward names. The hooks are global, so the
 * tests that set them set them back to null. The test that binds an application function runs in a
 * child process, because a binding can't be undone.
 */
#include "toolkit/processes/commands.h"

#include <gtest/gtest.h>

#include <cstring>
#include <filesystem>
#include <string>

#include "platform/plat/env.h"
#include "platform/plat/test_folder.h"
#include "platform/win/crt.h"
#include "platform/win/error.h"
#include "toolkit/memory/memmgr.h"
#include "toolkit/processes/primitives.h"
#include "toolkit/services/named_functions.h"
#include "toolkit/test_child.h"

TEST(Commands, RunAndTellTheirCode) {
  int32_t status = -5;
  EXPECT_EQ(btk_run_process("sh -c \"exit 4\"", true, false, false, &status), 1);
  EXPECT_EQ(status, 4);
  // The shell reaches "exit 3" only if its current folder is the one for temporary files. Anywhere
  // else the failed comparison would give another code.
  const std::string inTemp = "test . -ef \"" + plat::TempFolder() + "\" && exit 3";
  EXPECT_EQ(btk_run_process(inTemp.c_str(), true, true, true, &status), 1);
  EXPECT_EQ(status, 3);
  EXPECT_EQ(btk_run_via_temp_batch("exit 2", &status), 1);
  EXPECT_EQ(status, 2);
  EXPECT_EQ(btk_run_process("/no/such/program", true, false, false, &status), 0);
  EXPECT_EQ(btk_run_program("sh", "-c \"exit 5\"", true, false, false, &status), 1);
  EXPECT_EQ(status, 5);
  EXPECT_EQ(btk_run_program("sh", "", true, true, false, &status), 0);
  EXPECT_EQ(status, -2);
  EXPECT_EQ(btk_run_program("/no/such/program", "", true, false, false, &status), 0);
  EXPECT_EQ(status, win::ERROR_NO_FILE);

  EXPECT_EQ(zem_exec_command(BTK_COMMAND_WAIT, "exit %d", 6), 6);
  EXPECT_EQ(zem_system_call(&status, BTK_COMMAND_WAIT, "exit %d", 7), 100);
  EXPECT_EQ(status, 7);
  // The line break and the quotes must reach the shell unchanged. Both lines then run, and the
  // last one gives 0.
  EXPECT_EQ(zem_system_call(&status, BTK_COMMAND_WAIT, "%s", "true\ntrue \"a\" \"b\""), 0);
  // With "true " in front, the text has 2055 bytes and is refused. Had it been run, even in part,
  // the result would be 0.
  EXPECT_EQ(zem_system_call(&status, BTK_COMMAND_WAIT, "true %s", std::string(2050, 'x').c_str()),
            100);
  EXPECT_EQ(status, -1);

  // `byShell` is set together with `wait`, so this command is started directly and the launcher
  // itself must keep "exit 9" together as one argument.
  EXPECT_EQ(zem_exec_command_new(true, true, false, &status, "sh -c \"exit %d\"", 9), 1);
  EXPECT_EQ(status, 9);

  const win::Handle process = btk_run_detached_handle("exit 8", true);
  uint32_t code = 0;
  EXPECT_TRUE(Process_Wait(process, &code, true, true));
  EXPECT_EQ(code, 8u);
}

// A command that is cut must not be run, and a folder isn't a program.
TEST(Commands, AreRunAsTheyAreMeant) {
  const TestFolder folder;
  // The path holds a command substitution, backquotes, blanks and a single quote. If the shell
  // expanded it, a file "ran" would appear, which the last check of this test would find. The
  // program returns its first argument as its exit code.
  const std::string program =
      folder.write("my $(touch ran) `parts`/it's one", "#!/bin/sh\nexit $1\n");
  ASSERT_EQ(chmod(program.c_str(), 0755), 0);
  // The percent sign at the end makes the format invalid. If only the text up to the folder were
  // run, the folder would be deleted together with `program`.
  EXPECT_EQ(zem_exec_command(BTK_COMMAND_WAIT, "rm -rf %s/none%", folder.path.c_str()), -1);
  EXPECT_EQ(zem_exec_command_new(true, "rm -rf %s/none%y", folder.path.c_str()), -1);
  EXPECT_TRUE(std::filesystem::exists(program));

  int32_t status = 0;
  // The path is taken literally, but the shell still computes the argument, which gives 5.
  EXPECT_EQ(zem_exec_command(BTK_COMMAND_WAIT, "%s $((2+3))", program.c_str()), 5);
  EXPECT_EQ(zem_exec_command(BTK_COMMAND_WAIT, "\"%s\" 6", program.c_str()), 6);
  EXPECT_EQ(btk_run_process((program + " 7").c_str(), true, false, false, &status), 1);
  EXPECT_EQ(status, 7);
  EXPECT_EQ(btk_run_via_temp_batch((program + " 8").c_str(), &status), 1);
  EXPECT_EQ(status, 8);
  uint32_t code = 0;
  EXPECT_TRUE(
      Process_Wait(btk_run_detached_handle((program + " 9").c_str(), true), &code, true, true));
  EXPECT_EQ(code, 9u);
  EXPECT_FALSE(std::filesystem::exists("ran"));
}

TEST(Commands, HooksStandAroundThem) {
  // Hooks are plain function pointers, so the lambdas can't capture anything. A static variable
  // can be used without a capture.
  static std::string calls;
  calls.clear();
  btk_set_command_start_hook([] { calls += "<"; });
  btk_set_command_end_hook([] { calls += ">"; });
  btk_run_command_shell("true", true, true);
  // This program can't be started, yet both hooks are called. The detached start after it calls
  // neither, so two pairs remain.
  btk_run_command_shell("/no/such/program", true, false);
  btk_run_detached("true", true, false);
  btk_set_command_start_hook(nullptr);
  btk_set_command_end_hook(nullptr);
  EXPECT_EQ(calls, "<><>");
}

TEST(Commands, EventsGoToTheirHook) {
  static std::string got;
  static char letters[] = "abcdefghij";
  const auto call = [] {
    char* const l = letters;
    btk_call_event_hook(l, l + 1, l + 2, l + 3, l + 4, l + 5, l + 6, l + 7, l + 8, l + 9);
  };
  // The first and the last call find no hook and must do nothing. Only the middle one adds the ten
  // letters, whose order shows that the arguments aren't mixed up.
  call();
  btk_set_event_hook([](auto... arguments) {
    for (void* argument : {arguments...}) got += *static_cast<char*>(argument);
  });
  call();
  btk_set_event_hook(nullptr);
  call();
  EXPECT_EQ(got, letters);
}

// A function that was bound under a name remains bound until the process ends.
TEST(Commands, DISABLED_application) {
  // The prefix DISABLED_ keeps this test out of normal runs. It is started on purpose by the test
  // after it.
  static std::string given;
  using SystemCall = int32_t(const char*);
  SystemCall* const mine = [](const char* command) -> int32_t {
    given = command;
    return 9;
  };
  int32_t status = 0;
  EXPECT_EQ(uit_system_call("x", &status), 0);
  zem_bind("uit_system_call", reinterpret_cast<btkFunction*>(mine));
  // The shell would return 1 for this command, so 9 proves that the bound function got it.
  EXPECT_EQ(zem_run_command("exit 1", BTK_COMMAND_APPLICATION, &status), 9);
  EXPECT_EQ(given, "exit 1");
}
TEST(Commands, TheApplicationMayRunThem) {
  EXPECT_EQ(runChild("Commands.DISABLED_application").output, "");
}

TEST(Commands, VersionCheck) {
  // After the script, `sh -c` takes the next word as $0 and the one after it as $1. The comparison
  // succeeds only if the two blanks and the quote arrive unchanged.
  const char* const arguments[] = {"-c", "test \"$1\" = 'a  \"b'", "sh", "a  \"b", nullptr};
  testing::internal::CaptureStderr();
  EXPECT_EQ(zem_spawn_for_version_check("\"/bin/sh\"", arguments), 0);
  // The result is 0 for any exit code, so the empty error output is what shows that the comparison
  // succeeded.
  EXPECT_EQ(testing::internal::GetCapturedStderr(), "");
  testing::internal::CaptureStderr();
  EXPECT_EQ(btk_spawn_command_line("/bin/sh -c 'exit 1'"), 0);
  EXPECT_EQ(btk_spawn_command_line("/no/such/program"), -1);
  EXPECT_NE(testing::internal::GetCapturedStderr().find("DID NOT EXIT NORMALLY"),
            std::string::npos);
  EXPECT_EQ(btk_spawn_command_line(""), -1);
}

TEST(Commands, QuotedPaths) {
  const TestFolder folder;
  const std::string program = folder.write("my program", "#!/bin/sh\n");
  // Without the right to execute, the file wouldn't count as a program and its path wouldn't be
  // quoted.
  ASSERT_EQ(chmod(program.c_str(), 0755), 0);
  const struct {
    std::string command, result;
  } cases[] = {
      {program + " a b", "\"" + program + "\" a b"},
      {program, "\"" + program + "\""},
      {program + " \"a\"", program + " \"a\""},
      {"/no/such program x", "/no/such program x"},
      {"plain", "plain"},
  };
  for (const auto& c : cases) {
    char* result = btk_quote_command_path(c.command.c_str());
    EXPECT_EQ(result, c.result);
    freemem(result);
  }
}

TEST(Commands, PercentVariables) {
  // In the fourth case below, the first four percent signs form two pairs and the fifth is left
  // alone.
  win::putenv("COMMANDS_TEST=value");
  const struct {
    const char *text, *result;
  } cases[] = {
      {"a%COMMANDS_TEST%b", "avalueb"},
      {"a%NO_SUCH_ONE%b", "a%NO_SUCH_ONE%b"},
      {"100%", "100%"},
      {"%COMMANDS_TEST%%COMMANDS_TEST%%", "valuevalue%"},
      {"", ""},
  };
  for (const auto& c : cases) {
    btkString result;
    btk_expand_percent_variables(c.text, &result);
    EXPECT_STREQ(result.c_str(), c.result);
  }
}

TEST(Commands, SplitWords) {
  char* words[BTK_COMMAND_WORDS];
  char buffer[BTK_COMMAND_ROOM];
  EXPECT_EQ(btk_split_command_line(" a  bc ", words, buffer), 0);
  EXPECT_STREQ(words[0], "a");
  EXPECT_STREQ(words[1], "bc");
  EXPECT_EQ(words[2], nullptr);
  std::string many;
  // 31 words fill all places but the one for the null pointer, so one more word fails.
  for (int i = 0; i < 31; i++) many += "x ";
  EXPECT_EQ(btk_split_command_line(many.c_str(), words, buffer), 0);
  EXPECT_EQ(btk_split_command_line((many + "x").c_str(), words, buffer), -1);
  // 2078 characters would fill the buffer and leave no place for the terminating zero.
  EXPECT_EQ(btk_split_command_line(std::string(2078, 'x').c_str(), words, buffer), -1);
}

TEST(Commands, OpenDocumentsThatAreThere) {
  const TestFolder folder;
  // Both texts are refused before xdg-open is started, so the test opens nothing on the desktop.
  EXPECT_EQ(Shell_Open(""), 1);
  EXPECT_EQ(Shell_Open((folder.path + "missing.pdf").c_str()), 1);
}
