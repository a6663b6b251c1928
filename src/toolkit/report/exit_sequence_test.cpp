// Tests each way in which a process can end, in a child process.
#include "toolkit/report/exit_sequence.h"

#include <gtest/gtest.h>
#include <sys/stat.h>
#include <sys/wait.h>
#include <unistd.h>

#include <csignal>
#include <filesystem>
#include <string>

#include "platform/plat/test_folder.h"
#include "platform/win/except.h"
#include "toolkit/report/errors.h"
#include "toolkit/report/exit.h"
#include "toolkit/report/messages.h"
#include "toolkit/report/remove_at_exit.h"
#include "toolkit/report/run_mode.h"
#include "toolkit/test_child.h"

namespace {

void sayA(int32_t reason) { printf("A %d\n", reason); }
void sayB(int32_t reason) { printf("B %d\n", reason); }

// Removing sayA once takes out only its newest entry. A and then B remain, so B is called first
// and A once.
void useAll() {
  add_exit_callback(sayA);
  add_exit_callback(sayB);
  add_exit_callback(sayA);
  EXPECT_EQ(remove_exit_callback(sayA), 1);
  set_exit_event_func([](int32_t event) { printf("event %d\n", event); });
  set_exit_notify_func([](int32_t reason) { printf("notify %d\n", reason); });
  set_final_exit_func([](int32_t reason) { printf("final %d\n", reason); });
}

void end(int32_t status) {
  useAll();
  btk_exit(status);
}

// The message about a hook already set needs a run mode other than 0. Status 4 is the expected
// one, so the hook gets 0. When it returns, so does btk_exit, and the process ends with 9.
void endByHook() {
  useAll();
  set_message_output(1);
  set_run_mode(1);
  set_zok_exit_func(sayA);
  set_zok_exit_func([](int32_t status) { printf("hook %d\n", status); });
  btk_exit(4);
  exit(9);
}

// B gets reason 1 for status 0. The next callback ends the process with 5, and this nested end
// calls the remaining callback, so A gets 2.
void endInACallback() {
  add_exit_callback(sayA);
  add_exit_callback([](int32_t) { btk_exit(5); });
  add_exit_callback(sayB);
  btk_exit(0);
}

// The failure stops the first attempt before B and A. The fallback notifies with reason 3, and
// btk_exit returns. The second call runs the callbacks left over, skips the notification already
// made and ends with 4.
void failInACallback() {
  useAll();
  add_exit_callback([](int32_t) { win::RaiseException(1); });
  btk_exit(4);
  printf("again\n");
  btk_exit(4);
}

// The signal comes during exit() of the C library, when btk_exit no longer catches failures. So
// the handler set here gets it and ends the process with 7.
void failInTheHostsPart() {
  signal(SIGSEGV, [](int) { _exit(7); });
  atexit([] { raise(SIGSEGV); });
  btk_exit(0);
  printf("too far\n");
}

void endAForkedChild() {
  useAll();
  // Text still in the buffer would be copied by fork and could be printed by both processes.
  fflush(stdout);
  const pid_t child = fork();
  if (child == 0) {
    add_exit_callback([](int32_t) { printf("the child's own\n"); });
    btk_exit(0);
  }
  // Waiting puts the child's lines first. The parent then does the steps itself, since they are
  // marked by process id.
  waitpid(child, nullptr, 0);
  btk_exit(0);
}

// The text in `expected` goes into ZEM_EXPECTED_EXIT_STATUS. If it equals the status, the process
// ends with 0 and the callbacks get reason 1. Status 256 has only zeros in its lowest 8 bits, so
// it ends as 255.
const struct {
  const char* name;
  void (*run)();
  const char* expected;  // exit status
  const char* output;
  int status;
} cases[] = {
    {"well", [] { end(0); }, "", "B 1\nA 1\nevent 1\nnotify 1\nfinal 1", 0},
    {"failed", [] { end(4); }, "", "B 2\nA 2\nevent 1\nnotify 2\nfinal 2", 4},
    {"abnormal", [] { end(3); }, "", "B 3\nA 3\nevent 1\nnotify 3\nfinal 3", 3},
    {"failed as expected", [] { end(3); }, "3",
     "Status - expected: 3, actual: 3\nB 1\nA 1\nevent 1\nnotify 1\nfinal 1", 0},
    {"a status that 8 bits would make 0", [] { btk_exit(256); }, "", "", 255},
    {"by a hook", endByHook, "4",
     "\n*** INFO MESSAGE from set_zok_exit_func : ***\n\tzok_exit_func already set!\n"
     "Status - expected: 4, actual: 4\nhook 0",
     9},
    {"in a callback", endInACallback, "", "B 1\nA 2", 5},
    {"at the second try", failInACallback, "", "event 1\nnotify 3\nagain\nB 2\nA 2\nfinal 2", 4},
    {"crashing in what the host has registered", failInTheHostsPart, "", "", 7},
    {"in a forked child", endAForkedChild, "",
     "the child's own\nevent 1\nnotify 1\nfinal 1\nB 1\nA 1\nevent 1\nnotify 1\nfinal 1", 0},
};

}  // namespace

TEST(ExitSequence, DISABLED_end) { cases[atoi(getenv("TEST_CASE"))].run(); }

TEST(ExitSequence, RunsEachStepOnce) {
  for (size_t i = 0; i < std::size(cases); i++) {
    SCOPED_TRACE(cases[i].name);
    const ChildResult child =
        runChild("ExitSequence.DISABLED_end",
                 {"TEST_CASE=" + std::to_string(i),
                  std::string("ZEM_EXPECTED_EXIT_STATUS=") + cases[i].expected});
    EXPECT_EQ(child.output, cases[i].output);
    EXPECT_EQ(child.status, cases[i].status);
  }
}

// ---- Files and folders

TEST(ExitSequence, DISABLED_removal) {
  ASSERT_EQ(chdir(getenv("TEST_FOLDER")), 0);
  EXPECT_EQ(remove_at_exit(""), 0);
  for (const char* path :
       {"outer", "outer/inner", "full", "outer/inner/file", "read-only", "kept", "link", "later"}) {
    EXPECT_EQ(remove_at_exit(path), 1) << path;
  }
  // Case matters, so only the second call finds the entry.
  EXPECT_EQ(keep_at_exit_w(u"KEPT"), 0);
  EXPECT_EQ(keep_at_exit_w(u"kept"), 1);
  std::filesystem::create_directory("later");  // registered as a file, now it is a folder
  EXPECT_EQ(keep_at_exit("later"), 0);
  if (fork() == 0) btk_exit(0);
  int status;
  wait(&status);
  EXPECT_TRUE(std::filesystem::exists("read-only")) << "its child has removed it";
  // From here the relative paths lead elsewhere, so the removal works only if they were resolved
  // when registered.
  ASSERT_EQ(chdir("outer"), 0);
  dbg_err_set_enabled(1);
  set_run_mode(1);
  // Problems during the removal are to be printed without ending the process early.
  dbg_err_set_crash_out(0);
  btk_exit(0);
}

TEST(ExitSequence, RemovesWhatWasRegistered) {
  const TestFolder folder;
  for (const char* name : {"outer/inner/file", "outside/file", "full/file", "read-only", "kept"}) {
    folder.write(name, "");
  }
  chmod((folder.path + "read-only").c_str(), 0444);
  // The link must go, while its target and the file inside stay.
  std::filesystem::create_directory_symlink("outside", folder.path + "link");
  const ChildResult child =
      runChild("ExitSequence.DISABLED_removal", {"TEST_FOLDER=" + folder.path});
  EXPECT_NE(child.output.find("SysRemoveDirAsyncSafe:  dir "), std::string::npos) << child.output;
  EXPECT_NE(child.output.find("full is not empty\n"), std::string::npos) << child.output;
  std::string left;
  for (const char* name :
       {"outer", "full/file", "read-only", "kept", "link", "outside/file", "later"}) {
    if (folder.has(name)) left += std::string(name) + " ";
  }
  // The folder full stays because its file wasn't registered. The folder outer goes, although it
  // was registered before its contents.
  EXPECT_EQ(left, "full/file kept outside/file later ");
}

TEST(ExitSequence, DISABLED_plainReturn) {
  EXPECT_EQ(remove_at_exit(getenv("TEST_FILE")), 1);
  // Neither process calls btk_exit here. The child must leave its parent's file alone, and the
  // parent must still remove it when it ends.
  if (fork() == 0) exit(0);
  wait(nullptr);
  EXPECT_TRUE(std::filesystem::exists(getenv("TEST_FILE"))) << "its child has removed it";
}

TEST(ExitSequence, RemovesAfterAPlainReturn) {
  const TestFolder folder;
  const std::string file = folder.write("file", "");
  EXPECT_EQ(runChild("ExitSequence.DISABLED_plainReturn", {"TEST_FILE=" + file}).output, "");
  EXPECT_FALSE(folder.has("file"));
}
