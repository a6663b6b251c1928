/*
 * Checks the trace files for crashes, hangs and errors, mostly by letting a child process get into
 * trouble and reading the file afterwards. The tests named DISABLED_ are the bodies of such
 * children: a parent test starts one with runChild, hands it the file's path in the variable
 * TRACE, then examines the file and the child's output. A child needs its own process because the
 * crash trace is written just once per process and because hooks and threads would disturb other
 * tests. The remaining tests call the functions directly, with temporary folders and memory
 * streams.
 */
#include "toolkit/processes/traceback.h"

#include <gtest/gtest.h>
#include <signal.h>
#include <sys/stat.h>
#include <unistd.h>

#include <atomic>
#include <cstdlib>
#include <filesystem>
#include <fstream>
#include <sstream>
#include <string>
#include <thread>

#include "platform/plat/test_folder.h"
#include "platform/win/thread.h"
#include "toolkit/core/start.h"
#include "toolkit/memory/alloc.h"
#include "toolkit/processes/trace_log.h"
#include "toolkit/test_child.h"

namespace {

// A file that is missing or can't be opened gives an empty string, so it shows up as a failed
// search in the calling test.
std::string contentOf(const std::string& name) {
  std::ostringstream text;
  text << std::ifstream(name).rdbuf();
  return text.str();
}

// Handler that runGuarded calls with the failure. The result of btk_traceback_exception is dropped
// on purpose, since the second crash of a process gets no file. After the handler returns true,
// crash() continues behind the fault.
bool writeTrace(const win::Failure& failure) {
  btk_traceback_exception(&failure, getenv("TRACE"), win::GetCurrentThreadId(), "R1", nullptr,
                          nullptr, nullptr);
  return true;
}

void crash() {
  btk_ensure_initialized();
  // The outer volatile makes the compiler read the pointer again, so it can't assume null; the
  // inner one keeps it from dropping the store. Without them the faulty access could be optimized
  // away.
  volatile int* volatile nowhere = nullptr;
  EXPECT_FALSE(win::runGuarded(writeTrace, [&] { *nowhere = 1; }));
}

btkString listOf(const char* format, ...) {
  char* text = nullptr;
  size_t size = 0;
  FILE* stream = open_memstream(&text, &size);
  va_list arguments;
  va_start(arguments, format);
  btk_print_report_args(stream, "routine", format, arguments);
  va_end(arguments);
  // A memory stream sets `text` and `size` only when it is flushed or closed, so this must come
  // before `text` is read.
  fclose(stream);
  const btkString result = text;
  free(text);
  return result;
}

}  // namespace

TEST(Traceback, DISABLED_crash) {
  crash();
  crash();  // must not change the file of the first crash
}
TEST(Traceback, DISABLED_crashTwice) {
  // The hook runs while the head of the file is being written, so its failure strikes in the
  // middle of the trace: either as a C++ exception or as a second access to null.
  SetTraceHeaderHook([] {
    if (getenv("THROWS")) throw 1;
    volatile int* volatile nowhere = nullptr;
    *nowhere = 1;
  });
  crash();
  puts("goes on");
}

TEST(Traceback, OfACrash) {
  const TestFolder folder;
  const std::string file = folder.path + "trace.log";
  // The path has a drive letter in front, but the file is read back without it, so the letter must
  // be dropped when the file is opened.
  const ChildResult child = runChild("Traceback.DISABLED_crash", {"TRACE=C:" + file});
  // This note comes from the second crash, which leaves the file alone.
  EXPECT_NE(child.output.find("was skipped"), std::string::npos) << child.output;
  const std::string text = contentOf(file);
  for (const char* part :
       {"The release is: R1\n", "Exception EXCEPTION_ACCESS_VIOLATION has occurred in the thread ",
        "/exe:0x", "\nMain Thread ", "State:"}) {
    EXPECT_NE(text.find(part), std::string::npos) << part << "\n" << text;
  }
}

// The cause of a crash may lie in functions that the header needs. The frames are written all the
// same, and only one process continues.
TEST(Traceback, WithoutAHeader) {
  for (const char* failure : {"THROWS=", "THROWS=1"}) {
    const TestFolder folder;
    const std::string file = folder.path + "trace.log";
    const ChildResult child = runChild("Traceback.DISABLED_crashTwice", {"TRACE=" + file, failure});
    // The text must match exactly: if the copy that writes the file also returned from crash(),
    // "goes on" would appear twice.
    EXPECT_EQ(child.output, "goes on");
    EXPECT_NE(contentOf(file).find("\n0x"), std::string::npos) << contentOf(file);
  }
}

TEST(Traceback, OfAProcessThatDoesNotAnswer) {
  const TestFolder folder;
  const std::string file = folder.path + "trace.log";
  plat::Child child;
  ASSERT_TRUE(plat::Start({"sleep", "100"}, 0, &child));
  EXPECT_EQ(btk_traceback_process(file.c_str(), static_cast<uint32_t>(child.pid), "M1"), 1);
  plat::Kill(child, 0);
  const std::string text = contentOf(file);
  EXPECT_NE(text.find("The traceback type is : UNRESPONSIVE\n"), std::string::npos);
  EXPECT_NE(text.find("Pid:\t" + std::to_string(child.pid) + "\n"), std::string::npos) << text;

  // The process is gone by now. That still counts as success, because a file is written; it says
  // that the process wasn't found.
  EXPECT_EQ(btk_traceback_process(file.c_str(), static_cast<uint32_t>(child.pid), "M1"), 1);
  EXPECT_NE(contentOf(file).find("Could not locate process"), std::string::npos);
  // Here a regular file is used as a folder, so the trace can't be opened.
  EXPECT_EQ(btk_traceback_process((file + "/x").c_str(), 0, "M1"), 0);
}

// Another user may have put a symbolic link with the trace's name into the folder.
TEST(Traceback, GoesThroughNoLink) {
  const TestFolder folder;
  folder.write("precious", "text");
  std::filesystem::create_symlink("precious", folder.path + "link.log");
  // A hard link is a regular file, so looking for symbolic links doesn't reveal it; writing would
  // change "precious" as well.
  std::filesystem::create_hard_link(folder.path + "precious", folder.path + "second.log");
  mkfifo((folder.path + "pipe.log").c_str(), 0600);
  // Opening a pipe without a reader for writing blocks or fails. This second pipe gets a reader,
  // so opening it could succeed and it has to be refused for being a pipe.
  mkfifo((folder.path + "read.log").c_str(), 0600);
  // O_NONBLOCK lets this return although nobody has opened the pipe for writing.
  const int reader = open((folder.path + "read.log").c_str(), O_RDONLY | O_NONBLOCK);
  for (const char* name : {"link.log", "second.log", "pipe.log", "read.log"}) {
    EXPECT_EQ(btk_traceback_process((folder.path + name).c_str(), 0, "M1"), 0) << name;
  }
  char byte;
  // 0 means end of file: no bytes are waiting and no writer holds the pipe open.
  EXPECT_EQ(read(reader, &byte, 1), 0) << "nothing was written to whoever reads the pipe";
  close(reader);
  EXPECT_EQ(folder.read("precious"), "text");
}

// Traces this thread and a waiting one, which continues to wait afterwards.
TEST(Traceback, DISABLED_hang) {
  std::atomic<pid_t> waiting{0};
  std::atomic<bool> isWoken{false};
  std::thread([&] {
    waiting = gettid();
    pause();
    isWoken = true;
  }).detach();
  while (waiting == 0) usleep(1000);
  // Gives the thread time to get from storing its id into pause().
  usleep(10000);
  EXPECT_EQ(btk_traceback_process(getenv("TRACE"), 0, nullptr), 1);
  // pause() returns after a signal handler has run, so a set flag would mean that tracing had
  // disturbed the thread.
  EXPECT_FALSE(isWoken);
  // _exit doesn't flush streams, and messages of failed expectations must reach the parent. A
  // normal return isn't possible, as the detached thread still refers to the local variables.
  fflush(stdout);
  _exit(0);
}

TEST(Traceback, TellsWhereEachThreadHangs) {
  const TestFolder folder;
  const std::string file = folder.path + "trace.log";
  EXPECT_EQ(runChild("Traceback.DISABLED_hang", {"TRACE=" + file}).output, "");
  const std::string text = contentOf(file);
  // The first thread's heading is "Main Thread", which this doesn't match because of the newline.
  // The text before `second` thus belongs to the main thread, the text after it to the waiting
  // one.
  const size_t second = text.find("\nThread ");
  ASSERT_NE(second, text.npos) << text;
  EXPECT_NE(text.substr(0, second).find("/exe:0x"), text.npos) << text;
  EXPECT_NE(text.find("pause", second), text.npos) << text;
}

TEST(Traceback, IsNotWrittenToAFullDisk) {
  const TestFolder folder;
  const std::string file = folder.path + "trace.log";
  const FullDisk full(10);
  // The file can be opened and takes 10 bytes before writing fails, so the result must also
  // reflect errors of writing.
  EXPECT_EQ(btk_traceback_process(file.c_str(), 0, nullptr), 0);
  EXPECT_EQ(std::filesystem::file_size(file), 10u) << "it was begun";
}

TEST(Traceback, TextsOfAReport) {
  const std::string head = "printing the arguments of dbg_err_crash \nroutine_name : routine\n";
  EXPECT_STREQ(listOf("%s%s", "a", "b"), (head + "a\nb\n").c_str());
  // Only strings are listed, but the other arguments must be stepped over with their right sizes.
  // Here %% takes none, %*d takes both 3 and 4, and the final "b" is found only if each step was
  // right.
  EXPECT_STREQ(listOf("%5.2f %% %*d %lld %-10s %c%p %s", 1.5, 3, 4, 5LL, "a", 'c', nullptr, "b"),
               (head + "a\nb\n").c_str());
  // The size of the argument for the unknown %y can't be known, so the list ends there and "b" is
  // missing.
  EXPECT_STREQ(listOf("%s %y %s %", "a", "b"), (head + "a\n").c_str());
  // %ws takes UTF-16 text, which is written as UTF-8, and the precision in %.2s shortens "bcd" to
  // "bc".
  EXPECT_STREQ(listOf("%I64d %ws %.2s", int64_t{5}, u"\u00e9", "bcd"),
               (head + "\u00e9\nbc\n").c_str());
}

TEST(Traceback, NamesTheException) {
  char text[100] = {};
  FILE* stream = fmemopen(text, sizeof(text), "w");
  const win::Failure failure = {win::FAILURE_CPP_EXCEPTION, nullptr, nullptr};
  btk_print_exception(stream, &failure, 8);
  fclose(stream);
  EXPECT_STREQ(text, "Exception e06d7363 (unknown) has occurred in the thread 8.\n");
}

TEST(Traceback, AsText) {
  char* text = btk_stack_to_string();
  // A frame names its module before the address; here that is the test program itself.
  EXPECT_NE(std::string(text).find("toolkit_processes_test:0x"), std::string::npos);
  btk_dealloc(text);
}
